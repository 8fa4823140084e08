/*
 * Finds the name to show with a target by looking its device up in two lists, the devices and the
 * controllers. Where neither list has the device, or no target was given, the result is undefined.
 */
import type { ScheduleTargetRef } from '../../../domain'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import { controllerScheduleSeed } from '../model'

type TargetHere = { ref: ScheduleTargetRef; name: string }

/** What the tab was opened for, unless its device has left the garden or stayed behind in another one. */
export function useTargetHere(target: ScheduleTargetRef | undefined): TargetHere | undefined {
  // An output is found through its parent, so the id searched for is the parent's where the target
  // carries one.
  const deviceId = target && 'parentDeviceId' in target ? target.parentDeviceId : target?.id
  const device = useDevices(({ devices }) =>
    devices.find(({ id, cloudDeviceId }) => id === deviceId || cloudDeviceId === deviceId),
  )
  const controller = useControllers(({ devices }) => devices.find(({ id }) => id === deviceId))
  if (!target) return undefined
  if (!controller) return device && { ref: target, name: device.displayName }
  // For an output the name comes from the seed of that one output, otherwise from the seed made
  // without an output.
  const outputId = target.kind === 'endpoint' ? target.id : undefined
  return { ref: target, name: controllerScheduleSeed(controller, outputId).name }
}
