import { type ReactNode, useRef } from 'react'
import { type LayoutChangeEvent, ScrollView, StyleSheet, useWindowDimensions } from 'react-native'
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
  onLayout?: (event: LayoutChangeEvent) => void
}

/** The dot marks the chosen one without colour. */
export const Chip = ({ label, isChosen, disabled, onPress, onLayout, ...props }: ChipProps) => (
  <Pressable
    role={isChosen === undefined ? 'button' : 'radio'}
    aria-checked={isChosen}
    aria-label={props['aria-label']}
    disabled={disabled}
    onPress={onPress}
    onLayout={onLayout}
    hitSlop={{ top: 4, bottom: 4 }}
    style={[styles.chip, isChosen && styles.chosen, disabled && !isChosen && styles.disabled]}
  >
    {isChosen && <StatusDot size={6} />}
    <Text isStrong={isChosen} color={isChosen ? 'amberText' : 'mutedStrong'}>
      {label}
    </Text>
  </Pressable>
)

type ChipRowProps<Value extends string> = {
  options: readonly { value: Value; label: string; disabled?: boolean }[]
  value: Value
  onChange: (value: Value) => void
  /** What is chosen here, for screen readers. */
  label?: string
  /** The page's margin, over which the row scrolls to the screen's edges. */
  margin?: number
  /** After the options. */
  children?: ReactNode
}

/** One choice of as many as there are: the row scrolls sideways, and opens with the chosen one in view. */
export const ChipRow = <Value extends string>(props: ChipRowProps<Value>) => {
  const { options, value, onChange, label, margin = 18, children } = props
  const { width } = useWindowDimensions()
  const row = useRef<ScrollView>(null)
  const isTouched = useRef(false)

  function place({ nativeEvent: { layout } }: LayoutChangeEvent) {
    // Whoever touches a chip sees it, and nothing may jump.
    if (!isTouched.current && layout.x + layout.width > width - margin) {
      row.current?.scrollTo({ x: layout.x - peek - margin, animated: false })
    }
  }

  return (
    <ScrollView
      ref={row}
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
          disabled={option.disabled}
          onPress={() => {
            isTouched.current = true
            onChange(option.value)
          }}
          onLayout={option.value === value ? place : undefined}
        />
      ))}
      {children}
    </ScrollView>
  )
}

/** So much of the chip before the chosen one shows that there are more. */
const peek = 44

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
