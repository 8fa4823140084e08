/*
 * Edits a solar time in three parts: the event, the direction and the length of the offset. The
 * value stores the last two as one signed number of minutes, negative before the event, and they
 * are worked out anew at each render. Edits go back through `inDirection` and `withLength`, which
 * limit the length and put the sign on again. On time there is no length to set, so the wheels are
 * gone.
 */
import { SunIcon } from 'phosphor-react-native/src/icons/Sun'
import { SunHorizonIcon } from 'phosphor-react-native/src/icons/SunHorizon'
import { StyleSheet, View } from 'react-native'
import { twoDigits } from '../../../domain'
import { useTx } from '../../../i18n'
import { InlineWheelPicker, Segments } from '../../../ui'
import type { SolarTime } from '../model'
import { Label } from './labels'
import { directionOf, inDirection, withLength } from './solar-offset'
import { numbersBetween } from './wheel-values'

type SolarFieldsProps = {
  /** What the offset belongs to, for screen readers. */
  labelPrefix: string
  value: SolarTime
  onChange: (time: SolarTime) => void
  /**
   * In minutes, for both directions.
   */
  longestOffset: number
  /** What no offset at all becomes; with 1, the wheel refuses it from the start. */
  shortestOffset: number
  onGestureChange?: (isMoving: boolean) => void
}

export function SolarFields(props: SolarFieldsProps) {
  const { labelPrefix: prefix, value, onChange, longestOffset, shortestOffset, onGestureChange } = props
  const t = useTx()
  const direction = directionOf(value)
  const length = Math.abs(value.offsetMinutes)
  // An offset of -95 has a length of 95 and shows as 1 hour and 35 minutes, with the direction at
  // before.
  const [hours, minutes] = [Math.floor(length / 60), length % 60]
  // In the top hour the minute wheel stops at what is left over: a longest offset of 90 allows
  // hours 0 and 1, and minutes only up to 30 in hour 1.
  const mostHours = Math.floor(longestOffset / 60)
  // Needed because one wheel can carry the sum past the limit. With a longest offset of 90, going
  // from 0:45 to hour 1 asks for 105 minutes and gets 90.
  const changeLength = (minutesInAll: number) =>
    onChange(withLength(value, minutesInAll, { longest: longestOffset, shortest: shortestOffset }))

  return (
    <>
      <Segments
        inset
        isChoice
        options={[
          { value: 'sunrise', label: t('schedule.sunriseLabel'), icon: SunIcon },
          { value: 'sunset', label: t('schedule.sunsetLabel'), icon: SunHorizonIcon },
        ]}
        value={value.event}
        onChange={(event) => onChange({ ...value, event })}
      />
      <View style={styles.offset}>
        <Label>{t('schedule.timeOffset')}</Label>
        <Segments
          inset
          isChoice
          isFitted
          aria-label={t('schedule.timeOffset')}
          options={[
            { value: 'before', label: t('schedule.before') },
            { value: 'on-time', label: t('schedule.onTime') },
            { value: 'after', label: t('schedule.after') },
          ]}
          value={direction}
          onChange={(chosen) => onChange(inDirection(value, chosen, longestOffset))}
        />
      </View>
      {direction !== 'on-time' && (
        <InlineWheelPicker
          onGestureChange={onGestureChange}
          columns={[
            {
              label: t('schedule.offsetHour', { prefix }),
              values: numbersBetween(0, mostHours),
              value: hours,
              onChange: (chosen) => changeLength(chosen * 60 + minutes),
              format: twoDigits,
              suffix: t('common.hourSuffix'),
            },
            {
              label: t('schedule.offsetMinute', { prefix }),
              values: numbersBetween(0, hours === mostHours ? longestOffset % 60 : 59),
              value: minutes,
              minimumValue: shortestOffset === 1 && hours === 0 ? 1 : 0,
              onChange: (chosen) => changeLength(hours * 60 + chosen),
              format: twoDigits,
              suffix: t('common.minuteSuffix'),
            },
          ]}
        />
      )}
    </>
  )
}

const styles = StyleSheet.create({ offset: { gap: 8 } })
