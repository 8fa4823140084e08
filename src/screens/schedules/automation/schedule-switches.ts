// Switches schedules on and off: the last press counts.

import { createStore, type StoreApi } from 'zustand'
import type { ScheduleDefinition } from '../../../domain'
import { tx } from '../../../i18n'
import { beginPatience } from '../../../platform/clock'
import { type Readable, type WorkspaceAccount, watchGarden } from '../../../state/active-workspace'
import type { ReportError } from '../../../state/error-feedback'
import type { GardenState } from '../../../state/garden'
import { deviceScheduleSaveError, type SchedulesStore } from '../../../state/schedules'
import type { ToastState } from '../../../state/toast'
import { isOutdated } from '../../joint-save'
import { isSame } from '../../merge-edits'
import { refuseGuest } from '../../refuse-guest'
import { withZoneNames } from '../model'

type Dependencies = {
  account: Readable<WorkspaceAccount>
  garden: Readable<Pick<GardenState, 'canControl'>>
  schedules: Pick<SchedulesStore, 'setEnabled' | 'readNewest'>
  /** From now on the device is waited for. */
  watchAgain: () => void
  notify: ToastState['notify']
  reportError: ReportError
  now?: () => number
}

export type ScheduleSwitches = StoreApi<{
  /** By schedule, what was asked for and isn't answered yet. */
  wanted: ReadonlyMap<string, boolean>
}> & {
  /** Pressed again before the answer, a switch means the opposite: in the end the schedule is as it was asked for last. */
  change(schedule: ScheduleDefinition, enabled: boolean): Promise<void>
}

export function createScheduleSwitches({
  account,
  garden,
  schedules,
  watchAgain,
  notify,
  reportError,
  now,
}: Dependencies): ScheduleSwitches {
  const store = createStore<{ wanted: Map<string, boolean> }>()(() => ({ wanted: new Map() }))
  /** Of each schedule's last press. */
  const patience = new Map<string, () => boolean>()

  async function change(schedule: ScheduleDefinition, enabled: boolean) {
    const { id } = schedule
    if (!garden.getState().canControl) return refuseGuest(notify)
    const isUnderWay = store.getState().wanted.has(id)
    patience.set(id, beginPatience(now))
    store.setState(({ wanted }) => ({ wanted: new Map(wanted).set(id, enabled) }))
    if (isUnderWay) return
    watchAgain()

    const isSameGarden = watchGarden(account)
    await carryOut(schedule, isSameGarden).catch((failure) => {
      if (!isSameGarden()) return
      reportError(failure, {
        message: deviceScheduleSaveError(failure),
        about: schedule.name,
        aboutDevice: withZoneNames(schedule.targetName),
      })
    })
    store.setState(({ wanted }) => ({ wanted: new Map([...wanted].filter(([other]) => other !== id)) }))
  }

  async function carryOut(schedule: ScheduleDefinition, isSameGarden: () => boolean) {
    const wanted = () => store.getState().wanted.get(schedule.id) ?? schedule.enabled
    let known: ScheduleDefinition | null = schedule
    let last: boolean
    do {
      last = wanted()
      known = await switchNewest(known, last, isSameGarden)
    } while (known && wanted() !== last && isSameGarden())
  }

  /**
   * Gives it as it is then; null when it's gone. After a failure its device is asked: it may have arrived all the same, and
   * somebody else may have changed it.
   */
  async function switchNewest(
    schedule: ScheduleDefinition,
    enabled: boolean,
    isSameGarden: () => boolean,
  ): Promise<ScheduleDefinition | null> {
    if (!patience.get(schedule.id)?.()) throw new Error('cloud_press_outdated')
    try {
      return await schedules.setEnabled(schedule, enabled)
    } catch (failure) {
      const newest = await schedules.readNewest(schedule).catch(() => Promise.reject(failure))
      if (!isSameGarden()) return null
      if (!newest) notify(tx('schedule.deletedByOther'), { variant: 'warning' })
      if (!newest || newest.enabled === enabled) return newest
      if (!isOutdated(failure) || isSame(newest, schedule)) throw failure
      return switchNewest(newest, enabled, isSameGarden)
    }
  }

  return Object.assign(store, { change })
}
