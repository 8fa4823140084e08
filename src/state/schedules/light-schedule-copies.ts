// The cloud runs the schedules of light strips. The phone keeps copies, which are there at once and without a network;
// here they are brought in line with the cloud.

import { createStore, type StoreApi } from 'zustand'
import { isControllerCloudSchedule } from '../../cloud-control'
import type { DeviceHub, LightCalendar } from '../../device-hub'
import type { ScheduleDefinition, ScheduleKind } from '../../domain'
import { createOneFirst } from '../../platform/ask-again'
import type { ScheduleChanges } from '../../storage/local-schedule-repository'
import { type Readable, type WorkspaceAccount, watchGarden } from '../active-workspace'
import type { GardenState } from '../garden'
import { deviceScheduleSaveError } from './schedule-error'

type Sources = {
  account: Readable<WorkspaceAccount>
  garden: Readable<Pick<GardenState, 'activeYard' | 'changeSchedules'>>
  hub: Readable<Pick<DeviceHub, 'devices' | 'readLightCalendar'>>
}

/** What a strip runs, as it was read last. */
export type StripTable = Pick<LightCalendar, 'syncStatus'> & {
  /** Until the strip is in sync, it may still run schedules that were deleted. */
  kinds: readonly ScheduleKind[]
}

export type LightScheduleCopies = StoreApi<{
  /** By strip; none for those that weren't read yet. */
  tables: Readonly<Record<string, StripTable>>
  /** By strip, why its schedules couldn't be read the last time; empty where there is nothing to say of it. */
  readErrors: Readonly<Record<string, string>>
}> & {
  /** All strips unless one is named, whose failure is then passed on. Nothing changes once it is no longer wanted. */
  renew(isWanted: () => boolean, options?: RenewOptions): Promise<void>
  /** Only the strips that hadn't taken their schedules over yet. */
  renewWaiting(isWanted: () => boolean): Promise<void>
  /** Only the strips whose schedules couldn't be read. */
  renewUnread(isWanted: () => boolean): Promise<void>
  /** Its schedules have changed: what is being read of the strip is read once more. */
  outdate(lightId: string): void
  /** Another garden is open. */
  forget(): void
}

type RenewOptions = {
  lightId?: string
  /** First has the cloud send the schedules to the strip anew. */
  synchronize?: boolean
}

/** The cloud's schedules of a strip. */
type StripSchedules = Pick<LightCalendar, 'schedules'> & {
  lightId: string
  /** Neither asked for again since nor outdated. */
  isCurrent: () => boolean
}

