/*
 * Edits a repeat rule in place, in one of three modes: weekdays, a date range or holidays. The
 * parent owns the rule, while the card keeps a draft for each mode and shows the draft of the
 * current one. Edits and mode changes go through report, which stores the draft, remembers its
 * text and calls onChange. When value comes back with that same text nothing happens; any other
 * text makes adopt overwrite the mode and its draft. Limits for the date wheels are set on
 * adoption and when the end itself is turned.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import type { RepeatRule } from '../../../domain'
import { formatDate, type MessageKey, useTx } from '../../../i18n'
import {
  darkColors,
  GlassCard,
  InlineWheelPicker,
  Pressable,
  radii,
  Segments,
  Text,
  WeekdayRow,
} from '../../../ui'
import { Warning } from '../form/labels'
import { numbersBetween } from '../form/wheel-values'
import { everyDay, holidayPolicyKeys } from '../model'
import {
  allWeekdays,
  type DateField,
  type DateRange,
  dateWheels,
  type HolidayRule,
  holidayPolicies,
  normalizedRange,
  onWeekdays,
  toggledWeekdays,
  type WeeklyRule,
  weekdaysOf,
  withDatePart,
} from './repeat-rules'

export type ScheduleRepeatCardProps = {
  value: RepeatRule
  onChange: (rule: RepeatRule) => void
  /** In the garden. */
  today: string
  /**
   * Turns off both other modes, while dateRangeAllowed turns off only the range. A value of a
   * disabled kind is still adopted and shown.
   */
  weeklyOnly?: boolean
  dateRangeAllowed?: boolean
  /** Why the schedule can't be saved with this rule. */
  warning?: string
  onControlGestureChange?: (isMoving: boolean) => void
}

type Mode = 'weekly' | 'date-range' | 'holiday'

/** Each mode keeps its own rule, so that trying another one loses nothing. */
type Drafts = { weekly: WeeklyRule; 'date-range': DateRange; holiday: HolidayRule }

