// Where a schedule goes when it is saved: to its controller, to its strip's calendar in the cloud, or only into this
// phone. What was sent and never answered, or saved in the cloud but not on the phone, is remembered, so that the next
// press goes on from there and nothing is there twice.

import { CorvaneError, isDeterministicFailure } from '../../../cloud'
import { CloudScheduleDeliveryError } from '../../../cloud-control'
import type { DeviceHub } from '../../../device-hub'
import type { ScheduleDefinition } from '../../../domain'
import {
  type ControllerSchedulesState,
  isControllerCloudSchedule,
  toMobileControllerSchedule,
} from '../../../state/controller-schedules'
import type { GardenState } from '../../../state/garden'
import { isSame } from '../../merge-edits'
import { type ScheduleDraft, scheduleDefinitionFromDraft, scheduleTargetKey } from '../model'

export type DeliveryPlace = {
  hub: Pick<DeviceHub, 'saveLightSchedule' | 'removeLightSchedule' | 'listCloudLightSchedules'>
  controllers: Pick<
    ControllerSchedulesState,
    'save' | 'remove' | 'refresh' | 'retry' | 'schedules' | 'uncertainIds'
  >
  phone: Pick<GardenState, 'saveSchedule' | 'removeSchedule'>
}

export function createScheduleDelivery(place: () => DeliveryPlace) {
  /** Sent to a strip's calendar; whether it arrived is unknown. */
  let unsettled: ScheduleDefinition | null = null
  /** In the cloud, but not yet on the phone: the definition that the draft became. */
  let uncopied: { definition: ScheduleDefinition; draft: ScheduleDraft } | null = null
  /** Sent to a controller; whether it arrived is unknown. */
  let submitted: Submission | null = null
  let goneFromCloudId: string | null = null

  /** Sends the unanswered one again, which tells what became of it. Null when it was turned down. */
  async function settle(): Promise<ScheduleDefinition | null> {
    if (!unsettled) return null
    try {
      return await sendToCalendar(unsettled)
    } catch (failure) {
      if (unsettled) throw failure
      return null
    }
  }

  async function sendToCalendar(definition: ScheduleDefinition) {
    try {
      const saved = await place().hub.saveLightSchedule(definition)
      unsettled = null
      return saved
    } catch (failure) {
      const mayHaveArrived =
        failure instanceof CloudScheduleDeliveryError && !isDeterministicFailure(failure.cause)
      // Out of reach before anything was sent: nobody knows more of an earlier one than before.
      const isNothingNew = failure instanceof CorvaneError && !isDeterministicFailure(failure)
      if (!isNothingNew) unsettled = mayHaveArrived ? definition : null
      throw failure
    }
  }

  async function saveLight(
    draft: ScheduleDraft,
    base: ScheduleDefinition | null,
    { isSameGarden, onUncopied }: LightDelivery,
  ): Promise<ScheduleDefinition> {
    const isInCloud = uncopied?.draft === draft
    const definition = isInCloud && uncopied ? uncopied.definition : await deliver(draft, base)
    if (isSameGarden()) {
      try {
        await place().phone.saveSchedule(definition)
      } catch (failure) {
        uncopied = { definition, draft: onUncopied(definition) }
        throw failure
      }
    }
    return definition
  }

  async function deliver(draft: ScheduleDraft, base: ScheduleDefinition | null): Promise<ScheduleDefinition> {
    const definition = scheduleDefinitionFromDraft(draft, base)
    if (!unsettled || isSameContent(unsettled, definition)) return sendToCalendar(definition)

    const arrived = await settle()
    return sendToCalendar(arrived ? scheduleDefinitionFromDraft(draft, arrived) : definition)
  }

  function findStored({ definition, knownIds }: Submission): ScheduleDefinition | null {
    const { schedules } = place().controllers
    if (definition.deliveryBinding) return schedules.find(({ id }) => id === definition.id) ?? null
    // Others add schedules too, and whoever doesn't choose a name has the same one as they.
    const controllerId = controllerIdOf(definition)
    const isIt = (schedule: ScheduleDefinition) =>
      !knownIds.includes(schedule.id) &&
      schedule.deliveryBinding?.controllerId === controllerId &&
      isSame(contentOf(schedule), contentOf(definition))
    return schedules.find(isIt) ?? null
  }

  return {
    /** What may have reached another device is taken back from there: the user has chosen this one since. */
    async withdrawFromOthers({ target }: ScheduleDraft) {
      const isElsewhere = (sent: ScheduleDefinition) =>
        scheduleTargetKey(sent.target) !== scheduleTargetKey(target)
      if (unsettled && isElsewhere(unsettled)) {
        const arrived = await settle()
        // Until it's gone from there, the next press has to come back to it.
        unsettled = arrived
        if (arrived) await place().hub.removeLightSchedule(arrived)
        unsettled = null
      }
      if (submitted && isElsewhere(submitted.definition)) {
        const { retry, remove } = place().controllers
        const controllerId = controllerIdOf(submitted.definition) ?? ''
        await retry(controllerId).catch((failure) => {
          // Turned down, it isn't there.
          if (place().controllers.uncertainIds.has(controllerId)) throw failure
        })
        const stored = findStored(submitted)
        if (stored) await remove(stored)
        submitted = null
      }
    },

    saveLight,

    async saveToController(draft: ScheduleDraft, base: ScheduleDefinition | null) {
      const { schedules, save } = place().controllers
      const definition = scheduleDefinitionFromDraft(draft, base)
      const submission = { definition, draft, knownIds: schedules.map(({ id }) => id) }
      try {
        await save(definition)
      } catch (failure) {
        const isUncertain = place().controllers.uncertainIds.has(controllerIdOf(definition) ?? '')
        submitted = isUncertain ? submission : null
        throw failure
      }
      return findStored(submission) ?? definition
    },

    isUnanswered: () => submitted !== null,

    readNewest: (schedule: ScheduleDefinition) => readNewestSchedule(place, schedule),

    /** What the controller made of the unanswered submission. The draft may have changed since it was sent. */
    takeSubmitted(draft: ScheduleDraft | null) {
      const stored = submitted && findStored(submitted)
      if (!submitted || !stored) return null
      const isUpToDate = submitted.draft === draft
      submitted = null
      return { stored, isUpToDate }
    },

    async saveToPhone(draft: ScheduleDraft, base: ScheduleDefinition | null) {
      const definition = scheduleDefinitionFromDraft(draft, base)
      await place().phone.saveSchedule(definition)
      return definition
    },

    /** Where somebody else has changed the schedule, it stays, and is given as it is now. */
    async remove(
      schedule: ScheduleDefinition,
      isSameGarden: () => boolean,
    ): Promise<ScheduleDefinition | null> {
      const isOfController = isControllerCloudSchedule(schedule)
      const isInCalendar = schedule.target.kind === 'device' && schedule.deliveryBinding?.route === 'cloud'
      if ((isOfController || isInCalendar) && goneFromCloudId !== schedule.id) {
        const { hub, controllers } = place()
        try {
          await (isOfController ? controllers.remove(schedule) : hub.removeLightSchedule(schedule))
        } catch (failure) {
          const newest = await readNewestSchedule(place, schedule).catch(() => Promise.reject(failure))
          const hasChanged = newest?.deliveryBinding?.revision !== schedule.deliveryBinding?.revision
          if (newest && !hasChanged) throw failure
          if (newest) return newest
        }
        goneFromCloudId = schedule.id
      }
      if (!isOfController && isSameGarden()) await place().phone.removeSchedule(schedule.id)
      return null
    },
  }
}

