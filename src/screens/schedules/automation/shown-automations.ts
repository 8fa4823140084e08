// What the automation tab lists, and whether there is anything to automate.

import type { MultiChannelController } from '../../../cloud-control'
import type { LocalDevice, ScheduleDefinition, ScheduleKind } from '../../../domain'
import { isControllerCloudSchedule } from '../../../state/controller-schedules'
import { isLegacyLocalLightSchedule, type YardWorkspace } from '../../../state/garden'
import { buildScheduleCardCopy, syncText } from '../schedule-card-copy'

export type AutomationKind = ScheduleKind | 'state-change'

/** Those of the controllers stand first, then those that this phone keeps. */
export const allSchedules = (
  ofControllers: readonly ScheduleDefinition[],
  stored: readonly ScheduleDefinition[],
): ScheduleDefinition[] => [
  ...ofControllers,
  ...stored.filter(
    (schedule) =>
      schedule.target.kind !== 'multi-channel-selection' &&
      !isControllerCloudSchedule(schedule) &&
      !isLegacyLocalLightSchedule(schedule),
  ),
]

/** Whoever opens the tab for one device finds what it has, whatever was looked at before. */
export function kindToShow(ofDevice: readonly ScheduleDefinition[], kind: AutomationKind): AutomationKind {
  if (ofDevice.some((schedule) => schedule.kind === kind)) return kind
  return ofDevice[0]?.kind ?? (kind === 'state-change' ? 'fixed-time' : kind)
}

type Garden = {
  controllers: readonly MultiChannelController[]
  devices: readonly LocalDevice[]
  yard: Pick<YardWorkspace, 'lights' | 'lightGroups' | 'channels'>
}

export const hasSomethingToAutomate = ({ controllers, devices, yard }: Garden): boolean =>
  controllers.length > 0 ||
  devices.length > 0 ||
  yard.lights.length > 0 ||
  yard.lightGroups.length > 0 ||
  yard.channels.some(({ configured, automationAllowed }) => configured && automationAllowed)

/** "Daily · Fence strip", and "Cloud schedule · In sync"; null for what only this phone keeps. */
export function describeSchedule(schedule: ScheduleDefinition): { detail: string; status: string | null } {
  const { repeat, target, source } = buildScheduleCardCopy(schedule)
  return {
    detail: [repeat, target].filter(Boolean).join(' · '),
    status: isControllerCloudSchedule(schedule) ? syncText(schedule) : source,
  }
}
