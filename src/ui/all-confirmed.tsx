/*
 * Shows a centred green check icon with the given text below it, spoken through SpokenText; the
 * wording is the caller's, and so is the decision when to show it.
 */
import { CheckCircleIcon } from 'phosphor-react-native/src/icons/CheckCircle'
import { StyleSheet, View } from 'react-native'
import { SpokenText } from './spoken-text'
import { darkColors } from './theme'

/** In a sheet of unconfirmed work, once nothing is left of it. */
export const AllConfirmed = ({ text }: { text: string }) => (
  <View style={styles.confirmed}>
    <CheckCircleIcon size={24} color={darkColors.success} />
    <SpokenText style={styles.text}>{text}</SpokenText>
  </View>
)

const styles = StyleSheet.create({
  confirmed: { alignItems: 'center', gap: 10, paddingVertical: 18 },
  text: { fontSize: 15, lineHeight: 22, fontWeight: '600', textAlign: 'center', color: darkColors.text },
})
