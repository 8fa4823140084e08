// What follows from the draft and the garden as both are now.

import { controllerScheduleHasCapacity, type MultiChannelController } from '../../../cloud-control'
import type { ControllerScheduleSnapshot, ScheduleDefinition } from '../../../domain'
import { findControllerScheduleTarget } from '../../../state/controller-schedules'
import { isLegacyLocalLightSchedule } from '../../../state/garden'
import {
  buildScheduleTargetOptions,
  findZoneClash,
  mergeRouteTargetSeed,
  type ScheduleProblem,
  type ScheduleRules,
  type ScheduleTargetOption,
  scheduleTargetKey,
  validateScheduleDraft,
} from '../model'
import type { EditorValues, EditorWorld } from './contract'
import { isSingleLight } from './fit-actions'
import { todayInTimezone } from './today'

/**
 * Used twice: as the limit in the validation rules for a light, and to tell the screen that no
 * further action fits.
 */
export const maxLightActions = 100

/** Why a strip's calendar doesn't take the schedule. */
export type CalendarObstacle = 'reading' | 'failed' | 'solar-date-range' | 'unavailable'

export type ControllerTarget = {
  id: string
  /** Those that the schedule's target stands for. */
  outputIds: readonly string[]
  /** Null while the controller isn't listed. */
  controller: MultiChannelController | null
  snapshot: ControllerScheduleSnapshot | null
  /** Its outputs have room for the schedule. */
  hasRoom: boolean
  error: string | null
  /** Nobody knows yet whether the last change arrived. */
  isUncertain: boolean
}

/**
 * Derived anew from values and world by `describeEditor`; nothing here is stored, so a change
 * belongs in the draft or the world instead.
 */
export type EditorView = {
  today: string
  options: readonly ScheduleTargetOption[]
  hasControllers: boolean
  /** Of the draft's target; null when it is gone. */
  option: ScheduleTargetOption | null
  isTargetMissing: boolean
  /** What is delivered stays with its device, and guests change nothing. */
  isTargetLocked: boolean
  controller: ControllerTarget | null
  /** Of a light with a calendar in the cloud. */
  lightId: string | null
  calendarKey: string | null
  calendarObstacle: CalendarObstacle | null
  /** Nothing runs it: the phone only keeps it. */
  isOnlyKept: boolean
  problems: readonly ScheduleProblem[]
  /** Of a controller, which then refuses the schedule. */
  zoneClash: ReturnType<typeof findZoneClash>
  hasMostActions: boolean
  mayControl: boolean
  canSave: boolean
}

/**
 * Works in dependent steps: the options give the draft's option, which gives the light or the
 * controller, and these decide the calendar obstacle, the rules for validation and finally whether
 * saving is possible.
 */
export function describeEditor(values: EditorValues, world: EditorWorld): EditorView {
  const { draft, base, isBusy } = values
  const today = todayInTimezone(world.yard.timezone)
  const options = targetOptions(values, world)
  // Null without a draft. No option has that key, so `option` ends up null as well, but
  // `isTargetMissing` stays false because there is no target to miss.
  const targetKey = draft && scheduleTargetKey(draft.target)
  const option = options.find(({ key }) => key === targetKey) ?? null
  const lightId = lightIdOf(values, option)
  const controller = controllerTarget(values, world, option)
  // Account, yard and light together, so that a calendar read for the same light under another
  // account or yard doesn't count as this one's.
  const calendarKey = lightId && [world.accountId, world.yard.id, lightId].join(':')
  const calendarObstacle = calendarKey ? obstacleOf(values, calendarKey) : null
  // Without a draft there is one fixed problem, which keeps `canSave` false.
  const problems = draft
    ? validateScheduleDraft(draft, rulesFor(option, { today, lightId, isController: controller !== null }))
    : (['action-required'] as const)

  const zoneClash = draft && controller && findZoneClash(draft, controller.outputIds)
  // Targets without a controller pass at once. A controller needs free room, no clash between
  // zones, clock times and a daily or weekly rule; a date range, for example, blocks saving even
  // if validation finds no problem.
  const isFitForController =
    !controller ||
    (controller.hasRoom &&
      !zoneClash &&
      draft?.kind === 'fixed-time' &&
      (draft.repeatRule.kind === 'daily' || draft.repeatRule.kind === 'weekly'))
  // `isOnlyKept` and `canSave` don't exclude each other: a target with neither light nor
  // controller has no calendar obstacle and passes the controller test, so its schedule can still
  // be saved.
  return {
    today,
    options,
    hasControllers: world.controllers.length > 0,
    option,
    isTargetMissing: draft !== null && option === null,
    isTargetLocked: !world.canControl || Boolean(base?.deliveryBinding || base?.deviceScheduleBinding),
    controller,
    lightId,
    calendarKey,
    calendarObstacle,
    isOnlyKept: option !== null && controller === null && lightId === null,
    problems,
    zoneClash,
    hasMostActions: lightId !== null && (draft?.actions.length ?? 0) >= maxLightActions,
    mayControl: world.canControl,
    canSave:
      !isBusy &&
      option !== null &&
      world.canControl &&
      isFitForController &&
      calendarObstacle === null &&
      problems.length === 0,
  }
}

