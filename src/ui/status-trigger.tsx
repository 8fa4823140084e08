import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import { Pressable } from './pressable'
import { SpokenText } from './spoken-text'
import { Text } from './text'
import { darkColors } from './theme'

type ExecutionStatusTriggerProps = {
  summary: string
  /** For screen readers, where the summary alone doesn't say what opens. */
  label?: string
  hint?: string
  /** Something went wrong or is uncertain; otherwise work is on its way. */
  needsAttention: boolean
  /** At its right end. */
  action?: string
  onPress: () => void
}

/** One line that tells of unfinished work and opens its details. */
export function ExecutionStatusTrigger(props: ExecutionStatusTriggerProps) {
  const { summary, label, hint, needsAttention, action, onPress } = props
  const t = useTx()
  return (
    <Pressable
      role="button"
      aria-label={label}
      accessibilityHint={hint}
      hitSlop={{ top: 8, bottom: 8 }}
      onPress={onPress}
      style={styles.trigger}
    >
      {needsAttention ? (
        <WarningCircleIcon size={16} color={darkColors.amberText} />
      ) : (
        <View style={styles.spinner}>
          <ActivityIndicator size="small" color={darkColors.mutedStrong} style={styles.small} />
        </View>
      )}
      <SpokenText kind="label" color={needsAttention ? 'amberText' : 'mutedStrong'} style={styles.shrinking}>
        {summary}
      </SpokenText>
      <Text kind="label" color="amberText" style={styles.view}>
        {action ?? t('automationUpdates.view')}
      </Text>
      <CaretRightIcon size={13} color={darkColors.amberText} />
    </Pressable>
  )
}

const styles = StyleSheet.create({
  trigger: { flexDirection: 'row', alignItems: 'center', gap: 7, minHeight: 28 },
  spinner: { width: 16, height: 16, alignItems: 'center', justifyContent: 'center' },
  small: { transform: [{ scale: 0.7 }] },
  shrinking: { flexShrink: 1 },
  view: { flexShrink: 0, marginLeft: 'auto' },
})
