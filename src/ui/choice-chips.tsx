import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import { Pressable } from './pressable'
import { Text } from './text'
import { darkColors, radii } from './theme'

type ChoiceChipsProps<Option extends string> = {
  /** Each text is the label and the value at once. */
  options: readonly Option[]
  value: string
  disabled?: boolean
  /** Look disabled, but a press tells why nothing changes. */
  isRefusing?: boolean
  onChange: (option: Option) => void
}

/** Where there is nothing to choose, a plain line tells what is so. */
export function ChoiceChips<Option extends string>(props: ChoiceChipsProps<Option>) {
  const { options, value, disabled = false, isRefusing = false, onChange } = props
  const { fontScale } = useWindowDimensions()
  if (options.length === 1 && options[0] === value) return <Text color="text">{value}</Text>

  // The fourth, alone in a row, would look like a button. Large text needs whole rows.
  const isTwoByTwo = options.length === 4 && fontScale < 1.5
  return (
    <View role="radiogroup" style={styles.chips}>
      {options.map((option) => {
        const isChosen = option === value
        return (
          <Pressable
            key={option}
            role="radio"
            aria-checked={isChosen}
            disabled={disabled}
            onPress={() => onChange(option)}
            style={[
              styles.chip,
              isTwoByTwo && styles.half,
              isChosen && styles.chosenChip,
              (disabled || isRefusing) && !isChosen && styles.disabled,
            ]}
          >
            <Text
              kind="label"
              isStrong={isChosen}
              color={isChosen ? 'amberText' : 'mutedStrong'}
              maxFontSizeMultiplier={1.6}
              style={styles.text}
            >
              {option}
            </Text>
            {isChosen && <CheckIcon size={14} weight="bold" color={darkColors.amberBright} />}
          </Pressable>
        )
      })}
    </View>
  )
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chip: {
    flexGrow: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minWidth: '30%',
    maxWidth: '100%',
    minHeight: 44,
    paddingVertical: 6,
    paddingHorizontal: 20,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  half: { flexBasis: '46%' },
  // Its check mark takes the place of some padding, so that no chip moves when the choice does.
  chosenChip: { paddingHorizontal: 10, backgroundColor: darkColors.amberSoft },
  disabled: { opacity: 0.42 },
  text: { flexShrink: 1, minWidth: 0, textAlign: 'center' },
})
