/*
 * Draws a small square that turns amber and holds a check mark while checked; it takes no presses
 * and has no role of its own, so the row around it has to bring both.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { StyleSheet, View } from 'react-native'
import { darkColors } from './theme'

/** The mark of a row that has the role of a checkbox. */
export const CheckBox = ({ isChecked, disabled = false }: { isChecked: boolean; disabled?: boolean }) => (
  <View style={[styles.box, isChecked && styles.checked, disabled && styles.disabled]}>
    {isChecked && <CheckIcon size={14} weight="bold" color={darkColors.ink950} />}
  </View>
)

/**
 * The border is 2 wide in each state, so checking changes the colours and never the size.
 */
const styles = StyleSheet.create({
  box: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: darkColors.muted,
    borderRadius: 7,
  },
  checked: { borderColor: darkColors.amber, backgroundColor: darkColors.amber },
  disabled: { opacity: 0.42 },
})
