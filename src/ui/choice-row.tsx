/*
 * Draws one pressable option of a single choice, with a check mark at its end while it is chosen.
 * It keeps no state: the caller says through `isChosen` which row is chosen, and changes that when
 * `onPress` runs. The row has the role of a radio but brings no group, so the list around it has
 * to be the `radiogroup`.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { StyleSheet, View } from 'react-native'
import type { Icon } from './icons'
import { Pressable } from './pressable'
import { Text } from './text'
import { darkColors, radii } from './theme'

type ChoiceRowProps = {
  icon?: Icon
  title: string
  /**
   * An empty text draws no second line, just as none at all.
   */
  subtitle?: string
  isChosen: boolean
  /**
   * Stops presses. A chosen row isn't dimmed by it, so the current choice stays readable.
   */
  disabled?: boolean
  onPress: () => void
}

/** One of a list of which one is chosen, as in a sheet. */
export const ChoiceRow = ({
  icon: RowIcon,
  title,
  subtitle,
  isChosen,
  disabled = false,
  onPress,
}: ChoiceRowProps) => (
  <Pressable
    role="radio"
    aria-checked={isChosen}
    disabled={disabled}
    onPress={onPress}
    style={[styles.row, isChosen && styles.chosen, disabled && !isChosen && styles.disabled]}
  >
    {RowIcon && <RowIcon size={20} color={isChosen ? darkColors.amberText : darkColors.muted} />}
    <View style={styles.texts}>
      <Text isStrong color={isChosen ? 'amberText' : 'text'}>
        {title}
      </Text>
      {subtitle ? <Text kind="detail">{subtitle}</Text> : null}
    </View>
    {isChosen && <CheckIcon size={18} weight="bold" color={darkColors.amberText} />}
  </Pressable>
)

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 52,
    paddingVertical: 8,
    paddingHorizontal: 14,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
    outlineOffset: -3,
  },
  chosen: { backgroundColor: darkColors.amberSoft },
  disabled: { opacity: 0.42 },
  texts: { flex: 1, gap: 2 },
})
