// Switches schedules on and off, each where it is kept: by its controller, by the cloud, or only on this phone.

import { createStore, type StoreApi } from 'zustand'
import type { DeviceHub } from '../../../device-hub'
import type { ScheduleDefinition } from '../../../domain'
import type { Readable, WorkspaceAccount } from '../../../state/active-workspace'
import { type ControllerSchedulesState, isControllerCloudSchedule } from '../../../state/controller-schedules'
import type { ReportError } from '../../../state/error-feedback'
import type { GardenState } from '../../../state/garden'
import type { ToastState } from '../../../state/toast'
import { refuseGuest } from '../../refuse-guest'
import { deviceScheduleSaveError } from '../schedule-error'
import type { LightScheduleCopies } from './light-schedule-copies'

type Dependencies = {
  account: Readable<Pick<WorkspaceAccount, 'accountId'>>
  garden: Readable<Pick<GardenState, 'activeYardId' | 'canControl' | 'saveSchedule' | 'toggleSchedule'>>
  hub: Readable<Pick<DeviceHub, 'devices' | 'setLightScheduleEnabled'>>
  controllerSchedules: Readable<Pick<ControllerSchedulesState, 'setEnabled'>>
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
    await deliver(schedule, enabled, isSameGarden).catch((failure) => {
      if (isSameGarden()) reportError(failure, { message: deviceScheduleSaveError(failure) })
    })
    store.setState(({ wanted }) => ({ wanted: new Map([...wanted].filter(([other]) => other !== id)) }))
  }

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
