// Taking a device out of its garden, and what stands in the way.

import type { DeviceRemovalPreview } from '../../../src/domain'
import type { Call } from '../call'
import { stateOf } from './deliveries'
import { type BoundDevice, type Device, isController, lampsOf } from './devices'

export function previewRemoval(call: Call, device: BoundDevice): DeviceRemovalPreview {
  const { world, now } = call
  const { yardId, deviceId, name } = device.binding
  // Strips and controllers keep schedules in separate records under the device id. A missing
  // record counts as no schedules.
  const schedules = [
    ...(world.stripSchedules[deviceId]?.schedules ?? []),
    ...(world.controllers[deviceId]?.schedules ?? []),
  ]
  // Controllers have groups of their own besides the light groups, and the device may be a member
  // of any of them, so all controllers are searched.
  const controllerGroups = Object.values(world.controllers).flatMap(({ groups }) => groups)
  const groups = [...world.lightGroups, ...controllerGroups]
  const scenes = world.scenes.filter(({ actions }) => actions.some((action) => action.deviceId === deviceId))
  // A command counts once, even if several of its changes name the device. Commands with any state
  // other than pending, `ambiguous` included, are left out.
  const commands = world.commands.filter(
    (command) =>
      command.changes.some((change) => change.deviceId === deviceId) && stateOf(command, now) === 'pending',
  )
  // Disabled schedules aren't counted. `childDeviceCount` is present only for a controller,
  // because spreading `false` adds no member.
  return {
    yardId,
    deviceId,
    name,
    bindingCount: 1,
    activeScheduleCount: schedules.filter(({ enabled }) => enabled).length,
    groupReferenceCount: groups.filter(({ memberIds }) => memberIds.includes(deviceId)).length,
    sceneReferenceCount: scenes.length,
    unresolvedCommandCount: commands.length,
    unresolvedLifecycleCount: 0,
    ...(isController(device) && { childDeviceCount: lampsOf(call, device).length }),
  }
}

/** Its schedules go with it; the device can be bound again. */
export function unbindDevice({ world }: Call, device: Device) {
  if (!device.binding) return
  // The id has to be read before the binding is cleared, since both records are keyed by it.
  // Deleting a key that isn't there does nothing, so the kind of device needn't be known.
  const { deviceId } = device.binding
  delete world.stripSchedules[deviceId]
  delete world.controllers[deviceId]
  device.binding = null
}
