import type { ScheduleTargetRef } from '../../../domain'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'

/** What the tab was opened for, unless its device has left the garden or stayed behind in another one. */
export function useTargetHere(target: ScheduleTargetRef | undefined): ScheduleTargetRef | undefined {
  const deviceId = target && 'parentDeviceId' in target ? target.parentDeviceId : target?.id
  const isInHub = useDevices(({ devices }) =>
    devices.some(({ id, cloudDeviceId }) => id === deviceId || cloudDeviceId === deviceId),
  )
  const isController = useControllers(({ devices }) => devices.some(({ id }) => id === deviceId))
  return isInHub || isController ? target : undefined
}
