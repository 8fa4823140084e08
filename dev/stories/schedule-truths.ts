// What must be so about schedules, whatever has happened. Each rule gives what isn't, in words.

import { seeded } from '../cloud/seed'
import type { Garden } from './garden'
import type { Phone } from './phone'
import { deviceIds, type Gardener, kinds, type Told } from './schedule-work'

/**
 * Falls back to the cloud's id where the hub lists no device with it.
 */
const localIdOf = ({ app }: Phone, deviceId: string) =>
  app.hub.getState().devices.find(({ cloudDeviceId }) => cloudDeviceId === deviceId)?.id ?? deviceId

/**
 * The part that schedules of strips and of the controller have in common. A time is a bare object
 * here because it may come without an hour.
 */
type KeptSchedule = {
  id: string
  name: string
  enabled: boolean
  transitions: readonly { time: object }[]
}

/**
 * The controller and the strips are kept in separate places. A device without an entry counts as
 * having no schedules.
 */
function keptBy({ cloud: { world } }: Garden, deviceId: string): readonly KeptSchedule[] {
  const place = deviceId === seeded.controllerId ? world.controllers : world.stripSchedules
  return place[deviceId]?.schedules ?? []
}

/**
 * Minutes are left out, and whatever has no hour, null included, becomes 'sunset'. So two
 * different times without an hour count as equal.
 */
const hourOf = (time: object | null) => (time && 'hour' in time ? time.hour : 'sunset')

/** What schedules do, in few words, by the cloud's ids. */
const shownBy = ({ tab }: Gardener) =>
  new Map(
    tab.schedules().map(({ id, name, enabled, actions, deliveryBinding }) => {
      const hours = actions.map(({ time }) => hourOf(time))
      // The cloud's id comes first, since kept() goes by it too. A schedule without a binding
      // stays under its local id and so finds no partner there.
      return [deliveryBinding?.scheduleId ?? id, JSON.stringify([name, enabled, hours])]
    }),
  )
/**
 * Must put its words exactly as shownBy does, since the two are compared as strings, such as
 * ["Evening",true,[18,23]].
 */
const kept = (garden: Garden) =>
  new Map(
    deviceIds
      .flatMap((deviceId) => keptBy(garden, deviceId))
      .map(({ id, name, enabled, transitions }) => {
        const hours = transitions.map(({ time }) => hourOf(time))
        return [id, JSON.stringify([name, enabled, hours])]
      }),
  )

export function findWrongList(gardener: Gardener, garden: Garden): string | null {
  const [shown, real] = [shownBy(gardener), kept(garden)]
  // Goes through the ids of both sides, so that a schedule missing on either one is found: its
  // words are then undefined there.
  const wrong = [...shown.keys(), ...real.keys()].find((id) => shown.get(id) !== real.get(id))
  return wrong ? `${gardener.name} sees ${shown.get(wrong)}, there is ${real.get(wrong)}` : null
}

/** Others' changes are seen with the next look, one's own at once. */
export function findUnseenChange(gardener: Gardener, garden: Garden): string | null {
  const { accountId } = gardener.phone.app.account.getState()
  // Later answers overwrite earlier ones, which leaves the last writer of a schedule. The account
  // is what stands before the first space of the key.
  const lastWriters = new Map<string, string>()
  for (const [key, { request }] of Object.entries(garden.cloud.world.answers)) {
    const { scheduleId, schedule } = JSON.parse(request)
    // A request names its schedule either directly or within the schedule it sends; one that does
    // neither is passed over.
    const id = scheduleId ?? schedule?.id
    if (id) lastWriters.set(id, key.split(' ')[0] ?? '')
  }
  const [shown, real] = [shownBy(gardener), kept(garden)]
  // After a deletion both sides give undefined, which counts as equal.
  const wrong = [...lastWriters].find(
    ([id, writer]) => writer === accountId && shown.get(id) !== real.get(id),
  )
  if (!wrong) return null
  const [id] = wrong
  return `Until they look again, ${gardener.name} sees ${shown.get(id)}, there is ${real.get(id)}`
}

/** What somebody sees who looks up at any moment. */
export function findFirstImpression(gardener: Gardener, garden: Garden, isCalm: boolean): string | null {
  const { name, tab, phone, isBusy } = gardener
  if (phone.isAsleep || isBusy) return null
  // An empty list is a false statement only once reading has ended; before that, nothing has been
  // claimed.
  const isEmpty = tab.progress('fixed-time') === 'read' && tab.schedules().length === 0
  const oldest = [...kept(garden).values()].find((words) => words.includes('Evening'))
  if (isEmpty && oldest) return `${name} is told that there is nothing, but there is ${oldest}`
  const alarm = isCalm && tab.updates('fixed-time').find(({ state }) => !state.pending)
  return alarm ? `${name} is alarmed without a reason: ${alarm.name}, ${alarm.state.messageKey}` : null
}