export function createLightScheduleCopies({ account, garden, hub }: Sources): LightScheduleCopies {
  const store = createStore<typeof nothingRead>()(() => nothingRead)
  /** By strip, the newest question for its schedules: only that one's answer counts. */
  const reads = new Map<string, { isAnswered: boolean; isOutdated: boolean }>()

  async function renew(isWanted: () => boolean, { lightId: onlyId, synchronize }: RenewOptions = {}) {
    const isAskedFor = (lightId: string) => onlyId === undefined || lightId === onlyId
    const failures = await renewStrips(isAskedFor, isWanted, { synchronize })
    if (onlyId !== undefined && failures.length > 0) throw failures[0]
  }

  async function renewWaiting(isWanted: () => boolean) {
    const { schedules } = garden.getState().activeYard
    const { tables } = store.getState()
    const isWaiting = (lightId: string) =>
      tables[lightId]?.syncStatus === 'pending' ||
      schedules.some(
        (schedule) => isCopyOf(schedule, lightId) && schedule.deliveryBinding?.syncStatus === 'pending',
      )
    // In a slow network the next question must not overtake the last one for ever, and one that has failed has its own time.
    const isFree = (lightId: string) =>
      reads.get(lightId)?.isAnswered !== false && !(lightId in store.getState().readErrors)
    await renewStrips((lightId) => isWaiting(lightId) && isFree(lightId), isWanted).catch(() => {})
  }

  const askOneFirst = createOneFirst()

  async function renewUnread(isWanted: () => boolean) {
    await askOneFirst(Object.keys(store.getState().readErrors), async (lightIds) => {
      const failures = await renewStrips((id) => lightIds.includes(id), isWanted, { isQuiet: true })
      return failures.length === 0
    })
  }

  /** Gives the failures that still count. Where a quiet question fails, the last failure is still told. */
  async function renewStrips(
    isChosen: (lightId: string) => boolean,
    isWanted: () => boolean,
    { synchronize = false, isQuiet = false } = {},
  ): Promise<unknown[]> {
    const { devices, readLightCalendar } = hub.getState()
    const strips = devices.filter(({ id, kind }) => kind === 'light-strip' && isChosen(id))
    const isSameGarden = watchGarden(account)
    const isStillWanted = () => isWanted() && isSameGarden()

    const arrived: StripSchedules[] = []
    let storing: Promise<void> | null = null
    /** One change takes all that has arrived by then: each waits for the disk and draws the list anew. */
    function storeSoon(answer: StripSchedules): Promise<void> {
      arrived.push(answer)
      storing ??= garden.getState().changeSchedules(() => {
        storing = null
        return changesBy(arrived.splice(0).filter(({ isCurrent }) => isCurrent()))
      })
      return storing
    }

    const failures: unknown[] = []
    async function renewStrip(lightId: string) {
      const read = { isAnswered: false, isOutdated: false }
      reads.set(lightId, read)
      const isNewest = () => isStillWanted() && reads.get(lightId) === read
      const isCurrent = () => isNewest() && !read.isOutdated
      try {
        const calendar = await readLightCalendar(lightId, { synchronize }).finally(() => {
          read.isAnswered = true
        })
        if (isCurrent()) await storeSoon({ lightId, schedules: calendar.schedules, isCurrent })
        if (isCurrent()) {
          noteError(lightId, null)
          noteTable(lightId, calendar)
        }
      } catch (failure) {
        if (isCurrent()) {
          if (!isQuiet) noteError(lightId, deviceScheduleSaveError(failure, synchronize ? undefined : ''))
          failures.push(failure)
          return
        }
      }
      if (isNewest() && read.isOutdated) await renewStrip(lightId)
    }
    await Promise.all(strips.map(({ id }) => renewStrip(id)))
    return failures
  }

  function noteError(lightId: string, error: string | null) {
    const { [lightId]: last, ...others } = store.getState().readErrors
    if (error !== null) store.setState({ readErrors: { ...others, [lightId]: error } })
    else if (last !== undefined) store.setState({ readErrors: others })
  }

  function noteTable(lightId: string, { schedules, syncStatus }: LightCalendar) {
    const { tables } = store.getState()
    const kinds = new Set(schedules.map(({ kind }) => kind))
    if (syncStatus !== 'in_sync') {
      // Where nobody knows what the last one was, it may have been any.
      const former = tables[lightId]?.kinds ?? (schedules.length === 0 ? ['fixed-time', 'solar'] : [])
      for (const kind of former) kinds.add(kind)
    }
    store.setState({ tables: { ...tables, [lightId]: { syncStatus, kinds: [...kinds] } } })
  }

  /** What makes the phone's copies the same as the cloud's schedules. */
  function changesBy(lists: readonly StripSchedules[]): ScheduleChanges {
    const listed = lists.flatMap(({ schedules }) => schedules)
    const listedIds = new Set(listed.map(({ id }) => id))
    const { schedules: stored } = garden.getState().activeYard
    const known = new Set(stored.map((schedule) => JSON.stringify(schedule)))
    const isDeleted = (copy: ScheduleDefinition) =>
      !listedIds.has(copy.id) && lists.some(({ lightId }) => isCopyOf(copy, lightId))
    return {
      removedIds: stored.filter(isDeleted).map(({ id }) => id),
      // Whatever is saved moves to the front of the list, so only what is new may be. The cloud lists the newest last.
      saved: listed.filter((schedule) => !known.has(JSON.stringify(schedule))).reverse(),
    }
  }

  return Object.assign(store, {
    renew,
    renewWaiting,
    renewUnread,
    outdate(lightId: string) {
      const read = reads.get(lightId)
      if (read) read.isOutdated = true
    },
    forget: () => store.setState(nothingRead, true),
  })
}

const nothingRead: { tables: Record<string, StripTable>; readErrors: Record<string, string> } = {
  tables: {},
  readErrors: {},
}

export const isCopyOf = (schedule: ScheduleDefinition, lightId: string): boolean =>
  schedule.target.kind === 'device' &&
  schedule.target.id === lightId &&
  schedule.deliveryBinding?.route === 'cloud' &&
  !isControllerCloudSchedule(schedule)
