/*
 * Puts a save button and the sheet for fields that both sides changed below a shared form. The
 * caller does the saving and passes `isSaving` back, which changes the label and marks the button
 * as running.
 */
import { StyleSheet, type ViewStyle } from 'react-native'
import { type MessageKey, useTx } from '../i18n'
import { Footer, type Icon, PrimaryButton } from '../ui'
import { BothChangedSheet } from './both-changed-sheet'
import type { useSharedFields } from './use-shared-fields'

type SaveSharedFieldsProps = {
  /**
   * Only these two are needed, so the component can't touch the fields' values.
   */
  fields: Pick<ReturnType<typeof useSharedFields>, 'canSave' | 'bothChanged'>
  /** What the form still needs. */
  lack: string | null
  /** Nothing is offered to those who only look. */
  mayChange?: boolean
  label: MessageKey
  icon?: Icon
  isSaving: boolean
  onSave: () => void
  style?: ViewStyle
}

/** Stands below a form of `useSharedFields`. */
export function SaveSharedFields(props: SaveSharedFieldsProps) {
  const { fields, lack, mayChange = true, label, icon, isSaving, onSave, style } = props
  const t = useTx()
  // The sheet stands outside the `mayChange` check, so it stays mounted when the button goes.
  return (
    <>
      {mayChange && (
        <Footer style={style}>
          <PrimaryButton
            label={t(isSaving ? 'common.saving' : label)}
            icon={icon}
            isRunning={isSaving}
            disabled={!fields.canSave}
            whyNot={lack}
            onPress={onSave}
            style={styles.save}
          />
        </Footer>
      )}
      <BothChangedSheet {...fields.bothChanged} />
    </>
  )
}

const styles = StyleSheet.create({ save: { flex: 1 } })
