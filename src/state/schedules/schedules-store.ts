// The schedules of the garden, each where it's kept: by its light controller, in its strip's calendar in the cloud, or only
// on this phone. Of those in a calendar the phone has copies, which follow every change.

import {
  findControllerScheduleTarget,
  isControllerCloudSchedule,
  lightScheduleAsKept,
} from '../../cloud-control'
import type { DeviceHub, ScheduleAttempt } from '../../device-hub'
import type { ScheduleDefinition } from '../../domain'
import { gardenKey, type Readable, type WorkspaceAccount, watchGarden } from '../active-workspace'
import type { ControllerSchedulesState } from '../controller-schedules'
import { controllerScheduleAsKept } from '../controller-schedules/schedule-mapping'
import type { GardenState } from '../garden'
import { createLightScheduleCopies, type LightScheduleCopies } from './light-schedule-copies'

type Places = {
  account: Readable<WorkspaceAccount>
  garden: Readable<Pick<GardenState, 'activeYard' | 'changeSchedules' | 'saveSchedule' | 'removeSchedule'>>
  hub: Readable<
    Pick<
      DeviceHub,
      | 'devices'
      | 'readLightCalendar'
      | 'saveLightSchedule'
      | 'setLightScheduleEnabled'
      | 'removeLightSchedule'
    >
  >
  controllerSchedules: Readable<
    Pick<ControllerSchedulesState, 'schedules' | 'snapshots' | 'refresh' | 'save' | 'setEnabled' | 'remove'>
  >
}

export type SchedulesStore = LightScheduleCopies & {
  /** Follows the garden. Gives the function that ends it. */
  start(): () => void
  /** Gives the schedule as it's stored; `keep` then puts it on the phone. */
  save(schedule: ScheduleDefinition, attempt: ScheduleAttempt): Promise<ScheduleDefinition>
  keep(stored: ScheduleDefinition): Promise<void>
  /** As it would be read again from where it's kept: only so can two people's changes be compared. */
  asKept(schedule: ScheduleDefinition): ScheduleDefinition
  setEnabled(schedule: ScheduleDefinition, enabled: boolean): Promise<ScheduleDefinition>
  /** Where somebody else has changed the schedule, it stays, and is given as it is now. */
  remove(schedule: ScheduleDefinition): Promise<ScheduleDefinition | null>
  /** Null when somebody has deleted it. */
  readNewest(schedule: ScheduleDefinition): Promise<ScheduleDefinition | null>
}

export function createSchedulesStore(places: Places): SchedulesStore {
  const { account } = places
  const copies = createLightScheduleCopies(places)
  const phone = () => places.garden.getState()
  const strips = () => places.hub.getState()
  const controllers = () => places.controllerSchedules.getState()

  function placeOf(schedule: ScheduleDefinition): 'controller' | 'calendar' | 'phone' {
    const { target, deliveryBinding } = schedule
    const controllerId = findControllerScheduleTarget(target)?.controllerId ?? ''
    if (isControllerCloudSchedule(schedule) || controllers().snapshots.has(controllerId)) return 'controller'
    if (target.kind !== 'device') return 'phone'
    const isStrip = strips().devices.some(({ id, kind }) => id === target.id && kind === 'light-strip')
    return isStrip || deliveryBinding?.route === 'cloud' ? 'calendar' : 'phone'
  }

  const findIn = (schedules: readonly ScheduleDefinition[], { id }: ScheduleDefinition) =>
    schedules.find((known) => known.id === id) ?? null

  async function keep(stored: ScheduleDefinition) {
    if (placeOf(stored) === 'controller') return
    outdateReads(stored)
    await phone().saveSchedule(stored)
  }

  function outdateReads({ target }: ScheduleDefinition) {
    if (target.kind === 'device') copies.outdate(target.id)
  }

  async function setEnabled(schedule: ScheduleDefinition, enabled: boolean) {
    const place = placeOf(schedule)
    if (place === 'controller') {
      await controllers().setEnabled(schedule, enabled)
      return findIn(controllers().schedules, schedule) ?? { ...schedule, enabled }
    }
    const isSameGarden = watchGarden(account)
    const switched =
      place === 'phone' ? { ...schedule, enabled } : await strips().setLightScheduleEnabled(schedule, enabled)
    if (isSameGarden()) await keep(switched)
    return switched
  }

  async function readNewest(schedule: ScheduleDefinition) {
    const place = placeOf(schedule)
    if (place === 'controller') {
      await controllers().refresh(findControllerScheduleTarget(schedule.target)?.controllerId)
      return findIn(controllers().schedules, schedule)
    }
    if (place === 'phone' || schedule.target.kind !== 'device') return schedule
    await copies.renew(watchGarden(account), { lightId: schedule.target.id })
    return findIn(phone().activeYard.schedules, schedule)
  }

  return Object.assign(copies, {
    async save(schedule: ScheduleDefinition, attempt: ScheduleAttempt) {
      const place = placeOf(schedule)
      if (place === 'controller') return controllers().save(schedule, attempt)
      if (place === 'phone') return schedule
      return strips()
        .saveLightSchedule(schedule, { attempt })
        .catch((failure) => {
          // It may have arrived all the same, and then belongs on its card.
          readNewest(schedule).catch(() => {})
          throw failure
        })
    },

    keep,

    asKept(schedule: ScheduleDefinition) {
      try {
        const place = placeOf(schedule)
        if (place === 'controller') return controllerScheduleAsKept(schedule)
        return place === 'calendar' ? lightScheduleAsKept(schedule) : schedule
      } catch {
        // Nothing can keep it so, which is told when it's saved.
        return schedule
      }
    },

    setEnabled,

    async remove(schedule: ScheduleDefinition) {
      const place = placeOf(schedule)
      const isSameGarden = watchGarden(account)
      try {
        if (place === 'controller') await controllers().remove(schedule)
        if (schedule.deliveryBinding && place === 'calendar') await strips().removeLightSchedule(schedule)
      } catch (failure) {
        const newest = await readNewest(schedule).catch(() => Promise.reject(failure))
        const hasChanged = newest?.deliveryBinding?.revision !== schedule.deliveryBinding?.revision
        if (newest && !hasChanged) throw failure
        if (newest) return newest
      }
      if (place === 'controller' || !isSameGarden()) return null
      outdateReads(schedule)
      await phone().removeSchedule(schedule.id)
      return null
    },

    readNewest,

    start() {
      let garden = gardenKey(account.getState())
      return account.subscribe((values) => {
        if (gardenKey(values) === garden) return
        garden = gardenKey(values)
        copies.forget()
      })
    },
  })
}
