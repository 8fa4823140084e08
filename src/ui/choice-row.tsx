import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { StyleSheet, Text, View } from 'react-native'
import { Pressable } from '../platform/views/pressable'
import type { Icon } from './icons'
import { darkColors, radii } from './theme'

type ChoiceRowProps = {
  icon?: Icon
  title: string
  subtitle?: string
  isChosen: boolean
  disabled?: boolean
  onPress: () => void
  /** What screen readers say in place of the texts. */
  'aria-label'?: string
}

/** One of a list of which one is chosen, as in a sheet. */
export const ChoiceRow = ({
  icon: RowIcon,
  title,
  subtitle,
  isChosen,
  disabled = false,
  onPress,
  ...props
}: ChoiceRowProps) => (
  <Pressable
    role="radio"
    aria-checked={isChosen}
    aria-label={props['aria-label']}
    disabled={disabled}
    onPress={onPress}
    style={({ pressed }) => [
      styles.row,
      isChosen && styles.chosen,
      disabled && !isChosen && styles.disabled,
      pressed && styles.pressed,
    ]}
  >
    {RowIcon && <RowIcon size={20} color={isChosen ? darkColors.amberText : darkColors.muted} />}
    <View style={styles.texts}>
      <Text style={[styles.title, isChosen && styles.chosenTitle]}>{title}</Text>
      {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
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
  pressed: { opacity: 0.72 },
  texts: { flex: 1, gap: 2 },
  title: { fontSize: 13, lineHeight: 20, fontWeight: '600', color: darkColors.text },
  chosenTitle: { color: darkColors.amberText },
  subtitle: { fontSize: 11, lineHeight: 17, color: darkColors.mutedStrong },
})
