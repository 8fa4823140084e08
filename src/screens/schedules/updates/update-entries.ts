// The devices that haven't confirmed all their schedules, as the automation tab tells of them.

import type { ControllerConnection, MultiChannelController } from '../../../cloud-control'
import type { DeviceHub } from '../../../device-hub'
import type { LocalDevice, ScheduleDefinition, ScheduleTargetRef } from '../../../domain'
import {
  type ControllerSchedulesState,
  findControllerScheduleTarget,
  isControllerCloudSchedule,
} from '../../../state/controller-schedules'
import { isCopyOf, type StripTable } from '../../../state/schedules'
import type { AutomationKind } from '../automation/shown-automations'
import { type ControllerScheduleUpdateView, controllerScheduleUpdateState } from '../model'

export type ScheduleUpdateEntry = {
  /**
   * The device's id with its kind in front, as in 'controller:pool', so that a strip and a
   * controller with equal ids don't share busy, focused or expanded state.
   */
  key: string
  deviceId: string
  kind: 'controller' | 'light'
  name: string
  online: ControllerConnection
  /**
   * For a strip these are its copies of every kind, not just of the kind being shown. Can be
   * empty: a device may lag behind with schedules that are no longer listed.
   */
  schedules: ScheduleDefinition[]
  state: ControllerScheduleUpdateView
  /** Why its schedules couldn't be read, where that is known. */
  readError?: string
  /**
   * For a controller this also covers loading that was started elsewhere.
   */
  busy: boolean
  /** Whether it is among those that are retried all at once. */
  batchRetryable: boolean
}

export type UpdateFacts = {
  kind: AutomationKind
  /** Only what belongs to it is told. */
  target?: ScheduleTargetRef
  /**
   * Decides together with the status which action a state offers; in the tests a guest gets
   * 'refresh' instead of 'sync'.
   */
  canEdit: boolean
  observationExpired: boolean
  schedules: readonly ScheduleDefinition[]
  /** Of entries with an action under way. */
  busyKeys: ReadonlySet<string>
  controllers: readonly MultiChannelController[]
  /**
   * Narrowed to the five collections that are read, so facts can be built without a whole store.
   */
  controllerSchedules: Pick<
    ControllerSchedulesState,
    'snapshots' | 'unreadIds' | 'loadingIds' | 'uncertainIds' | 'undoneIds'
  >
  devices: readonly LocalDevice[]
  cloudPresence: DeviceHub['cloudPresence']
  lightTables: Readonly<Record<string, StripTable>>
  lightReadErrors: Readonly<Record<string, string>>
}

/** Those that need the user stand first. */
export function scheduleUpdateEntries(facts: UpdateFacts): ScheduleUpdateEntry[] {
  // Controllers are told of under 'fixed-time' alone, strips under the solar kind too, and for
  // 'state-change' the list is empty.
  const entries = [
    ...(facts.kind === 'fixed-time' ? controllerEntries(facts) : []),
    ...(facts.kind === 'state-change' ? [] : lightEntries(facts)),
  ]
  // Filtering twice keeps the order within both halves: controllers before strips, each as their
  // list has them.
  return [...entries.filter(({ state }) => !state.pending), ...entries.filter(({ state }) => state.pending)]
}

function controllerEntries(facts: UpdateFacts): ScheduleUpdateEntry[] {
  const { target, controllers, schedules, busyKeys, canEdit, observationExpired } = facts
  const { snapshots, unreadIds, loadingIds, uncertainIds, undoneIds } = facts.controllerSchedules
  // Stays undefined for a target that belongs to no controller. Below, no id equals it, so a
  // strip's page lists no controllers; without any target all of them pass.
  const wantedId = target && findControllerScheduleTarget(target)?.controllerId

  return controllers
    .filter(({ id }) => !target || id === wantedId)
    .flatMap(({ id, name, online }) => {
      const key = `controller:${id}`
      const sync = snapshots.get(id)?.sync
      // loadingIds comes from the controllers' own state, busyKeys from the runs started here;
      // either is enough to hold back a second action.
      const busy = loadingIds.has(id) || busyKeys.has(key)
      // A single failed field is passed on separately, since the overall status may not show it.
      // Without a snapshot the status is undefined and hasSnapshot says why.
      const state = controllerScheduleUpdateState({
        status: sync?.status,
        fieldsFailed: Object.values(sync?.fields ?? {}).includes('failed'),
        hasSnapshot: sync !== undefined,
        readError: unreadIds.has(id),
        uncertain: uncertainIds.has(id),
        undone: undoneIds.has(id),
        offline: online === 'offline',
        canEdit,
        busy,
        observationExpired,
        showLoading: false,
      })
      // These are for naming and linking. Whether the controller has an entry depends on its
      // snapshot, so one with no listed schedule can still appear.
      const own = schedules.filter(
        (schedule) =>
          isControllerCloudSchedule(schedule) &&
          findControllerScheduleTarget(schedule.target)?.controllerId === id,
      )
      return entry({ key, deviceId: id, kind: 'controller', name, online, schedules: own, busy }, state)
    })
}

