/*
 * Draws a round dot, its radius half its size, so 8 gives 4; the active style comes later and
 * replaces the muted colour.
 */
import { StyleSheet, View } from 'react-native'
import { darkColors } from './theme'

export const StatusDot = ({ active = true, size = 8 }: { active?: boolean; size?: number }) => (
  <View
    style={[styles.dot, { width: size, height: size, borderRadius: size / 2 }, active && styles.active]}
  />
)

const styles = StyleSheet.create({
  dot: { backgroundColor: darkColors.muted },
  active: { backgroundColor: darkColors.amberBright, boxShadow: '0 0 5px rgba(232,188,112,0.55)' },
})
