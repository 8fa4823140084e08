// The cloud runs the schedules of light strips. The phone keeps copies, which are there at once and without a network;
// here they are brought in line with the cloud.

import { createStore, type StoreApi } from 'zustand'
import type { DeviceHub } from '../../../device-hub'
import type { ScheduleDefinition } from '../../../domain'
import type { Readable, WorkspaceAccount } from '../../../state/active-workspace'
import { isControllerCloudSchedule } from '../../../state/controller-schedules'
import type { GardenState } from '../../../state/garden'
import { deviceScheduleSaveError } from '../schedule-error'

type Sources = {
  account: Readable<Pick<WorkspaceAccount, 'accountId'>>
  garden: Readable<Pick<GardenState, 'activeYard' | 'activeYardId' | 'saveSchedule' | 'removeSchedule'>>
  hub: Readable<Pick<DeviceHub, 'devices' | 'listCloudLightSchedules'>>
}

export type LightScheduleCopies = StoreApi<{
  /** By strip, why its schedules couldn't be read the last time. */
  readErrors: Readonly<Record<string, string>>
}> & {
  /** All strips unless one is named, whose failure is then passed on. Nothing changes once it is no longer wanted. */
  renew(isWanted: () => boolean, options?: RenewOptions): Promise<void>
  /** Only the strips that hadn't taken their schedules over yet. */
  renewWaiting(isWanted: () => boolean): Promise<void>
  /** Only the strips whose schedules couldn't be read. */
  renewUnread(isWanted: () => boolean): Promise<void>
  /** What is being read of the strip was asked for before its schedules changed. */
  outdate(lightId: string): void
}

type RenewOptions = {
  lightId?: string
  /** First has the cloud send the schedules to the strip anew. */
  synchronize?: boolean
  /** The last failure is still told. */
  isQuiet?: boolean
}

export function createLightScheduleCopies({ account, garden, hub }: Sources): LightScheduleCopies {
  const store = createStore<{ readErrors: Record<string, string> }>()(() => ({ readErrors: {} }))
  /** By strip, the newest question for its schedules: only that one's answer counts. */
  const reads = new Map<string, { isAnswered: boolean }>()
  const gardenKey = () => `${account.getState().accountId}:${garden.getState().activeYardId}`

  async function renew(
    isWanted: () => boolean,
    { lightId: onlyId, synchronize = false, isQuiet = false }: RenewOptions = {},
  ): Promise<void> {
    const { devices, listCloudLightSchedules } = hub.getState()
    const key = gardenKey()
    const isStillWanted = () => isWanted() && gardenKey() === key

    const answers = await Promise.all(
      devices
        .filter(({ id, kind }) => kind === 'light-strip' && (onlyId === undefined || id === onlyId))
        .map(async ({ id }) => {
          const read = { isAnswered: false }
          reads.set(id, read)
          const [result] = await Promise.allSettled([listCloudLightSchedules(id, { synchronize })])
          read.isAnswered = true
          return { id, result, isCurrent: () => isStillWanted() && reads.get(id) === read }
        }),
    )
    if (!isStillWanted()) return

    const current = answers.filter(({ isCurrent }) => isCurrent())
    const readErrors = { ...store.getState().readErrors }
    for (const { id, result } of current) {
      if (result.status === 'fulfilled') delete readErrors[id]
      else if (!isQuiet) readErrors[id] = deviceScheduleSaveError(result.reason)
    }
    store.setState({ readErrors })

    for (const { id, result, isCurrent } of current) {
      if (result.status === 'fulfilled') await replaceCopies(id, result.value, isCurrent)
      else if (onlyId !== undefined) throw result.reason
    }
  }

  async function renewWaiting(isWanted: () => boolean) {
    const { schedules } = garden.getState().activeYard
    const isWaiting = (lightId: string) =>
      schedules.some(
        (schedule) => isCopyOf(schedule, lightId) && schedule.deliveryBinding?.syncStatus === 'pending',
      )
    // In a slow network the next question must not overtake the last one for ever.
    const isBeingRead = (lightId: string) => reads.get(lightId)?.isAnswered === false
    const waiting = hub.getState().devices.filter(({ id }) => isWaiting(id) && !isBeingRead(id))
    await Promise.allSettled(waiting.map(({ id: lightId }) => renew(isWanted, { lightId })))
  }

  async function renewUnread(isWanted: () => boolean) {
    const unreadIds = Object.keys(store.getState().readErrors)
    await Promise.allSettled(unreadIds.map((lightId) => renew(isWanted, { lightId, isQuiet: true })))
  }

  async function replaceCopies(
    lightId: string,
    schedules: readonly ScheduleDefinition[],
    isCurrent: () => boolean,
  ) {
    const stored = garden.getState().activeYard.schedules.filter((schedule) => isCopyOf(schedule, lightId))
    for (const { id } of stored.filter((copy) => !schedules.some(({ id }) => id === copy.id))) {
      if (!isCurrent()) return
      await garden.getState().removeSchedule(id)
    }
    for (const schedule of schedules) {
      if (!isCurrent()) return
      // Whatever is saved moves to the front of the list, so only what is new may be.
      const isKnown = stored.some((copy) => JSON.stringify(copy) === JSON.stringify(schedule))
      if (!isKnown) await garden.getState().saveSchedule(schedule)
    }
  }

  return Object.assign(store, {
    renew,
    renewWaiting,
    renewUnread,
    outdate: (lightId: string) => void reads.delete(lightId),
  })
}

export const isCopyOf = (schedule: ScheduleDefinition, lightId: string): boolean =>
  schedule.target.kind === 'device' &&
  schedule.target.id === lightId &&
  schedule.deliveryBinding?.route === 'cloud' &&
  !isControllerCloudSchedule(schedule)
