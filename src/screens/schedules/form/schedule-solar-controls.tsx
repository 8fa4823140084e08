/*
 * Edits the sun's event and the offset that a whole schedule shares, with `SolarFields` for the
 * input and the resulting time in words below it. The value belongs to the owner, so both parts
 * change only when a new one is passed in.
 */
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { GlassCard, Text } from '../../../ui'
import { formatScheduleTime, type SolarTime } from '../model'
import { SolarFields } from './solar-fields'

type ScheduleSolarControlsProps = {
  value: SolarTime
  onChange: (time: SolarTime) => void
  /**
   * Bounds the offset before and after the event alike. The shortest length is 1 minute, yet 0 can
   * still be reached by choosing on time.
   */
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
      <Text kind="name" style={styles.centered}>
        {formatScheduleTime(value)}
      </Text>
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  card: { gap: 14, padding: 14 },
  centered: { textAlign: 'center' },
})
