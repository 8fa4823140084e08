/*
 * Shows a bottom sheet with one wheel for each column and gives the chosen places to `onConfirm`.
 * The choice is held twice: the state draws the wheels, and the ref `latest` is what `confirm`
 * reads and what keeps it from running twice at once. While a save is awaited, the wheels and the
 * cancel button are disabled and a request to close is refused. The result then leads either to an
 * error text or to `onClose`, after which the caller has to stop drawing the sheet.
 */
import { useRef, useState } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { useTx } from '../../../i18n'
import { normalizeWheelIndices } from '../../../irrigation'
import { BottomSheet, InlineWheelPicker, PrimaryButton, SpokenText, Text } from '../../../ui'
import type { TidroWheelColumn } from './wheel-columns'

/** A text says what is wrong with the choice, false that it couldn't be saved; anything else closes the sheet. */
export type ConfirmResult = unknown

type TidroWheelSheetProps = {
  title: string
  columns: readonly TidroWheelColumn[]
  onClose: () => void
  /** Takes the chosen place on each wheel. */
  onConfirm: (indices: number[]) => ConfirmResult
}

/** Open for as long as it is drawn. */
export function TidroWheelSheet({ title, columns, onClose, onConfirm }: TidroWheelSheetProps) {
  const t = useTx()
  const { fontScale } = useWindowDimensions()
  // Equally wide, and with large text one below the other.
  const buttonStyle = { flexGrow: 1, flexBasis: fontScale < 1.5 ? '45%' : '100%' } as const
  // Worked out at the first drawing only. Columns that arrive later with another `selectedIndex`
  // don't move the wheels.
  const [indices, setIndices] = useState(() => normalizeWheelIndices(columns))
  const [error, setError] = useState('')
  const [isConfirming, setIsConfirming] = useState(false)
  // A wheel may move on in the very moment in which the button is pressed.
  const latest = useRef({ indices, isConfirming: false })

  // `with` returns a copy, so the array that the state holds stays unchanged and the new one
  // brings about a drawing. The ref is written first, so a press on save before that drawing
  // already gets the new place. An error about the former choice goes away with it.
  function choose(column: number, index: number) {
    latest.current.indices = latest.current.indices.with(column, index)
    setIndices(latest.current.indices)
    setError('')
  }

  async function confirm() {
    // The state would answer too late here: two presses before the next drawing would both find it
    // false. The ref changes at once.
    if (latest.current.isConfirming) return
    latest.current.isConfirming = true
    setIsConfirming(true)
    setError('')
    const result = await attempt(() => onConfirm(latest.current.indices))
    latest.current.isConfirming = false
    setIsConfirming(false)
    // Only a text or false keeps the sheet open. A handler that returns nothing yields undefined,
    // which counts as success and closes it.
    if (typeof result === 'string') setError(result)
    else if (result === false) setError(t('tidro.picker.saveFailed'))
    else onClose()
  }

  return (
    <BottomSheet visible title={title} onClose={onClose} onRequestClose={() => !latest.current.isConfirming}>
      <View>
        <View style={styles.labels}>
          {columns.map(({ key, label = '' }) => (
            <Text key={key} kind="label" isStrong aria-hidden style={styles.label}>
              {label}
            </Text>
          ))}
        </View>
        <InlineWheelPicker
          appearance="tall"
          followsMovement
          disabled={isConfirming}
          columns={columns.map(({ key, label = key, spokenLabel = label, values }, column) => ({
            label: spokenLabel,
            values: values.map((_, index) => index),
            value: indices[column] ?? 0,
            // The wheel works with places 0, 1, 2 and so on, and the text is looked up for each of
            // them. Two equal texts in one column therefore remain two choices.
            format: (index) => values[index] ?? '',
            onChange: (index) => choose(column, index),
          }))}
        />
      </View>
      {error ? (
        <SpokenText color="danger" role="alert">
          {error}
        </SpokenText>
      ) : null}
      <View style={styles.buttons}>
        <PrimaryButton
          label={t('common.cancel')}
          kind="secondary"
          disabled={isConfirming}
          onPress={onClose}
          style={buttonStyle}
        />
        <PrimaryButton
          label={t('common.save')}
          isRunning={isConfirming}
          onPress={confirm}
          style={buttonStyle}
        />
      </View>
    </BottomSheet>
  )
}

/**
 * Turns a failure into false, whether `confirm` throws at once or its promise is rejected. The
 * `await` is needed for the latter: a promise returned without it would be rejected outside the
 * `try`. As nothing is thrown from here, the caller always gets to the lines that unlock the
 * sheet.
 */
async function attempt(confirm: () => ConfirmResult): Promise<ConfirmResult> {
  try {
    return await confirm()
  } catch {
    return false
  }
}

const styles = StyleSheet.create({
  labels: { flexDirection: 'row', alignItems: 'flex-end', paddingHorizontal: 8, paddingBottom: 6 },
  label: { flex: 1, textAlign: 'center' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
})
