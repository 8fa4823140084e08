import { StyleSheet, Text } from 'react-native'
import { darkColors } from './theme'

/** A word that marks the name beside it. */
export const Badge = ({ label }: { label: string }) => <Text style={styles.badge}>{label}</Text>

const styles = StyleSheet.create({
  badge: {
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: 6,
    overflow: 'hidden',
    fontSize: 10,
    lineHeight: 14,
    color: darkColors.amberText,
    backgroundColor: darkColors.amberSoft,
  },
})
