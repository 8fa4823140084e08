/*
 * Draws the buttons of one saved effect: one to apply it and, if there is a handler, one to delete
 * it. It keeps no state: the owner tells what is blocked, and the group carries the effect's name
 * because the buttons' labels don't.
 */
import { PlayIcon } from 'phosphor-react-native/src/icons/Play'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { IconButton, SmallButton } from '../../../ui'

export type SavedEffectActionsProps = {
  /** The effect's, for screen readers. */
  name: string
  disabled: boolean
  /**
   * Blocks applying alone, so an effect that can't be played can still be deleted.
   */
  applyDisabled?: boolean
  applying: boolean
  onApply: () => void
  onDelete?: () => void
}

export function SavedEffectActions(props: SavedEffectActionsProps) {
  const { name, disabled, applyDisabled = false, applying, onApply, onDelete } = props
  const t = useTx()
  // While it is being applied both buttons are blocked. The visible label changes then, but the
  // aria-label keeps naming the action.
  return (
    <View role="group" aria-label={name} style={styles.actions}>
      <SmallButton
        icon={PlayIcon}
        label={t(applying ? 'common.applying' : 'light.diy.applyProgram')}
        aria-label={t('light.diy.applyProgram')}
        disabled={disabled || applying || applyDisabled}
        onPress={onApply}
      />
      {onDelete && (
        <IconButton
          icon={TrashIcon}
          variant="plain"
          size={18}
          diameter={36}
          aria-label={t('light.diy.deleteProgram')}
          disabled={disabled || applying}
          onPress={onDelete}
          style={(disabled || applying) && styles.disabled}
        />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  actions: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  disabled: { opacity: 0.42 },
})
