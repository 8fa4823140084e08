import { StyleSheet, Text } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, GlassCard } from '../../../ui'
import { formatScheduleTime, type SolarTime } from '../model'
import { SolarFields } from './solar-fields'

type ScheduleSolarControlsProps = {
  value: SolarTime
  onChange: (time: SolarTime) => void
  maxOffsetMinutes: number
  onControlGestureChange: (isMoving: boolean) => void
}

/** The one trigger of a schedule that follows the sun. */
export function ScheduleSolarControls(props: ScheduleSolarControlsProps) {
  const { value, onChange, maxOffsetMinutes, onControlGestureChange } = props
  const t = useTx()
  return (
    <GlassCard flat style={styles.card}>
      <SolarFields
        labelPrefix={t('schedule.timeOffset')}
        value={value}
        onChange={onChange}
        longestOffset={maxOffsetMinutes}
        shortestOffset={1}
        onGestureChange={onControlGestureChange}
      />
      <Text style={styles.summary}>{formatScheduleTime(value)}</Text>
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  card: { gap: 14, padding: 14 },
  summary: { fontSize: 15, lineHeight: 22, fontWeight: '600', textAlign: 'center', color: darkColors.text },
})