/** The schedule that the screen was opened for, once it is known. */
export function findOpenedSchedule(
  { scheduleId }: EditorValues['request'],
  { controllerSchedules, yard }: Pick<EditorWorld, 'controllerSchedules' | 'yard'>,
): ScheduleDefinition | null {
  // Legacy local light schedules can't be opened here. The controllers' schedules are searched
  // first, so they win if an id occurs in both lists.
  const stored = yard.schedules.filter((schedule) => !isLegacyLocalLightSchedule(schedule))
  return [...controllerSchedules, ...stored].find(({ id }) => id === scheduleId) ?? null
}

export function targetOptions(
  { request, kind }: Pick<EditorValues, 'request' | 'kind'>,
  { yard, devices, lightGroups, controllers }: EditorWorld,
): ScheduleTargetOption[] {
  const options = buildScheduleTargetOptions({
    yard,
    localDevices: devices,
    localGroups: lightGroups,
    localScenes: [],
    // Controllers know clock times only.
    controllers: kind === 'fixed-time' ? controllers : [],
  })
  // The target from the route is merged in before filtering, so a light group is dropped even when
  // the screen was opened for it.
  return mergeRouteTargetSeed(options, request.target).filter(
    ({ seed, category }) => seed.template !== 'light' || category !== 'light-group',
  )
}

/** A single light. */
function lightIdOf({ draft }: EditorValues, option: ScheduleTargetOption | null): string | null {
  // Both the option and the draft's own reference have to say it is one device; the id is taken
  // from the draft.
  return option && isSingleLight(option) && draft?.target.kind === 'device' ? draft.target.id : null
}

function controllerTarget(
  { draft, base, isBusy }: EditorValues,
  { controllers, snapshots, errors, uncertainIds }: EditorWorld,
  option: ScheduleTargetOption | null,
): ControllerTarget | null {
  const target =
    draft && option?.seed.template === 'controller-power' ? findControllerScheduleTarget(draft.target) : null
  // Null makes the caller treat the target as one without a controller, with none of the
  // controller's restrictions.
  if (!draft || !target) return null

  const { controllerId: id, outputIds } = target
  // Until the schedules of this controller have been read, `hasRoom` is false and saving is held
  // back.
  const snapshot = snapshots.get(id) ?? null
  // An action that names no outputs counts for all of the target's. With outputs 1 and 2, an
  // action for 1 followed by one without a list gives 1, 1, 2; duplicates are left in.
  const usedOutputs = draft.actions.flatMap((action) => action.outputIds ?? outputIds)
  return {
    id,
    outputIds,
    controller: controllers.find((controller) => controller.id === id) ?? null,
    snapshot,
    hasRoom: snapshot !== null && controllerScheduleHasCapacity(snapshot, base?.id ?? null, usedOutputs),
    error: errors.get(id) ?? null,
    // While it is on its way there is nothing to wonder about.
    isUncertain: uncertainIds.has(id) && !isBusy,
  }
}

/**
 * Null means that the calendar takes the schedule; everything else stops saving. The order of the
 * tests matters, as the first match is what the user gets to read.
 */
function obstacleOf({ calendar, draft }: EditorValues, key: string): CalendarObstacle | null {
  // Covers both no calendar yet and one still held for the previous light, whose capabilities must
  // not be applied to this one.
  if (calendar?.key !== key) return 'reading'
  const { capabilities, hasFailed } = calendar
  // Has to come before the test for missing capabilities, or a failed read would look like one
  // that is still going on and offer no retry.
  if (hasFailed) return 'failed'
  if (!capabilities) return 'reading'
  if (!capabilities.canEdit) return 'unavailable'
  // Clock times need nothing beyond the right to edit. For solar times the date range is reported
  // first, since that is something the user can change.
  if (draft?.kind !== 'solar') return null
  if (draft.repeatRule.kind === 'date-range') return 'solar-date-range'
  return capabilities.canUseSolar ? null : 'unavailable'
}

function rulesFor(
  option: ScheduleTargetOption | null,
  { today, lightId, isController }: { today: string; lightId: string | null; isController: boolean },
): ScheduleRules {
  // Actions without a duration add nothing to the list. The range spans all others: 30 to 300 and
  // 60 to 600 seconds give 30 to 600. With an empty list the range is left out, because the
  // minimum of nothing would be Infinity.
  const durations = option?.actions.flatMap(({ duration }) => duration ?? []) ?? []
  return {
    // Nobody provides one yet.
    holidayCalendarAvailable: false,
    today,
    allowDuplicateActionTimes: isController,
    ...(durations.length > 0 && {
      durationRangeSeconds: {
        min: Math.min(...durations.map(({ minSeconds }) => minSeconds)),
        max: Math.max(...durations.map(({ maxSeconds }) => maxSeconds)),
      },
    }),
    ...(lightId !== null && { maxActions: maxLightActions, requireExplicitLightState: true }),
  }
}