type ReadingPlace = {
  hub: Pick<DeviceHub, 'listCloudLightSchedules'>
  controllers: Pick<ControllerSchedulesState, 'refresh' | 'schedules'>
  phone: Pick<GardenState, 'saveSchedule' | 'removeSchedule'>
}

/** Somebody else has changed the schedule, or deleted it, which gives null. The phone's copy follows. */
export async function readNewestSchedule(
  place: () => ReadingPlace,
  schedule: ScheduleDefinition,
): Promise<ScheduleDefinition | null> {
  const { hub, controllers, phone } = place()
  const isIt = ({ id }: ScheduleDefinition) => id === schedule.id
  if (isControllerCloudSchedule(schedule)) {
    await controllers.refresh(schedule.deliveryBinding?.controllerId)
    return place().controllers.schedules.find(isIt) ?? null
  }
  if (schedule.target.kind !== 'device' || !schedule.deliveryBinding) return schedule
  const newest = (await hub.listCloudLightSchedules(schedule.target.id)).find(isIt) ?? null
  await (newest ? phone.saveSchedule(newest) : phone.removeSchedule(schedule.id)).catch(() => {})
  return newest
}

/** With the schedules that the controller had before. */
type Submission = { definition: ScheduleDefinition; draft: ScheduleDraft; knownIds: string[] }

type LightDelivery = {
  isSameGarden: () => boolean
  /** The cloud has it, the phone doesn't. Gives the draft that says the same. */
  onUncopied: (definition: ScheduleDefinition) => ScheduleDraft
}

/** As the controller keeps it. */
function contentOf(schedule: ScheduleDefinition) {
  const { id, revision, ...content } = toMobileControllerSchedule(schedule)
  return content
}

/** New schedules get another id with every try. */
const isSameContent = (one: ScheduleDefinition, other: ScheduleDefinition) =>
  JSON.stringify({ ...one, id: '' }) === JSON.stringify({ ...other, id: '' })

const controllerIdOf = ({ target }: ScheduleDefinition) =>
  target.kind === 'endpoint' ? target.parentDeviceId : target.kind === 'device' ? target.id : undefined
