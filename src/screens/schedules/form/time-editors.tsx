/*
 * Offers an editor for each kind of schedule time: wheels for the hour and minute of a clock time,
 * and `SolarFields` for an offset from the sun. The edited time stays with the owner, and changes
 * go out as a whole new time. The clock editor adds the garden's present time when the device
 * shows a different one.
 */
import { twoDigits } from '../../../domain'
import { useTx } from '../../../i18n'
import { useGarden } from '../../../state/garden'
import { InlineWheelPicker, Text } from '../../../ui'
import { useNow } from '../../use-now'
import { timeInTimezone } from '../editor/today'
import { type ClockTime, clockText, type SolarTime } from '../model'
import { Label } from './labels'
import { SolarFields } from './solar-fields'
import { numbersBetween } from './wheel-values'

type ClockTimeEditorProps = {
  title: string
  /** What the time is for, for screen readers. */
  labelPrefix: string
  value: ClockTime
  onChange: (time: ClockTime) => void
}

export function ClockTimeEditor({ title, labelPrefix: prefix, value, onChange }: ClockTimeEditorProps) {
  const t = useTx()
  return (
    <>
      <Label>{title}</Label>
      <ClockWheels
        hourLabel={t('schedule.hourCol', { prefix })}
        minuteLabel={t('schedule.minuteCol', { prefix })}
        value={value}
        onChange={onChange}
      />
      <GardenTime />
    </>
  )
}

/** For whoever is away: schedules run by the garden's clock. */
function GardenTime() {
  const t = useTx()
  const timeZone = useGarden(({ activeYard }) => activeYard.timezone)
  // A single instant serves both clocks, so they cannot differ merely by being read at different
  // moments.
  const now = new Date(useNow())
  const time = clockText(timeInTimezone(timeZone, now))
  // Compares what the clocks show, not the names of the zones. Two zones that agree at the moment
  // show no hint, and dates are left out of account.
  const isAway = time !== clockText({ hour: now.getHours(), minute: now.getMinutes() })
  return isAway && <Text>{t('schedule.gardenTime', { time })}</Text>
}

type ClockWheelsProps = {
  hourLabel: string
  minuteLabel: string
  value: ClockTime
  onChange: (time: ClockTime) => void
}

/**
 * The wheels alone, without title or garden time; the caller gives the finished labels.
 */
export function ClockWheels({ hourLabel, minuteLabel, value, onChange }: ClockWheelsProps) {
  const t = useTx()
  return (
    // Whoever confirms while a wheel still turns gets the time that it shows.
    <InlineWheelPicker
      followsMovement
      columns={[
        {
          label: hourLabel,
          values: hours,
          value: value.hour,
          onChange: (hour) => onChange({ ...value, hour }),
          format: twoDigits,
          suffix: t('common.hourSuffix'),
        },
        {
          label: minuteLabel,
          values: minutes,
          value: value.minute,
          onChange: (minute) => onChange({ ...value, minute }),
          format: twoDigits,
          suffix: t('common.minuteSuffix'),
        },
      ]}
    />
  )
}

const hours = numbersBetween(0, 23)
const minutes = numbersBetween(0, 59)

type SolarTimeEditorProps = {
  labelPrefix: string
  value: SolarTime
  onChange: (time: SolarTime) => void
  /**
   * Six hours either way when left out.
   */
  maxOffsetMinutes?: number
  onGestureChange?: (isMoving: boolean) => void
}

/**
 * Turning both wheels to zero gives 15 minutes in the same direction, not on time, which has a
 * choice of its own.
 */
export function SolarTimeEditor({ maxOffsetMinutes = 360, ...props }: SolarTimeEditorProps) {
  const t = useTx()
  return (
    <>
      <SolarFields {...props} longestOffset={maxOffsetMinutes} shortestOffset={15} />
      <Text>{t('schedule.solarHint')}</Text>
    </>
  )
}
