import { NavigationContext } from '@react-navigation/native'
import { CheckCircleIcon } from 'phosphor-react-native/src/icons/CheckCircle'
import { type ReactNode, use, useEffect, useEffectEvent } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../i18n'
import { PrimaryButton } from './buttons'
import { BottomSheet } from './sheet/bottom-sheet'
import { SpokenText } from './spoken-text'
import { ExecutionStatusTrigger } from './status-trigger'
import { darkColors } from './theme'

type UpdatesSheetProps = {
  /** Without any, no line is shown, and a sheet that is still open says so. */
  hasUpdates: boolean
  /** What the line says. */
  summary: string
  /** For screen readers. */
  label: string
  hint?: string
  needsAttention: boolean
  isOpen: boolean
  onOpen: () => void
  onClose: () => void
  title: string
  subtitle?: string
  /** Once nothing is left; null when that's no proof that all of it was done. */
  confirmedText: string | null
  children: ReactNode
}

/** One line that tells of what devices haven't confirmed yet, and the sheet with the details. Who leaves the screen closes it. */
export function UpdatesSheet(props: UpdatesSheetProps) {
  const { hasUpdates, summary, label, hint, needsAttention, isOpen, onOpen, onClose } = props
  const t = useTx()
  const navigation = use(NavigationContext)
  const close = useEffectEvent(onClose)
  useEffect(() => navigation?.addListener('blur', () => close()), [navigation])

  return (
    <>
      {hasUpdates && (
        <ExecutionStatusTrigger
          summary={summary}
          label={label}
          hint={hint}
          needsAttention={needsAttention}
          onPress={onOpen}
        />
      )}
      <BottomSheet
        visible={isOpen}
        scrollable
        title={props.title}
        subtitle={props.subtitle}
        onClose={onClose}
      >
        {hasUpdates ? props.children : <NothingLeft confirmedText={props.confirmedText} />}
        <PrimaryButton kind="secondary" label={t('deviceUpdates.close')} onPress={onClose} />
      </BottomSheet>
    </>
  )
}

function NothingLeft({ confirmedText }: Pick<UpdatesSheetProps, 'confirmedText'>) {
  const t = useTx()
  return (
    <View style={styles.nothingLeft}>
      {confirmedText !== null && <CheckCircleIcon size={24} color={darkColors.success} />}
      <SpokenText kind="name" style={styles.centered}>
        {confirmedText ?? t('deviceUpdates.nothingLeft')}
      </SpokenText>
    </View>
  )
}

const styles = StyleSheet.create({
  nothingLeft: { alignItems: 'center', gap: 10, paddingVertical: 18 },
  centered: { textAlign: 'center' },
})
