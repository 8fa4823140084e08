// The app doesn't use this yet.

import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { Pressable } from '../pressable'
import { Row } from '../row'
import { BottomSheet } from '../sheet/bottom-sheet'
import { Text } from '../text'
import { darkColors } from '../theme'

/**
 * A value is also the React key of its option, so each may occur only once.
 */
type SystemWheelPickerProps<Value extends string | number> = {
  title: string
  value: Value
  options: readonly { value: Value; label: string }[]
  /**
   * Runs before the sheet closes, also when the option pressed is the chosen one.
   */
  onChange: (value: Value) => void
}

/** A row that opens its options in a sheet. */
export function SystemWheelPicker<Value extends string | number>(props: SystemWheelPickerProps<Value>) {
  const { title, value, options, onChange } = props
  // Whether the sheet is open is all that is kept here; the chosen value stays with the caller.
  const [isOpen, setIsOpen] = useState(false)
  // A value that is not among the options shows as itself: 3 gives the text `3` when no option has
  // it.
  const chosenLabel = options.find((option) => option.value === value)?.label ?? String(value)

  // The only way by which the value changes. Closing the sheet through `onClose` leaves it as it
  // was.
  function choose(option: Value) {
    onChange(option)
    setIsOpen(false)
  }

  return (
    <>
      <Row title={title} value={chosenLabel} onPress={() => setIsOpen(true)} />
      <BottomSheet visible={isOpen} title={title} scrollable onClose={() => setIsOpen(false)}>
        <View role="radiogroup" aria-label={title}>
          {options.map((option) => {
            // Compared strictly, so the number 1 doesn't match the text `1`. If no option matches,
            // the sheet opens without a check mark.
            const isChosen = option.value === value
            return (
              <Pressable
                key={option.value}
                role="radio"
                aria-checked={isChosen}
                onPress={() => choose(option.value)}
                style={styles.option}
              >
                <Text
                  kind="name"
                  isStrong={isChosen}
                  color={isChosen ? 'amberText' : 'text'}
                  style={styles.label}
                >
                  {option.label}
                </Text>
                {isChosen && <CheckIcon size={18} weight="bold" color={darkColors.amberBright} />}
              </Pressable>
            )
          })}
        </View>
      </BottomSheet>
    </>
  )
}

/**
 * The label takes all the free width, which keeps the check mark at the right edge, and the least
 * height gives short labels enough room for touches.
 */
const styles = StyleSheet.create({
  option: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48 },
  label: { flex: 1 },
})
