/*
 * Draws a small text button whose look follows its `active`, `danger` and `disabled` flags, which
 * can be combined.
 */
import { StyleSheet } from 'react-native'
import { darkColors, Pressable, radii, Text } from '../../../ui'

type MiniButtonProps = {
  label: string
  /** What screen readers say, where the label alone doesn't tell what it is for. */
  'aria-label'?: string
  onPress: () => void
  active?: boolean
  danger?: boolean
  disabled?: boolean
}

/**
 * Later styles win: with both `active` and `danger` set, the danger border and background replace
 * the amber ones, and the text colour checks `danger` first to match. `disabled` fades whatever is
 * there and stops presses.
 */
export const MiniButton = ({ label, onPress, active, danger, disabled, ...props }: MiniButtonProps) => (
  <Pressable
    role="button"
    aria-label={props['aria-label']}
    disabled={disabled}
    hitSlop={{ top: 8, bottom: 8 }}
    onPress={onPress}
    style={[styles.button, active && styles.active, danger && styles.danger, disabled && styles.disabled]}
  >
    <Text kind="label" isStrong color={danger ? 'danger' : active ? 'amberText' : 'mutedStrong'}>
      {label}
    </Text>
  </Pressable>
)

/**
 * At its least height of 32, the button can be pressed over 48, as `hitSlop` adds 8 above and 8
 * below.
 */
const styles = StyleSheet.create({
  button: {
    maxWidth: '100%',
    minHeight: 32,
    justifyContent: 'center',
    paddingVertical: 5,
    paddingHorizontal: 11,
    borderWidth: 1,
    borderColor: darkColors.line,
    borderRadius: radii.sm,
  },
  active: { borderColor: 'rgba(222,179,101,0.42)', backgroundColor: darkColors.amberSoft },
  danger: { borderColor: 'rgba(217,111,102,0.42)', backgroundColor: darkColors.dangerSoft },
  disabled: { opacity: 0.42 },
})