/** Whoever was told nothing since takes it for done. Of several people at once, anybody may be last. */
export function findLostPress({ touches }: Told, garden: Garden): string | null {
  const schedules = deviceIds.flatMap((deviceId) => keptBy(garden, deviceId))
  for (const { id, name, enabled } of schedules) {
    // Touches are in the order of beginning, so the last one here is the latest wish for this
    // schedule.
    const ofSchedule = touches.filter((touch) => touch.scheduleId === id)
    const last = ofSchedule.at(-1)
    // Work in the editor has null for isOn and says nothing about on or off, so it ends the
    // judgement for this schedule.
    if (!last || last.isOn === null || last.isOn === enabled) continue
    const others = ofSchedule.filter(({ tab }) => tab !== last.tab)
    // If somebody's work in another tab overlapped with the last press, either may have won, and
    // the result proves nothing.
    const wasAlone = others.every(({ endedAt }) => endedAt < last.startedAt)
    // What the end of the app cut short is told to nobody.
    const hasEnded = ofSchedule.every(({ endedAt }) => endedAt < Number.POSITIVE_INFINITY)
    // With two messages before the press and still two now, nobody was told; a third would have
    // excused the failure.
    if (wasAlone && hasEnded && last.tab.told.length === last.toldBefore) {
      return `${name} was switched ${last.isOn ? 'on' : 'off'} in vain, without a word`
    }
  }
  return null
}

export function findWrongStatus(
  { name, tab, phone }: Gardener,
  { cloud: { world, switches } }: Garden,
): string | null {
  // What follows compares messages with the truth, which means something only after both kinds
  // have been read and no switch is under way.
  for (const kind of kinds) if (tab.progress(kind) !== 'read') return `${name} hasn't read all (${kind})`
  if (tab.switches.getState().wanted.size > 0) return `${name} has a switch that is still busy`

  const updating = kinds.flatMap((kind) => tab.updates(kind))
  for (const deviceId of deviceIds) {
    const delivery =
      deviceId === seeded.controllerId
        ? world.controllers[deviceId]?.schedulesDelivery
        : world.stripSchedules[deviceId]?.delivery
    const isInSync = delivery?.outcome === 'succeeded'
    // An entry may carry the app's id or the cloud's, so both are tried.
    const isTold = updating.some((entry) => [localIdOf(phone, deviceId), deviceId].includes(entry.deviceId))
    // One's own change may be missing where everything else is in sync.
    const isMissing = phone.app.controllerSchedules.getState().undoneIds.has(deviceId)
    // Being in sync and being told otherwise must be opposites, so equal values are the error:
    // true and true is a needless message, false and false a missing one. A device without a
    // delivery counts as not in sync.
    if (isInSync === isTold && !isMissing) {
      const reach = switches.offlineDeviceIds.has(deviceId) ? 'offline' : 'online'
      return `${name} is told that ${deviceId} (${reach}) is ${isTold ? 'not in sync, but it is' : 'in sync, but it isn’t'}`
    }
  }
  return null
}

export function findBrokenWord({ savedAt, deletedAt, deletedIds }: Told, garden: Garden): string | null {
  const schedules = deviceIds.flatMap((deviceId) => keptBy(garden, deviceId))
  // An edit may add an hour to the name, so "Plan 7, 19" still counts as "Plan 7". The schedules
  // from the beginning have other names and drop out.
  const plans = schedules.map(({ name }) => name.split(',')[0]).filter((name) => name?.startsWith('Plan'))
  const twice = plans.find((name, place) => plans.indexOf(name) !== place)
  if (twice) return `There is ${twice} twice`
  // A deletion excuses the absence unless it ended before the saving press. Without one, 0 stands
  // for its end; while one is still going on, it is infinity, which excuses too.
  const missing = [...savedAt].find(
    ([name, pressedAt]) => !plans.includes(name) && (deletedAt.get(name) ?? 0) < pressedAt,
  )
  if (missing) return `${missing[0]} was submitted, and isn't there`
  const revived = schedules.find(({ id }) => deletedIds.has(id))
  return revived ? `${revived.name} was deleted, and is still there` : null
}
