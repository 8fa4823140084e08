/*
 * Draws one round checkbox per label and leaves the choice to the owner. While drawing, `isChosen`
 * is asked about each day, and a press only hands the day to `onToggle`; the row looks different
 * once the owner draws it again with another answer.
 */
import { StyleSheet, View } from 'react-native'
import { Pressable } from './pressable'
import { Text } from './text'
import { darkColors, radii } from './theme'

type WeekdayRowProps = {
  /** Short names, Monday first. */
  labels: readonly string[]
  /** Full names for screen readers, where the short ones are single letters. */
  spokenLabels?: readonly string[]
  /** Days from 1 (Monday) to 7. */
  isChosen: (day: number) => boolean
  onToggle: (day: number) => void
  disabled?: boolean
}

export const WeekdayRow = ({ labels, spokenLabels, isChosen, onToggle, disabled }: WeekdayRowProps) => (
  <View style={styles.week}>
    {labels.map((label, index) => {
      // Positions count from 0 and days from 1: the first label is day 1, the seventh day 7.
      const day = index + 1
      const isDayChosen = isChosen(day)
      // A disabled row fades just the days that aren't chosen, so the chosen ones stay readable.
      return (
        <Pressable
          key={day}
          role="checkbox"
          aria-checked={isDayChosen}
          aria-label={spokenLabels?.[index]}
          disabled={disabled}
          onPress={() => onToggle(day)}
          style={[styles.day, isDayChosen && styles.chosen, disabled && !isDayChosen && styles.disabled]}
        >
          <Text
            kind="label"
            isStrong={isDayChosen}
            color={isDayChosen ? 'amberText' : 'mutedStrong'}
            maxFontSizeMultiplier={1.1}
          >
            {label}
          </Text>
        </Pressable>
      )
    })}
  </View>
)

/**
 * Seven days of 13.5% take 94.5% of the width, and the rest becomes the gaps between them.
 */
const styles = StyleSheet.create({
  week: { flexDirection: 'row', justifyContent: 'space-between' },
  day: {
    width: '13.5%',
    maxWidth: 48,
    aspectRatio: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardSecondary,
  },
  chosen: { borderColor: 'rgba(222,179,101,0.42)', backgroundColor: darkColors.amberSoft },
  disabled: { opacity: 0.42 },
})
