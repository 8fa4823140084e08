/*
 * Shows clock wheels for the start and the end of a linkage's active time, with a button to
 * finish. It keeps no state: each set of wheels reports the whole range with its own end replaced,
 * so the caller must store it and pass it back. The button carries no value, since changes have
 * already been reported.
 */
import { useTx } from '../../../i18n'
import { PrimaryButton } from '../../../ui'
import { Label } from '../form/labels'
import { ClockWheels } from '../form/time-editors'
import type { ActiveTimeRange } from './linkage-texts'

type ActiveTimeRangeEditorProps = {
  value: ActiveTimeRange
  onChange: (range: ActiveTimeRange) => void
  onDone: () => void
}

/** The end may be earlier than the start: the window then runs past midnight. */
export function ActiveTimeRangeEditor({ value, onChange, onDone }: ActiveTimeRangeEditorProps) {
  const t = useTx()
  return (
    <>
      <Label>{t('automation.startTime')}</Label>
      <ClockWheels
        hourLabel={t('automation.startHour')}
        minuteLabel={t('automation.startMinute')}
        value={value.start}
        onChange={(start) => onChange({ ...value, start })}
      />
      <Label>{t('automation.endTime')}</Label>
      <ClockWheels
        hourLabel={t('automation.endHour')}
        minuteLabel={t('automation.endMinute')}
        value={value.end}
        onChange={(end) => onChange({ ...value, end })}
      />
      <PrimaryButton label={t('common.done')} onPress={onDone} />
    </>
  )
}
