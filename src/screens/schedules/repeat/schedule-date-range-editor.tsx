/*
 * Shows a start and an end row, and opens one date picker for whichever row was pressed. The dates
 * belong to the parent: a confirmed day goes out through onChange as a pair in order, and only the
 * pressed row and the open picker are kept here. Day texts become local dates for the picker and
 * texts again on confirm.
 */
import { CalendarBlankIcon } from 'phosphor-react-native/src/icons/CalendarBlank'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { formatDate, useTx } from '../../../i18n'
import { DatePicker } from '../../../platform/views/date-picker'
import { ChoiceRow } from '../../../ui'
import { laterDate, localDate, textOfLocalDate } from './repeat-rules'

export type ScheduleDateRangeEditorProps = {
  today: string
  startDate?: string
  endDate?: string
  onChange: (startDate: string, endDate: string) => void
}

/** Two dates, each from the phone's own date picker. */
export function ScheduleDateRangeEditor({ today, onChange, ...dates }: ScheduleDateRangeEditorProps) {
  const t = useTx()
  const [active, setActive] = useState<'start' | 'end'>('start')
  const [isPicking, setIsPicking] = useState(false)
  // A missing start counts as today and a missing end as the start, so the rows have a date to
  // show before anything was chosen.
  const start = dates.startDate || today
  const end = dates.endDate || start
  const isStart = active === 'start'

  function open(row: 'start' | 'end') {
    // The row stays marked after the picker closes, and confirm relies on it to know which date
    // was meant.
    setActive(row)
    setIsPicking(true)
  }

  function confirm(date: Date) {
    setIsPicking(false)
    const chosen = textOfLocalDate(date)
    // A start past the end takes the end along: 06-10 with an end of 06-05 gives 06-10 twice. An
    // end before the start is raised to it.
    if (isStart) onChange(chosen, laterDate(chosen, end))
    else onChange(start, laterDate(chosen, start))
  }

  return (
    <>
      <View role="radiogroup" style={styles.rows}>
        <ChoiceRow
          icon={CalendarBlankIcon}
          title={t('schedule.startDate')}
          subtitle={formatDate(start)}
          isChosen={isStart}
          onPress={() => open('start')}
        />
        <ChoiceRow
          icon={CalendarBlankIcon}
          title={t('schedule.endDate')}
          subtitle={formatDate(end)}
          isChosen={!isStart}
          onPress={() => open('end')}
        />
      </View>
      {isPicking && (
        <DatePicker
          date={localDate(isStart ? start : end)}
          minimumDate={localDate(isStart ? today : start)}
          title={t(isStart ? 'schedule.startDate' : 'schedule.endDate')}
          confirmLabel={t('common.done')}
          cancelLabel={t('common.cancel')}
          onConfirm={confirm}
          onCancel={() => setIsPicking(false)}
        />
      )}
    </>
  )
}

const styles = StyleSheet.create({ rows: { gap: 8 } })
