/*
 * Shows one schedule as a card and works out whether it can run at present. A press that isn't
 * answered yet comes from the switches store and wins over schedule.enabled. The status from
 * describeSchedule and the last day of a date range decide whether it runs. The card is lit only
 * if it is both switched on and running, while the switch is given the two separately.
 */
import { ClockIcon } from 'phosphor-react-native/src/icons/Clock'
import { SunHorizonIcon } from 'phosphor-react-native/src/icons/SunHorizon'
import { useStore } from 'zustand'
import type { ScheduleDefinition } from '../../../domain'
import { useTx } from '../../../i18n'
import { useControllers } from '../../../state/controllers'
import { useGarden } from '../../../state/garden'
import { todayInTimezone } from '../editor/today'
import { isIrrigationZone } from '../model'
import { actionLines } from '../schedule-card-copy'
import { AutomationScheduleStatus } from '../updates/automation-schedule-updates'
import type { AutomationUpdates } from '../updates/use-automation-schedule-updates'
import { AutomationCard } from './automation-card'
import { NotRunYet } from './automation-notices'
import { AutomationSwitch } from './automation-switch'
import { describeSchedule } from './shown-automations'
import type { AutomationActions } from './use-automation-actions'

type ScheduleCardProps = {
  schedule: ScheduleDefinition
  actions: AutomationActions
  updates: AutomationUpdates
}

export function ScheduleCard({ schedule, actions, updates }: ScheduleCardProps) {
  const { id, name, kind, repeatRule } = schedule
  const t = useTx()
  // Answers the touch at once, and goes back when the schedule could not be switched.
  const isOn = useStore(actions.switches, ({ wanted }) => wanted.get(id)) ?? schedule.enabled
  // The action lines are built with these controllers, so the card follows their store.
  const controllers = useControllers(({ devices }) => devices)
  const { detail, status } = describeSchedule(schedule)
  // A null status means that only the phone keeps the schedule; NotRunYet then takes the place of
  // the status.
  const isOnDevice = status !== null
  const timezone = useGarden(({ activeYard }) => activeYard.timezone)
  // Other kinds of repeat rule have no last day here, so they never count as passed.
  const lastDay = repeatRule.kind === 'date-range' ? repeatRule.endDate : undefined
  // The last day itself still counts: an end date equal to today is not smaller than it. Today is
  // taken in the garden's timezone, which may differ from the phone's.
  const hasPassed = lastDay !== undefined && lastDay < todayInTimezone(timezone)
  // Leaves isOn out, so that a schedule can be switched on and still be shown as not running.
  const runs = isOnDevice && !hasPassed
  // Can be missing; then no unconfirmed device is named, and a press on the status opens the
  // updates without a key.
  const device = updates.forSchedule(id)

  return (
    <AutomationCard
      icon={kind === 'solar' ? SunHorizonIcon : ClockIcon}
      title={name}
      detail={detail}
      isOn={isOn && runs}
      actions={actionLines(schedule, controllers)}
      holdsControls
      status={
        isOnDevice ? (
          <AutomationScheduleStatus
            status={hasPassed ? t('schedule.datesPassed') : status}
            // While the device is at it, there is nothing to look after.
            unconfirmedDevice={device && !device.state.pending ? device.name : undefined}
            onPress={() => updates.open(device?.key)}
          />
        ) : (
          <NotRunYet waters={isIrrigationZone(schedule.target)} />
        )
      }
      end={
        <AutomationSwitch
          name={name}
          isOn={isOn}
          runs={runs}
          onChange={(enabled) => void actions.switches.change(schedule, enabled)}
        />
      }
      onPress={() => actions.openSchedule(schedule)}
    />
  )
}
