// What screens ask about one controller: how it's switched, and whether it may be switched now.

import {
  atRest,
  canControlControllerMaster,
  controllerPower,
  type MultiChannelController,
} from '../../cloud-control'
import { can } from '../../device-control'
import type { OpenWishes } from '../../device-hub'
import { controllerOutputIds, type YardRole } from '../../domain'
import { unlessFuture } from '../../platform/clock'
import { keepKnown } from '../../platform/keep-known'
import type { ControllersValues, ControllerViews } from './contract'
import { wishKeysOf, withOpenWishes } from './controller-parts'
import type { ControllerSession } from './controller-session'

/** Sets that hold the same as before are the same, so that nothing is redrawn for them. */
export function controllerValues(
  session: ControllerSession | null,
  openWishes: OpenWishes,
  before?: ControllersValues,
): ControllersValues {
  const timedOutKeys = [...(session?.timedOutKeys ?? [])]
  // A key's prefix says what timed out. 'operation:a1' gives the id 'a1' by cutting the prefix
  // off, while a key that starts with 'membership' gives its second part between colons, the
  // controller's id.
  const operationKeys = timedOutKeys.filter((key) => key.startsWith('operation:'))
  const groupKeys = timedOutKeys.filter((key) => key.startsWith('membership'))
  return {
    devices: keepKnown(
      before?.devices ?? [],
      (session?.devices ?? []).map((controller) => withOpenWishes(controller, openWishes)),
    ),
    loading: session?.isReadingDetails ?? false,
    error: session?.error ?? null,
    timedOutOperationIds: setOf(
      operationKeys.map((key) => key.slice('operation:'.length)),
      before?.timedOutOperationIds,
    ),
    timedOutGroupControllerIds: setOf(
      groupKeys.flatMap((key) => key.split(':')[1] ?? []),
      before?.timedOutGroupControllerIds,
    ),
    pendingGroupMutationIds: setOf(
      session?.pendingGroupChanges.keys() ?? [],
      before?.pendingGroupMutationIds,
    ),
  }
}

/**
 * Both sides are sets, so equal size and every new id among the old ones means equal content,
 * whatever the order: [b, a] after {a, b} gives back the old set itself.
 */
function setOf(ids: Iterable<string>, before: ReadonlySet<string> = new Set()): ReadonlySet<string> {
  const now = new Set(ids)
  return now.size === before.size && [...now].every((id) => before.has(id)) ? before : now
}

/**
 * The list is asked for through a function at each question, while session, wishes and role are
 * those given when the views are made.
 */
export function controllerViews(
  session: ControllerSession | null,
  devices: () => readonly MultiChannelController[],
  openWishes: OpenWishes,
  role: YardRole,
): ControllerViews {
  const find = (controllerId: string) => devices().find(({ id }) => id === controllerId) ?? null
  return {
    find,

    power(controllerId) {
      const controller = find(controllerId)
      return controller ? controllerPower(controller) : 'unknown'
    },

    isUnread: (controllerId, part) => session?.unread.has(controllerId, part) ?? false,

    canSetMaster(controllerId) {
      const controller = find(controllerId)
      return controller !== null && canSetControllerMaster(controller, role)
    },

    // A change of groups counts while its write runs in the session. Any other target counts by
    // its open wishes, and one is enough: with only output 2 of three still waiting, 'master' is
    // mutating too.
    isMutating(controllerId, target = 'master') {
      const controller = find(controllerId)
      if (!session || !controller) return false
      return target === 'groups'
        ? session.isWriting(`${controllerId}:groups`)
        : wishKeysOf(controller, target).some((key) => openWishes[key] !== undefined)
    },
  }
}

/** A controller that only the general device list tells of has no control record to ask yet. */
export function canSetControllerMaster(controller: MultiChannelController, role: YardRole): boolean {
  const { cloud, online, outputs } = controller
  if (cloud) return canControlControllerMaster(atRest(controller), role)
  // Each output id in controllerOutputIds must be there, since a press on the master goes to them
  // together; further outputs don't matter.
  return (
    can(role, 'device.control') &&
    online === 'online' &&
    controllerOutputIds.every((outputId) => outputs.some(({ id }) => id === outputId))
  )
}

/** When the outputs were as they're told, if the controller is out of reach now and they may have changed since. */
export function oldOutputsAt(
  { outputs, online }: Pick<MultiChannelController, 'outputs' | 'online'>,
  isCloudSilent: boolean,
): number | null {
  if (online !== 'offline' && !isCloudSilent) return null
  // An output of unknown power has no time to tell and counts as 0, and so does a date that can't
  // be read: a single NaN would make Math.max give NaN.
  const times = outputs.map(
    ({ on, observedAt }) => (on === null ? 0 : unlessFuture(Date.parse(observedAt ?? ''))) || 0,
  )
  // The newest time counts: 0, 1000 and 3000 give 3000. Without outputs, or with nothing but
  // zeros, it's null.
  return Math.max(0, ...times) || null
}
