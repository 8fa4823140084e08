// Switches schedules on and off, each where it is kept: by its controller, by the cloud, or only on this phone.

import { createStore, type StoreApi } from 'zustand'
import type { DeviceHub } from '../../../device-hub'
import type { ScheduleDefinition } from '../../../domain'
import { tx } from '../../../i18n'
import type { Readable, WorkspaceAccount } from '../../../state/active-workspace'
import { type ControllerSchedulesState, isControllerCloudSchedule } from '../../../state/controller-schedules'
import type { ReportError } from '../../../state/error-feedback'
import type { GardenState } from '../../../state/garden'
import type { ToastState } from '../../../state/toast'
import { isOutdated } from '../../joint-save'
import { isSame } from '../../merge-edits'
import { refuseGuest } from '../../refuse-guest'
import { readNewestSchedule } from '../editor/delivery'
import { deviceScheduleSaveError } from '../schedule-error'
import type { LightScheduleCopies } from './light-schedule-copies'

type Dependencies = {
  account: Readable<Pick<WorkspaceAccount, 'accountId'>>
  garden: Readable<
    Pick<GardenState, 'activeYardId' | 'canControl' | 'saveSchedule' | 'removeSchedule' | 'toggleSchedule'>
  >
  hub: Readable<Pick<DeviceHub, 'devices' | 'setLightScheduleEnabled' | 'listCloudLightSchedules'>>
  controllerSchedules: Readable<Pick<ControllerSchedulesState, 'setEnabled' | 'refresh' | 'schedules'>>
  copies: Pick<LightScheduleCopies, 'outdate'>
  notify: ToastState['notify']
  reportError: ReportError
}

export type ScheduleSwitches = StoreApi<{
  /** By schedule, what was asked for and isn't answered yet. */
  wanted: ReadonlyMap<string, boolean>
}> & { change(schedule: ScheduleDefinition, enabled: boolean): Promise<void> }

export function createScheduleSwitches(dependencies: Dependencies): ScheduleSwitches {
  const { account, garden, hub, controllerSchedules, copies, notify, reportError } = dependencies
  const store = createStore<{ wanted: Map<string, boolean> }>()(() => ({ wanted: new Map() }))
  const gardenKey = () => `${account.getState().accountId}:${garden.getState().activeYardId}`

  async function change(schedule: ScheduleDefinition, enabled: boolean) {
    const { id } = schedule
    if (!garden.getState().canControl) return refuseGuest(notify)
    if (store.getState().wanted.has(id)) return

    const key = gardenKey()
    const isSameGarden = () => gardenKey() === key
    store.setState(({ wanted }) => ({ wanted: new Map(wanted).set(id, enabled) }))
    await deliverNewest(schedule, enabled, isSameGarden).catch((failure) => {
      if (isSameGarden()) reportError(failure, { message: deviceScheduleSaveError(failure) })
    })
    store.setState(({ wanted }) => ({ wanted: new Map([...wanted].filter(([other]) => other !== id)) }))
  }

  /** Somebody else may have changed it since it was read: then it's switched as it is now. */
  async function deliverNewest(schedule: ScheduleDefinition, enabled: boolean, isSameGarden: () => boolean) {
    try {
      await deliver(schedule, enabled, isSameGarden)
    } catch (failure) {
      if (!isOutdated(failure) || !isSameGarden()) throw failure
      const newest = await readNewestSchedule(place, schedule)
      if (!isSameGarden()) return
      if (!newest) return notify(tx('schedule.deletedByOther'), { variant: 'warning' })
      if (isSame(newest, schedule)) throw failure
      await deliver(newest, enabled, isSameGarden)
    }
  }

  const place = () => ({
    hub: hub.getState(),
    controllers: controllerSchedules.getState(),
    phone: garden.getState(),
  })

  async function deliver(schedule: ScheduleDefinition, enabled: boolean, isSameGarden: () => boolean) {
    const { target, deliveryBinding } = schedule
    if (isControllerCloudSchedule(schedule)) {
      return controllerSchedules.getState().setEnabled(schedule, enabled)
    }
    const { devices, setLightScheduleEnabled } = hub.getState()
    const isOfStrip =
      target.kind === 'device' && devices.some(({ id, kind }) => id === target.id && kind === 'light-strip')
    if (!isOfStrip && deliveryBinding?.route !== 'cloud') {
      return garden.getState().toggleSchedule(schedule.id, enabled)
    }
    const switched = await setLightScheduleEnabled(schedule, enabled)
    if (!isSameGarden()) return
    if (target.kind === 'device') copies.outdate(target.id)
    await garden.getState().saveSchedule(switched)
  }

  return Object.assign(store, { change })
}
