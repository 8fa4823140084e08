/*
 * Shows a header with a way back and one message with a lock, whose title is the reason; it checks
 * no permission itself, so the caller decides when it is shown.
 */
import { LockSimpleIcon } from 'phosphor-react-native/src/icons/LockSimple'
import { StyleSheet } from 'react-native'
import { Message, Screen, ScreenHeader } from '../../ui'

type LockedScreenProps = { title: string; subtitle: string; reason: string; onBack: () => void }

/** For whoever may not do what the screen is for. */
export const LockedScreen = ({ title, subtitle, reason, onBack }: LockedScreenProps) => (
  <>
    <ScreenHeader title={title} subtitle={subtitle} onBack={onBack} />
    <Screen contentStyle={styles.content}>
      <Message icon={LockSimpleIcon} title={reason} />
    </Screen>
  </>
)

const styles = StyleSheet.create({ content: { paddingTop: 12 } })
