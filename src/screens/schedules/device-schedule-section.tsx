/*
 * Shows the schedules of one device or output as a section: a status given from outside, the first
 * few schedules as cards, and a row for adding one. It holds no state of its own: the schedules
 * come in through the props, the controllers from their store, and each press goes out through a
 * callback. The count in the heading, the cards and the message for an empty list all come from
 * the same filtered list, so they can't disagree.
 */
import { CalendarBlankIcon } from 'phosphor-react-native/src/icons/CalendarBlank'
import { ClockIcon } from 'phosphor-react-native/src/icons/Clock'
import { PlusCircleIcon } from 'phosphor-react-native/src/icons/PlusCircle'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import type { ScheduleDefinition, ScheduleTargetRef, ScheduleTargetSeed } from '../../domain'
import { useTx } from '../../i18n'
import { useControllers } from '../../state/controllers'
import { GlassCard, Message, Row, Section, StatusDot, Text, TextLink, withFacts } from '../../ui'
import { AutomationCard } from './automation/automation-card'
import { formatRepeatRule, withZoneNames } from './model'
import { actionLines, filterSchedulesForTarget } from './schedule-card-copy'

export type DeviceScheduleSectionProps = {
  /** The device or output whose schedules are shown. */
  target: ScheduleTargetSeed
  /** To search, in the order in which they are shown. */
  schedules: readonly ScheduleDefinition[]
  /**
   * Hides just the row for adding. The cards can still be pressed without it.
   */
  canEdit: boolean
  /** With an id to open that schedule, or with the seed to make a new one. */
  onOpenSchedule: (scheduleId?: string, target?: ScheduleTargetSeed) => void
  onViewAll: (target: ScheduleTargetRef) => void
  /** Tells how far the device has taken over its schedules. */
  status?: ReactNode
}

/**
 * The heading is still given the full count: with five schedules it gets 5 above two cards, and
 * "view all" leads to the others.
 */
const shownCount = 2

/** A device's first schedules, on its own screen. */
export function DeviceScheduleSection(props: DeviceScheduleSectionProps) {
  const { target, schedules, canEdit, onOpenSchedule, onViewAll, status } = props
  const t = useTx()
  // For spoken labels and the empty message. The seed that goes to `onOpenSchedule` keeps its name
  // as it came.
  const name = withZoneNames(target.name)
  const controllers = useControllers(({ devices }) => devices)
  // Keeps the order of `schedules`, so the caller's order decides which two get a card.
  const own = filterSchedulesForTarget(schedules, target.ref)

  return (
    <Section
      title={t('schedule.sectionTitle', { count: own.length })}
      action={
        <TextLink
          label={t('common.viewAll')}
          aria-label={t('schedule.viewAllNamed', { name })}
          hasCaret
          onPress={() => onViewAll(target.ref)}
        />
      }
    >
      {status}
      {own.slice(0, shownCount).map((schedule) => {
        // Inside this callback `name` is the schedule's and hides the target's name, which the
        // message and the row further down use again.
        const { id, name, repeatRule, enabled } = schedule
        const state = t(enabled ? 'common.enabled' : 'common.disabled')
        const repeat = formatRepeatRule(repeatRule)
        // Used twice, as lines on the card and as facts in its spoken label, so both say the same.
        const actionTexts = actionLines(schedule, controllers, target.ref)
        return (
          <AutomationCard
            key={id}
            icon={ClockIcon}
            title={name}
            detail={repeat}
            isOn={enabled}
            end={<State isOn={enabled} label={state} />}
            actions={actionTexts}
            aria-label={withFacts(t('schedule.editNamed', { name }), state, repeat, ...actionTexts)}
            onPress={() => onOpenSchedule(id)}
          />
        )
      })}
      {own.length === 0 && (
        <Message
          icon={CalendarBlankIcon}
          title={t('automation.emptySchedule')}
          body={t('schedule.emptyForTarget', { name })}
        />
      )}
      {canEdit && (
        <GlassCard flat>
          <Row
            icon={PlusCircleIcon}
            title={t('schedule.add')}
            subtitle={t('schedule.addHint')}
            aria-label={t('schedule.addNamed', { name })}
            onPress={() => onOpenSchedule(undefined, target)}
          />
        </GlassCard>
      )}
    </Section>
  )
}

const State = ({ isOn, label }: { isOn: boolean; label: string }) => (
  <View style={styles.state}>
    <StatusDot active={isOn} />
    <Text kind="label">{label}</Text>
  </View>
)

const styles = StyleSheet.create({
  state: { flexDirection: 'row', alignItems: 'center', gap: 6 },
})