function lightEntries(facts: UpdateFacts): ScheduleUpdateEntry[] {
  const { kind, target, devices, schedules, busyKeys, cloudPresence, lightTables, lightReadErrors } = facts
  // An endpoint isn't a device target, so on an output's page no strip passes.
  const isWanted = (id: string) => !target || (target.kind === 'device' && target.id === id)

  return devices
    .filter((device) => device.kind === 'light-strip' && isWanted(device.id))
    .flatMap(({ id, displayName: name }) => {
      const own = schedules.filter((schedule) => isCopyOf(schedule, id))
      const readError = lightReadErrors[id]
      const table = lightTables[id]
      // A strip that isn't in sync may still run schedules deleted here, which its table remembers
      // by kind. With no table this is undefined and counts as no.
      const mayRunDeleted = table?.syncStatus !== 'in_sync' && table?.kinds.some((former) => former === kind)
      const isConcerned = own.some((schedule) => schedule.kind === kind) || mayRunDeleted
      // A read error is reason enough for an entry, even if no schedule of this kind is known.
      if (readError === undefined && !isConcerned) return []

      const key = `light:${id}`
      // Unknown presence isn't treated as offline, so the single action stays on offer, but it
      // keeps the strip out of the batch, which asks for 'online'.
      const online = cloudPresence[id] ?? 'unknown'
      const busy = busyKeys.has(key)
      // Copies come before the table. Example: a strip with no copies and a table that is
      // 'blocked' gives 'failed', and so offers a sync for what was deleted. With neither copies
      // nor table, as after a failed read, the status is 'unknown'.
      const state = controllerScheduleUpdateState({
        status: own.length > 0 || !table ? commonSyncStatus(own) : controllerStatus[table.syncStatus],
        hasSnapshot: own.length > 0 || table !== undefined,
        readError: readError !== undefined,
        uncertain: false,
        undone: false,
        offline: online === 'offline',
        canEdit: facts.canEdit,
        busy,
        observationExpired: facts.observationExpired,
        showLoading: false,
      })
      return entry({ key, deviceId: id, kind: 'light', name, online, schedules: own, readError, busy }, state)
    })
}

/** A controller's words for how far a strip is. */
const controllerStatus = { pending: 'pending', in_sync: 'in_sync', blocked: 'failed' } as const

/**
 * The worst status wins: pending with in_sync gives 'pending', and one blocked gives 'failed'. A
 * copy without a status next to one in sync gives 'unknown'. The length is checked because every()
 * is true for an empty list.
 */
function commonSyncStatus(schedules: readonly ScheduleDefinition[]) {
  const statuses = schedules.map(({ deliveryBinding }) => deliveryBinding?.syncStatus)
  if (statuses.includes('blocked')) return 'failed'
  if (statuses.includes('pending')) return 'pending'
  return statuses.length > 0 && statuses.every((status) => status === 'in_sync') ? 'in_sync' : 'unknown'
}

/**
 * Gives a list of one or none, for flatMap: a null state means there is nothing to tell, and the
 * device drops out. Batch retry takes devices known to be online, not busy, and whose action is
 * 'sync'.
 */
const entry = (
  facts: Omit<ScheduleUpdateEntry, 'state' | 'batchRetryable'>,
  state: ControllerScheduleUpdateView | null,
): ScheduleUpdateEntry[] =>
  state
    ? [
        {
          ...facts,
          state,
          batchRetryable: state.action === 'sync' && facts.online === 'online' && !facts.busy,
        },
      ]
    : []
