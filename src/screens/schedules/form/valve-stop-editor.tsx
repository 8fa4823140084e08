/*
 * Lets the user pick how a valve run ends, after a duration or at a clock time, and shows the
 * wheels for the chosen way. Nothing is held in state here: the choice is read from the action
 * passed in, and each tap or wheel turn hands onChange a new action built by the run-end helpers.
 * The caller has to pass that action back for the change to show. The duration wheels split one
 * number of seconds into three columns and join them again on each change.
 */
import { StyleSheet, View } from 'react-native'
import { type ScheduleAction, twoDigits } from '../../../domain'
import { useTx } from '../../../i18n'
import { ChoiceRow, InlineWheelPicker, Text } from '../../../ui'
import { Label } from './labels'
import { clockTimeOr, runningFor, stoppingAt, stopTimeForStart, usualClockTime } from './run-end'
import { ClockWheels } from './time-editors'
import { numbersBetween } from './wheel-values'

type ValveStopEditorProps = {
  action: ScheduleAction
  /** For runs that begin with the sun. */
  durationOnly: boolean
  minSeconds: number
  maxSeconds: number
  defaultSeconds: number
  onChange: (action: ScheduleAction) => void
  onGestureChange?: (isMoving: boolean) => void
}

export function ValveStopEditor(props: ValveStopEditorProps) {
  const { action, durationOnly, minSeconds, maxSeconds, defaultSeconds, onChange, onGestureChange } = props
  const t = useTx()
  const { time, durationSeconds, stopTime } = action
  // A duration wins when both fields are set, so the two rows are never chosen together. With
  // neither set, no row is chosen and no wheels show.
  const stopsAfterDuration = durationSeconds !== undefined
  const stopsAtTime = !stopsAfterDuration && stopTime !== undefined

  return (
    <>
      <Label>{t('schedule.stopMethod')}</Label>
      <Text>{t('schedule.stopMethodHint')}</Text>
      <View role="radiogroup" style={styles.choices}>
        <ChoiceRow
          title={t('schedule.useDuration')}
          isChosen={stopsAfterDuration}
          onPress={() => onChange(runningFor(action, durationSeconds ?? defaultSeconds))}
        />
        {!durationOnly && (
          <ChoiceRow
            title={t('schedule.useClockStop')}
            isChosen={stopsAtTime}
            onPress={() => onChange(stoppingAt(action, stopTimeForStart(time, stopTime)))}
          />
        )}
      </View>
      {stopsAfterDuration && (
        <DurationWheel
          value={durationSeconds}
          min={minSeconds}
          max={maxSeconds}
          onChange={(seconds) => onChange(runningFor(action, seconds))}
          onGestureChange={onGestureChange}
        />
      )}
      {stopsAtTime && !durationOnly && (
        <>
          <Label>{t('schedule.stopTime')}</Label>
          <ClockWheels
            hourLabel={t('schedule.stopHour')}
            minuteLabel={t('schedule.stopMinute')}
            value={clockTimeOr(stopTime, usualClockTime)}
            onChange={(stop) => onChange(stoppingAt(action, stop))}
          />
        </>
      )}
    </>
  )
}

type DurationWheelProps = {
  /** All in seconds. */
  value: number
  min: number
  max: number
  onChange: (seconds: number) => void
  onGestureChange?: (isMoving: boolean) => void
}

function DurationWheel({ value, min, max, onChange, onGestureChange }: DurationWheelProps) {
  const t = useTx()
  // Clamps only what is shown: a value outside the limits is not written back until a wheel is
  // turned.
  const shown = Math.min(max, Math.max(min, value))
  // For example, 3725 seconds gives 1 hour, 2 minutes (125 left, over 60) and 5 seconds.
  const [hours, minutes, seconds] = [Math.floor(shown / 3600), Math.floor((shown % 3600) / 60), shown % 60]
  // Each column passes its own new number and the other two as shown. The sum is clamped again
  // because minutes and seconds run to 59 whatever the limits: with a max of 7200, 2 hours and 30
  // minutes make 9000 and are reported as 7200.
  const change = (h: number, m: number, s: number) =>
    onChange(Math.min(max, Math.max(min, h * 3600 + m * 60 + s)))

  return (
    <>
      <Label>{t('schedule.duration')}</Label>
      <InlineWheelPicker
        onGestureChange={onGestureChange}
        columns={[
          {
            label: t('schedule.durationHour'),
            values: numbersBetween(0, Math.floor(max / 3600)),
            value: hours,
            onChange: (chosen) => change(chosen, minutes, seconds),
            format: twoDigits,
            suffix: t('common.hourSuffix'),
          },
          {
            label: t('schedule.durationMinute'),
            values: sixty,
            value: minutes,
            onChange: (chosen) => change(hours, chosen, seconds),
            format: twoDigits,
            suffix: t('common.minuteSuffix'),
          },
          {
            label: t('schedule.durationSecond'),
            values: sixty,
            value: seconds,
            onChange: (chosen) => change(hours, minutes, chosen),
            format: twoDigits,
            suffix: t('common.secondSuffix'),
          },
        ]}
      />
    </>
  )
}

const sixty = numbersBetween(0, 59)

const styles = StyleSheet.create({ choices: { gap: 8 } })
