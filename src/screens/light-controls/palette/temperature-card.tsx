/*
 * Shows a slider for the white of a lamp in kelvin, with both ends of its range written below. The
 * slider and the legend read the same two bounds, so a lamp with a narrower range needs only other
 * props.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { GlassCard, Text } from '../../../ui'
import { PercentSlider } from '../percent-slider'

export type TemperatureCardProps = {
  /** All in kelvin. */
  value: number
  /**
   * Left out, the range is 2700 to 5700 K.
   */
  minimum?: number
  maximum?: number
  disabled?: boolean
  borderless?: boolean
  /** Follows the finger. */
  onChange: (kelvin: number) => void
  /**
   * Handed to the slider as it is; without it only `onChange` reports.
   */
  onComplete?: (kelvin: number) => void
}

/** White, from warm to cool. */
export function TemperatureCard(props: TemperatureCardProps) {
  const { value, minimum = 2700, maximum = 5700, disabled, borderless = false, onChange, onComplete } = props
  const t = useTx()
  return (
    <GlassCard flat style={[styles.card, borderless && styles.borderless]}>
      <PercentSlider
        isCard
        label={t('mcl.colorTemperature')}
        value={value}
        minimum={minimum}
        maximum={maximum}
        suffix=" K"
        track={fromWarmToCool}
        disabled={disabled}
        onChange={onChange}
        onComplete={onComplete}
      />
      <View style={styles.legend}>
        <Text kind="detail" style={styles.shrinking}>{`${minimum}K · ${t('mcl.warm')}`}</Text>
        <Text kind="detail" style={styles.shrinking}>{`${maximum}K · ${t('mcl.cool')}`}</Text>
      </View>
    </GlassCard>
  )
}

/**
 * From the minimum's end to the maximum's, in the order of the legend below the slider.
 */
const fromWarmToCool = ['#F0B45A', '#DCEEFF']

const styles = StyleSheet.create({
  card: { paddingTop: 14, paddingHorizontal: 14, paddingBottom: 14 },
  borderless: { borderWidth: 0 },
  legend: { flexDirection: 'row', justifyContent: 'space-between', gap: 12 },
  shrinking: { flexShrink: 1 },
})
