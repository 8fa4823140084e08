/*
 * Asks for a date, with the system's dialog on Android and otherwise with a calendar in a modal
 * drawn here. On Android an effect opens the dialog after mounting and dismisses it on unmounting,
 * and nothing is drawn; the calendar instead keeps the day in state until it is confirmed. Both
 * report through `onConfirm` or `onCancel`, after which the caller has to stop drawing the picker.
 */
import DateTimePicker, { DateTimePickerAndroid } from '@react-native-community/datetimepicker'
import { useEffect, useState } from 'react'
import { Modal, StyleSheet, Text, View } from 'react-native'
import { system } from '../system'
import { Pressable } from './pressable'

export type DatePickerProps = {
  date: Date
  minimumDate?: Date
  /** What the picker is for. */
  title: string
  confirmLabel: string
  cancelLabel: string
  onConfirm(date: Date): void
  /** The user left without a date. */
  onCancel(): void
}

/** The system's own picker for a date, in a dialog. It is open as long as it is drawn. */
export function DatePicker(props: DatePickerProps) {
  return system.platform === 'android' ? <AndroidDatePicker {...props} /> : <IosDatePicker {...props} />
}

function AndroidDatePicker({
  date,
  minimumDate,
  confirmLabel,
  cancelLabel,
  onConfirm,
  onCancel,
}: DatePickerProps) {
  // Opened once: the dialog belongs to the system, which takes no changes while it is open.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above.
  useEffect(() => {
    // An error ends in `onCancel` too, so that a dialog that fails doesn't leave the caller
    // waiting. The callbacks are those of the first drawing; later ones don't reach the open
    // dialog.
    DateTimePickerAndroid.open({
      mode: 'date',
      value: date,
      minimumDate,
      positiveButton: { label: confirmLabel },
      negativeButton: { label: cancelLabel },
      onValueChange: (_, chosen) => onConfirm(chosen),
      onDismiss: onCancel,
      onError: onCancel,
    })
    // Keeps the dialog from outliving the component. `void` drops the result, since a cleanup
    // returns nothing.
    return () => void DateTimePickerAndroid.dismiss('date')
  }, [])

  return null
}

function IosDatePicker({
  date,
  minimumDate,
  title,
  confirmLabel,
  cancelLabel,
  onConfirm,
  onCancel,
}: DatePickerProps) {
  // Only the first `date` counts; a later one doesn't move the calendar. Confirming without a
  // choice hands back that first date.
  const [chosen, setChosen] = useState(date)

  return (
    <Modal transparent animationType="fade" onRequestClose={onCancel}>
      <View style={styles.backdrop}>
        <View style={styles.dialog} accessibilityViewIsModal>
          <Text style={styles.title}>{title}</Text>
          <DateTimePicker
            mode="date"
            display="inline"
            themeVariant="dark"
            accentColor={accent}
            value={chosen}
            minimumDate={minimumDate}
            onValueChange={(_, value) => setChosen(value)}
          />
          <View style={styles.buttons}>
            <Pressable accessibilityRole="button" style={styles.button} onPress={onCancel}>
              <Text style={styles.cancel}>{cancelLabel}</Text>
            </Pressable>
            <Pressable accessibilityRole="button" style={styles.button} onPress={() => onConfirm(chosen)}>
              <Text style={styles.confirm}>{confirmLabel}</Text>
            </Pressable>
          </View>
        </View>
      </View>
    </Modal>
  )
}

/**
 * Has to stand above `styles`, which reads it while the module loads.
 */
const accent = '#E8BC70'

const styles = StyleSheet.create({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(1, 4, 8, 0.7)',
  },
  dialog: { width: 340, maxWidth: '95%', padding: 16, borderRadius: 20, backgroundColor: '#182129' },
  title: { marginBottom: 8, color: '#F3F2EE', fontSize: 17, fontWeight: '600' },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 4 },
  button: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 12 },
  cancel: { color: '#AAB1B8', fontSize: 15, fontWeight: '600' },
  confirm: { color: accent, fontSize: 15, fontWeight: '600' },
})
