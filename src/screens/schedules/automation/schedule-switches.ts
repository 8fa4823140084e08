// Switches schedules on and off, each where it is kept: by its controller, by the cloud, or only on this phone.

import { createStore, type StoreApi } from 'zustand'
import type { DeviceHub } from '../../../device-hub'
import type { ScheduleDefinition } from '../../../domain'
import { tx } from '../../../i18n'
import { type Readable, type WorkspaceAccount, watchGarden } from '../../../state/active-workspace'
import { type ControllerSchedulesState, isControllerCloudSchedule } from '../../../state/controller-schedules'
import type { ReportError } from '../../../state/error-feedback'
import type { GardenState } from '../../../state/garden'
import type { ToastState } from '../../../state/toast'
import { isOutdated } from '../../joint-save'
import { isSame } from '../../merge-edits'
import { refuseGuest } from '../../refuse-guest'
import { deviceScheduleSaveError } from '../schedule-error'
import type { LightScheduleCopies } from './light-schedule-copies'

type Dependencies = {
  account: Readable<WorkspaceAccount>
  garden: Readable<Pick<GardenState, 'activeYard' | 'canControl' | 'saveSchedule' | 'toggleSchedule'>>
  hub: Readable<Pick<DeviceHub, 'devices' | 'setLightScheduleEnabled'>>
  controllerSchedules: Readable<Pick<ControllerSchedulesState, 'setEnabled' | 'refresh' | 'schedules'>>
  copies: Pick<LightScheduleCopies, 'outdate' | 'renew'>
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

/** A phone may fall asleep before a press is carried out. By then somebody else may have decided anew. */
const patienceMs = 60_000

export function createScheduleSwitches(dependencies: Dependencies): ScheduleSwitches {
  const {
    account,
    garden,
    hub,
    controllerSchedules,
    copies,
    watchAgain,
    notify,
    reportError,
    now = Date.now,
  } = dependencies
  const store = createStore<{ wanted: Map<string, boolean> }>()(() => ({ wanted: new Map() }))
  const pressedAt = new Map<string, number>()

  async function change(schedule: ScheduleDefinition, enabled: boolean) {
    const { id } = schedule
    if (!garden.getState().canControl) return refuseGuest(notify)
    const isUnderWay = store.getState().wanted.has(id)
    pressedAt.set(id, now())
    store.setState(({ wanted }) => ({ wanted: new Map(wanted).set(id, enabled) }))
    if (isUnderWay) return
    watchAgain()

    const isSameGarden = watchGarden(account)
    await carryOut(schedule, isSameGarden).catch((failure) => {
      if (isSameGarden()) reportError(failure, { message: deviceScheduleSaveError(failure) })
    })
    store.setState(({ wanted }) => ({ wanted: new Map([...wanted].filter(([other]) => other !== id)) }))
  }

  async function carryOut(schedule: ScheduleDefinition, isSameGarden: () => boolean) {
    const wanted = () => store.getState().wanted.get(schedule.id) ?? schedule.enabled
    let last: boolean
    do {
      last = wanted()
      await switchNewest(findKnown(schedule) ?? schedule, last, isSameGarden)
    } while (wanted() !== last && isSameGarden())
  }

  /** After a failure the devices are asked: it may have arrived all the same, and somebody else may have changed it. */
  async function switchNewest(schedule: ScheduleDefinition, enabled: boolean, isSameGarden: () => boolean) {
    try {
      await deliver(schedule, enabled, isSameGarden)
    } catch (failure) {
      const isRead = await readAnew(schedule, isSameGarden).then(
        () => true,
        () => false,
      )
      if (!isSameGarden()) return
      if (!isRead) throw failure
      const newest = findKnown(schedule)
      if (!newest) return notify(tx('schedule.deletedByOther'), { variant: 'warning' })
      if (newest.enabled === enabled) return
      if (!isOutdated(failure) || isSame(newest, schedule)) throw failure
      await switchNewest(newest, enabled, isSameGarden)
    }
  }

  async function readAnew({ target, deliveryBinding }: ScheduleDefinition, isSameGarden: () => boolean) {
    if (deliveryBinding?.controllerId) {
      await controllerSchedules.getState().refresh(deliveryBinding.controllerId)
    } else if (target.kind === 'device' && deliveryBinding) {
      await copies.renew(isSameGarden, { lightId: target.id })
    }
  }

  const findKnown = ({ id }: ScheduleDefinition) =>
    [...controllerSchedules.getState().schedules, ...garden.getState().activeYard.schedules].find(
      (known) => known.id === id,
    )

  async function deliver(schedule: ScheduleDefinition, enabled: boolean, isSameGarden: () => boolean) {
    const { id, target, deliveryBinding } = schedule
    if (now() - (pressedAt.get(id) ?? 0) > patienceMs) throw new Error('cloud_press_outdated')
    if (isControllerCloudSchedule(schedule)) {
      return controllerSchedules.getState().setEnabled(schedule, enabled)
    }
    const { devices, setLightScheduleEnabled } = hub.getState()
    const isOfStrip =
      target.kind === 'device' && devices.some(({ id, kind }) => id === target.id && kind === 'light-strip')
    if (!isOfStrip && deliveryBinding?.route !== 'cloud') {
      return garden.getState().toggleSchedule(id, enabled)
    }
    const switched = await setLightScheduleEnabled(schedule, enabled)
    if (!isSameGarden()) return
    if (target.kind === 'device') copies.outdate(target.id)
    await garden.getState().saveSchedule(switched)
  }

  return Object.assign(store, { change })
}
