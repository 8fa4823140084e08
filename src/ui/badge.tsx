/*
 * Renders a short label as small amber text on a soft amber, rounded background.
 */
import { StyleSheet } from 'react-native'
import { Text } from './text'
import { darkColors } from './theme'

/** A word that marks the name beside it. */
export const Badge = ({ label }: { label: string }) => (
  <Text kind="badge" color="amberText" style={styles.badge}>
    {label}
  </Text>
)

/**
 * Without the hidden overflow, iOS can paint a text's background past its rounded corners.
 */
const styles = StyleSheet.create({
  badge: {
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: 6,
    overflow: 'hidden',
    backgroundColor: darkColors.amberSoft,
  },
})
