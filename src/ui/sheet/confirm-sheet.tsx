import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { PrimaryButton } from '../buttons'
import type { Icon } from '../icons'
import { Text } from '../text'
import { darkColors } from '../theme'
import { BottomSheet } from './bottom-sheet'

type ConfirmSheetProps = {
  visible: boolean
  title: string
  subtitle?: string
  icon: Icon
  question: string
  body?: string
  /** What the button does, and what it says while that is on its way. */
  action: string
  runningAction: string
  isRunning: boolean
  /** False while something is still missing. */
  canConfirm?: boolean
  kind?: 'danger' | 'primary'
  onConfirm: () => void
  onClose: () => void
  /** What the user has to fill in first. */
  children?: ReactNode
}

/** Asks once more before something that is hard to undo. While that is on its way the sheet stays open. */
export function ConfirmSheet(props: ConfirmSheetProps) {
  const { visible, title, subtitle, icon: QuestionIcon, question, body, children } = props
  const { action, runningAction, isRunning, canConfirm = true, kind = 'danger', onConfirm, onClose } = props
  const t = useTx()

  return (
    <BottomSheet
      visible={visible}
      title={title}
      subtitle={subtitle}
      scrollable
      onRequestClose={() => !isRunning}
      onClose={onClose}
    >
      <View style={styles.question}>
        <View style={[styles.tile, kind === 'danger' && styles.dangerTile]}>
          <QuestionIcon size={26} color={kind === 'danger' ? darkColors.danger : darkColors.amberText} />
        </View>
        <View style={styles.texts}>
          <Text kind="name">{question}</Text>
          {body ? <Text>{body}</Text> : null}
        </View>
      </View>
      {children}
      <PrimaryButton
        label={isRunning ? runningAction : action}
        kind={kind}
        isRunning={isRunning}
        disabled={!canConfirm}
        onPress={onConfirm}
      />
      <PrimaryButton label={t('common.cancel')} kind="secondary" disabled={isRunning} onPress={onClose} />
    </BottomSheet>
  )
}

const styles = StyleSheet.create({
  question: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingVertical: 2 },
  tile: {
    width: 48,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 24,
    backgroundColor: darkColors.amberSoft,
  },
  dangerTile: { backgroundColor: darkColors.dangerSoft },
  texts: { flex: 1, gap: 2 },
})