export function ScheduleRepeatCard(props: ScheduleRepeatCardProps) {
  const {
    value,
    onChange,
    today,
    weeklyOnly = false,
    dateRangeAllowed = true,
    warning,
    onControlGestureChange,
  } = props
  const t = useTx()
  // Starting points for modes that value doesn't fill. The range starts as today to today, which
  // agrees with the initial chosenEnd.
  const [drafts, setDrafts] = useState<Drafts>(() => ({
    weekly: everyDay(),
    'date-range': normalizedRange({}, today),
    holiday: { kind: 'holiday', region: 'CN', policy: 'holidays', excludedDates: [] },
  }))
  const [mode, setMode] = useState<Mode>('weekly')
  const [field, setField] = useState<DateField>('startDate')
  // Set only when an adopted range began before today. Its start may then be turned back as far as
  // that day, but no further.
  const [earliestStart, setEarliestStart] = useState<string | null>(null)
  // The end that was picked on purpose, as opposed to one that a later start pushed along.
  // withDatePart falls back to it when the start moves earlier again.
  const [chosenEnd, setChosenEnd] = useState(today)

  // A rule that comes from elsewhere is taken over; one's own comes back unchanged.
  const text = JSON.stringify(value)
  // The text of the last rule adopted or reported. Null equals no text, so the first render adopts
  // value.
  const [knownText, setKnownText] = useState<string | null>(null)
  // Sets state during render, so that React renders again with the new drafts before it shows the
  // old ones. adopt has to store the text first of all its effects, or the condition would stay
  // true and the render would repeat without end.
  if (text !== knownText) adopt()

  function adopt() {
    setKnownText(text)
    switch (value.kind) {
      case 'date-range': {
        const range = normalizedRange(value, today)
        setMode('date-range')
        setDrafts({ ...drafts, 'date-range': range })
        // Taken from the range as it came in. Later edits leave it alone, so someone who turns the
        // start to June can still go back to the April day on which it began.
        setEarliestStart(range.startDate < today ? range.startDate : null)
        setChosenEnd(range.endDate)
        break
      }
      case 'holiday':
        setMode('holiday')
        setDrafts({ ...drafts, holiday: value })
        break
      default:
        setMode('weekly')
        setDrafts({ ...drafts, weekly: value })
    }
  }

  // Ties the mode to its own kind of rule, so a holiday rule can't land in the weekly draft.
  function report<Chosen extends Mode>(chosen: Chosen, rule: Drafts[Chosen]) {
    setDrafts({ ...drafts, [chosen]: rule })
    // Has to match what the parent hands back. Otherwise the card would adopt its own edit and
    // take a pushed end for a chosen one: with the end at 06-05, a start turned to 06-20 and back
    // to 06-01 would leave the end at 06-20.
    setKnownText(JSON.stringify(rule))
    onChange(rule)
  }

  function show(chosen: Mode) {
    // Pressing the current mode again must not report a change.
    if (chosen === mode) return
    setMode(chosen)
    setField('startDate')
    // A change of mode changes the rule at once, to the draft of that mode, even before anything
    // in it is touched.
    report(chosen, drafts[chosen])
  }

  // weeklyOnly is the wider limit, so its reason wins where both apply. Null shows no line.
  const whyWeekly = weeklyOnly
    ? 'schedule.repeatWeeklyOnly'
    : dateRangeAllowed
      ? null
      : 'schedule.calendarSolarDateRange'

  return (
    <GlassCard flat style={styles.card}>
      <Segments
        inset
        isChoice
        isFitted
        aria-label={t('schedule.repeat')}
        options={[
          { value: 'weekly', label: t('schedule.repeatWeeklyMode') },
          {
            value: 'date-range',
            label: t('schedule.dateRangeMode'),
            disabled: weeklyOnly || !dateRangeAllowed,
          },
          { value: 'holiday', label: t('schedule.repeatHolidayMode'), disabled: weeklyOnly },
        ]}
        value={mode}
        onChange={show}
      />
      {mode === 'weekly' && <Weekdays rule={drafts.weekly} onChange={(rule) => report('weekly', rule)} />}
      {mode === 'date-range' && (
        <Dates
          range={drafts['date-range']}
          limits={{ today, earliestStart, chosenEnd }}
          field={field}
          onField={setField}
          onChange={(range) => {
            // Only a turn of the end wheels counts as a choice. While the start is turned,
            // range.endDate may be a date that was merely pushed along.
            if (field === 'endDate') setChosenEnd(range.endDate)
            report('date-range', range)
          }}
          onGestureChange={onControlGestureChange}
        />
      )}
      {mode === 'holiday' && (
        <InlineWheelPicker
          appearance="embedded"
          onGestureChange={onControlGestureChange}
          columns={[
            {
              label: t('schedule.repeatHolidayMode'),
              values: [0, 1, 2],
              value: holidayPolicies.indexOf(drafts.holiday.policy),
              // The wheel works with places in holidayPolicies, so its values 0 to 2 have to cover
              // that list. A place outside it falls back to 'holidays'.
              format: (index) => t(holidayPolicyKeys[holidayPolicies[index] ?? 'holidays']),
              onChange: (index) =>
                report('holiday', { ...drafts.holiday, policy: holidayPolicies[index] ?? 'holidays' }),
            },
          ]}
        />
      )}
      {warning && <Warning>{warning}</Warning>}
      {whyWeekly && <Text kind="detail">{t(whyWeekly)}</Text>}
    </GlassCard>
  )
}

function Weekdays({ rule, onChange }: { rule: WeeklyRule; onChange: (rule: WeeklyRule) => void }) {
  const t = useTx()
  const chosen = weekdaysOf(rule)
  // The keys are put together from form and day, as in "schedule.weekday.1", and the cast switches
  // off the check that they exist.
  const dayNames = (form: 'weekday' | 'weekdayShort') =>
    allWeekdays.map((day) => t(`schedule.${form}.${day}` as MessageKey))

  function toggle(day: number) {
    const days = toggledWeekdays(chosen, day)
    // The last day can't be taken away: with only day 3 chosen, a press on 3 would leave an empty
    // list, so nothing is reported.
    if (days.length > 0) onChange(onWeekdays(rule, days))
  }

  return (
    <>
      <WeekdayRow
        labels={dayNames('weekdayShort')}
        spokenLabels={dayNames('weekday')}
        isChosen={(day) => chosen.includes(day)}
        onToggle={toggle}
      />
      <View style={styles.presets}>
        {presets.map(({ key, days }) => {
          // Compares as text, "6,7" with "6,7", so both lists have to be in the same order.
          // toggledWeekdays sorts when it adds a day, and a daily rule counts as all seven.
          const isChosen = days.join() === chosen.join()
          return (
            <Pressable
              key={key}
              role="button"
              aria-selected={isChosen}
              onPress={() => onChange(onWeekdays(rule, days))}
              style={styles.preset}
            >
              <Text isStrong={isChosen} color={isChosen ? 'amberText' : 'mutedStrong'}>
                {t(key)}
              </Text>
            </Pressable>
          )
        })}
      </View>
    </>
  )
}

