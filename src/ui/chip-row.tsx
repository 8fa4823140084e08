import { ScrollView, StyleSheet } from 'react-native'
import { Pressable } from './pressable'
import { StatusDot } from './status-dot'
import { Text } from './text'
import { darkColors, radii } from './theme'

type ChipProps = {
  label: string
  /** Left out for a chip that opens something. */
  isChosen?: boolean
  disabled?: boolean
  'aria-label'?: string
  onPress: () => void
}

/** The dot marks the chosen one without colour. */
export const Chip = ({ label, isChosen, disabled, onPress, ...props }: ChipProps) => (
  <Pressable
    role={isChosen === undefined ? 'button' : 'radio'}
    aria-checked={isChosen}
    aria-label={props['aria-label']}
    disabled={disabled}
    onPress={onPress}
    hitSlop={{ top: 4, bottom: 4 }}
    style={[styles.chip, isChosen && styles.chosen, disabled && styles.disabled]}
  >
    {isChosen && <StatusDot size={6} />}
    <Text isStrong={isChosen} color={isChosen ? 'amberText' : 'mutedStrong'}>
      {label}
    </Text>
  </Pressable>
)

type ChipRowProps<Value extends string> = {
  options: readonly { value: Value; label: string }[]
  value: Value
  onChange: (value: Value) => void
  /** What is chosen here, for screen readers. */
  label?: string
  /** The page's margin, over which the row scrolls to the screen's edges. */
  margin?: number
}

/** One choice of as many as there are: the row scrolls sideways. */
export const ChipRow = <Value extends string>(props: ChipRowProps<Value>) => {
  const { options, value, onChange, label, margin = 18 } = props
  return (
    <ScrollView
      horizontal
      role="radiogroup"
      aria-label={label}
      keyboardShouldPersistTaps="handled"
      showsHorizontalScrollIndicator={false}
      style={[styles.row, { marginHorizontal: -margin }]}
      contentContainerStyle={[styles.chips, { paddingHorizontal: margin }]}
    >
      {options.map((option) => (
        <Chip
          key={option.value}
          label={option.label}
          isChosen={option.value === value}
          onPress={() => onChange(option.value)}
        />
      ))}
    </ScrollView>
  )
}

const styles = StyleSheet.create({
  // As much higher than its chips as they take touches, which end at the row's edge.
  row: { flexGrow: 0, flexShrink: 0, marginVertical: -4 },
  chips: { gap: 6, paddingVertical: 4 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 7,
    minWidth: 44,
    minHeight: 36,
    paddingHorizontal: 14,
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardPrimary,
    // The row would cut off a ring around it.
    outlineOffset: -2,
  },
  chosen: { backgroundColor: darkColors.amberSoft },
  disabled: { opacity: 0.42 },
})
