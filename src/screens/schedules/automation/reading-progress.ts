// Nobody is told that there is nothing, or sent to add a device, before that is known.

import type { MultiChannelController } from '../../../cloud-control'
import type { DeviceHub } from '../../../device-hub'
import type { ControllerSchedulesState } from '../../../state/controller-schedules'
import type { YardWorkspace } from '../../../state/garden'
import type { LightScheduleCopies } from '../../../state/schedules'
import { type AutomationKind, hasSomethingToAutomate } from './shown-automations'

/**
 * The progress is worked out from these facts alone, so the same facts give the same answer.
 */
export type ReadingFacts = {
  kind: AutomationKind
  isGardenKnown: boolean
  yard: Pick<YardWorkspace, 'id' | 'lights' | 'lightGroups' | 'channels'>
  hub: Pick<DeviceHub, 'devices' | 'loading' | 'error'>
  controllers: readonly MultiChannelController[]
  controllerSchedules: Pick<ControllerSchedulesState, 'snapshots' | 'unreadIds'>
  strips: Pick<ReturnType<LightScheduleCopies['getState']>, 'tables' | 'readErrors'>
}

/**
 * While anything is still waited for, 'waiting' wins over 'failed'.
 */
export type ReadingProgress = 'waiting' | 'failed' | 'read'

export function readingProgress({ kind, isGardenKnown, yard, hub, controllers, ...read }: ReadingFacts): {
  progress: ReadingProgress
  lacksDevices: boolean
} {
  const { snapshots, unreadIds } = read.controllerSchedules
  const { tables, readErrors } = read.strips
  // Lights, light groups and channels of the yard count too, so this can be true with no device in
  // the hub.
  const hasDevices = hasSomethingToAutomate({ controllers, devices: hub.devices, yard })
  // Controllers are looked up in snapshots and unreadIds instead, by their own ids.
  const stripIds = hub.devices.flatMap(({ id, kind }) => (kind === 'light-strip' ? [id] : []))

  // One known device settles this step: a hub that loads or fails matters only while there is
  // nothing to automate.
  const ofDevices = progressOf({
    isWaiting: !isGardenKnown || (hub.loading && !hasDevices),
    hasFailed: hub.error !== null && !hasDevices,
  })
  // A table or a read error ends the wait for a strip. With a table for one strip and neither for
  // another, this is 'waiting'.
  const ofSchedules = progressOf({
    isWaiting:
      stripIds.some((id) => !(id in tables) && !(id in readErrors)) ||
      controllers.some(({ id }) => !snapshots.has(id) && !unreadIds.has(id)),
    hasFailed: hub.error !== null || unreadIds.size > 0 || stripIds.some((id) => id in readErrors),
  })
  // For 'state-change' the schedules are left out, so an unread strip doesn't hold that list up.
  return {
    progress: ofDevices !== 'read' || kind === 'state-change' ? ofDevices : ofSchedules,
    lacksDevices: ofDevices === 'read' && !hasDevices,
  }
}

const progressOf = ({ isWaiting, hasFailed }: { isWaiting: boolean; hasFailed: boolean }): ReadingProgress =>
  isWaiting ? 'waiting' : hasFailed ? 'failed' : 'read'
