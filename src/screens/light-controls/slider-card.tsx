/*
 * Puts a percent slider into a flat glass card; the caller's props are spread after `isCard`, so
 * they win over it.
 */
import { StyleSheet } from 'react-native'
import { GlassCard } from '../../ui'
import { PercentSlider, type PercentSliderProps } from './percent-slider'

/** A slider alone in its card. */
export const SliderCard = (props: PercentSliderProps) => (
  <GlassCard flat style={styles.card}>
    <PercentSlider isCard {...props} />
  </GlassCard>
)

const styles = StyleSheet.create({
  card: { paddingTop: 14, paddingHorizontal: 14, paddingBottom: 8 },
})