/**
 * Days stand in ascending order for the comparison above. The first preset has all seven, which
 * onWeekdays turns into a daily rule.
 */
const presets = [
  { key: 'schedule.daily', days: allWeekdays },
  { key: 'schedule.repeatWeekdaysPreset', days: [1, 2, 3, 4, 5] },
  { key: 'schedule.weekendSummary', days: [6, 7] },
] as const

type DatesProps = {
  range: DateRange
  limits: Parameters<typeof dateWheels>[2]
  field: DateField
  onField: (field: DateField) => void
  onChange: (range: DateRange) => void
  onGestureChange?: (isMoving: boolean) => void
}

function Dates({ range, limits, field, onField, onChange, onGestureChange }: DatesProps) {
  const t = useTx()
  // Month and day wheels are bounded only at the edge. With today at 2026-05-10, a start in May
  // 2026 has earliest month 5 and day 10; in June the day is free from 1, and in 2027 the month is
  // too.
  const { date, firstYear, lastYear, earliestMonth, earliestDay, dayCount } = dateWheels(range, field, limits)
  // A wheel sends just its own part. withDatePart takes the others from the range and corrects the
  // result, so a turn from 05-31 to June arrives as 06-30.
  const change = (part: Partial<typeof date>) => onChange(withDatePart(range, field, limits, part))
  const numbered = (suffix: MessageKey) => (value: number) => `${value}${t(suffix)}`

  return (
    <>
      <View role="radiogroup" style={styles.fields}>
        {(['startDate', 'endDate'] as const).map((each) => {
          const isActive = each === field
          return (
            <Pressable
              key={each}
              role="radio"
              aria-checked={isActive}
              onPress={() => onField(each)}
              style={[styles.field, isActive && styles.activeField]}
            >
              <Text kind="detail">{t(`schedule.${each}`)}</Text>
              <Text
                kind="name"
                isStrong={isActive}
                color={isActive ? 'amberText' : 'text'}
                style={styles.figures}
              >
                {formatDate(range[each])}
              </Text>
            </Pressable>
          )
        })}
      </View>
      <InlineWheelPicker
        appearance="embedded"
        onGestureChange={onGestureChange}
        columns={[
          {
            label: t('schedule.repeatYear'),
            values: numbersBetween(firstYear, lastYear),
            value: date.year,
            format: numbered('common.yearSuffix'),
            onChange: (year) => change({ year }),
          },
          {
            label: t('schedule.repeatMonth'),
            values: numbersBetween(1, 12),
            value: date.month,
            minimumValue: earliestMonth,
            format: numbered('common.monthSuffix'),
            onChange: (month) => change({ month }),
          },
          {
            label: t('schedule.repeatDay'),
            values: numbersBetween(1, dayCount),
            value: date.day,
            minimumValue: earliestDay,
            format: numbered('common.daySuffix'),
            onChange: (day) => change({ day }),
          },
        ]}
      />
    </>
  )
}

const styles = StyleSheet.create({
  card: { gap: 14, padding: 14 },
  presets: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-around', marginBottom: -10 },
  preset: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 12 },
  // With large text the dates stand below one another.
  fields: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  field: {
    flexGrow: 1,
    gap: 2,
    minHeight: 52,
    paddingVertical: 8,
    paddingHorizontal: 14,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  activeField: { backgroundColor: darkColors.amberSoft },
  figures: { fontVariant: ['tabular-nums'] },
})
