// The app doesn't use this yet.

import { ScrollView, StyleSheet } from 'react-native'
import { Pressable } from '../pressable'
import { Text } from '../text'
import { darkColors, radii } from '../theme'

/**
 * The caller holds the choice. Each text is the React key, too, so no two options may be equal.
 */
type CapabilityTabsProps = {
  /** Each text is the label and the value at once. */
  options: readonly string[]
  /**
   * A value that is not among the options leaves every tab unchosen.
   */
  value: string
  /**
   * Runs on each press, also on that of the chosen tab. The look changes only once the caller
   * passes the new text back as `value`.
   */
  onChange: (option: string) => void
}

export const CapabilityTabs = ({ options, value, onChange }: CapabilityTabsProps) => (
  <ScrollView
    horizontal
    role="tablist"
    showsHorizontalScrollIndicator={false}
    style={styles.row}
    contentContainerStyle={styles.tabs}
  >
    {options.map((option) => {
      const isChosen = option === value
      return (
        <Pressable
          key={option}
          role="tab"
          aria-selected={isChosen}
          onPress={() => onChange(option)}
          style={[styles.tab, isChosen && styles.chosen]}
        >
          <Text isStrong={isChosen} color={isChosen ? 'amberText' : 'mutedStrong'}>
            {option}
          </Text>
        </Pressable>
      )
    })}
  </ScrollView>
)

/**
 * Without the two zeros in `row` the scroll view would grow to fill a column, since it does so by
 * default.
 */
const styles = StyleSheet.create({
  row: { flexGrow: 0, flexShrink: 0 },
  tabs: { gap: 6 },
  tab: {
    minHeight: 36,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardPrimary,
    outlineOffset: -2,
  },
  chosen: { backgroundColor: darkColors.amberSoft },
})
