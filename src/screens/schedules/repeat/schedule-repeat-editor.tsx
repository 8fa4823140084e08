/*
 * Offers the kinds of repeat rule as rows, with weekdays or holiday policies below for the kinds
 * that need them. It holds no state: what is shown follows value, and a change goes straight to
 * onChange. A date range isn't edited here; choosing it asks the parent to open something for it.
 * Changing a weekday or the policy also empties the excluded dates.
 */
import { StyleSheet, useWindowDimensions, View } from 'react-native'
import type { RepeatRule } from '../../../domain'
import { type MessageKey, useTx } from '../../../i18n'
import { ChoiceRow, Notice, WeekdayRow } from '../../../ui'
import { Label } from '../form/labels'
import { everyDay } from '../model'
import { allWeekdays, holidayPolicies, toggledWeekdays } from './repeat-rules'

export type ScheduleRepeatEditorProps = {
  value: RepeatRule
  onChange: (rule: RepeatRule) => void
  /**
   * Called on each press of the range row, also when the rule is a range already, since that is
   * the way back to its dates.
   */
  onOpenDateRange: () => void
  /**
   * When false, a notice appears under the holiday policies. They can still be chosen.
   */
  holidayCalendarAvailable: boolean
  /** In the garden. */
  today: string
  weeklyOnly?: boolean
}

/** For a sheet: the days on which a linkage may act. */
export function ScheduleRepeatEditor(props: ScheduleRepeatEditorProps) {
  const { value, onChange, onOpenDateRange, holidayCalendarAvailable, today, weeklyOnly = false } = props
  const t = useTx()
  // A row's minimum width grows with the text: 125 at normal size, 250 at double, where two no
  // longer fit side by side on a narrow screen.
  const { fontScale } = useWindowDimensions()
  const dayNames = (form: 'weekday' | 'weekdayShort') =>
    allWeekdays.map((day) => t(`schedule.${form}.${day}` as MessageKey))

  function choose(kind: RepeatRule['kind']) {
    if (kind === 'date-range') {
      // Starts as the single day today, so the rule is valid even if no dates are picked
      // afterwards. An existing range keeps its dates.
      if (value.kind !== kind) onChange({ kind, startDate: today, endDate: today })
      onOpenDateRange()
    } else if (kind !== value.kind) {
      // A press on the current kind does nothing, which keeps its weekdays or policy. Another kind
      // starts afresh: from weekly with days 1 and 3 to daily and back gives days 1 to 5.
      onChange(freshRules[kind]())
    }
  }

  return (
    <>
      <View role="radiogroup" aria-label={t('schedule.repeat')} style={styles.modes}>
        {modes.slice(0, weeklyOnly ? 2 : modes.length).map(({ kind, key }) => (
          <View key={kind} style={[styles.mode, { minWidth: 125 * fontScale }]}>
            <ChoiceRow title={t(key)} isChosen={value.kind === kind} onPress={() => choose(kind)} />
          </View>
        ))}
      </View>
      {value.kind === 'weekly' && (
        <>
          <Label>{t('schedule.chooseWeekdays')}</Label>
          <WeekdayRow
            labels={dayNames('weekdayShort')}
            spokenLabels={dayNames('weekday')}
            isChosen={(day) => value.weekdays.includes(day)}
            onToggle={(day) =>
              onChange({ ...value, weekdays: toggledWeekdays(value.weekdays, day), excludedDates: [] })
            }
          />
        </>
      )}
      {value.kind === 'holiday' && (
        <>
          <Label>{t('schedule.holidayHeading')}</Label>
          <View role="radiogroup" style={styles.policies}>
            {holidayPolicies.map((policy) => (
              <ChoiceRow
                key={policy}
                title={t(policyKeys[policy])}
                isChosen={value.policy === policy}
                onPress={() => onChange({ ...value, policy, excludedDates: [] })}
              />
            ))}
          </View>
          {!holidayCalendarAvailable && (
            <Notice
              tone="info"
              title={t('schedule.holidayUnavailable')}
              body={t('schedule.holidayUnavailableBody')}
            />
          )}
        </>
      )}
    </>
  )
}

/**
 * The order matters: with weeklyOnly just the first two are offered, so daily and weekly have to
 * stay in front.
 */
const modes = [
  { kind: 'daily', key: 'schedule.daily' },
  { kind: 'weekly', key: 'schedule.weeklyMode' },
  { kind: 'date-range', key: 'schedule.dateRangeMode' },
  { kind: 'holiday', key: 'schedule.holidayMode' },
] as const

/**
 * Functions rather than finished rules, so the weekly and holiday lists are new for each choice.
 * There is no entry for a date range, which choose handles before it looks here.
 */
const freshRules = {
  daily: everyDay,
  weekly: (): RepeatRule => ({ kind: 'weekly', weekdays: [1, 2, 3, 4, 5], excludedDates: [] }),
  holiday: (): RepeatRule => ({
    kind: 'holiday',
    region: 'CN',
    policy: 'official-workdays',
    excludedDates: [],
  }),
}

const policyKeys = {
  'official-workdays': 'schedule.workdaysFull',
  holidays: 'schedule.holidays',
  'weekends-and-holidays': 'schedule.weekendsHolidays',
} as const

const styles = StyleSheet.create({
  modes: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // With large text they stand below each other.
  mode: { flexGrow: 1, flexBasis: '45%' },
  policies: { gap: 8 },
})
