// What still stands in the way of removing a device from the cloud.

export type DeviceRemovalPreview = {
  childDeviceCount?: number
  yardId: string
  deviceId: string
  name: string
  bindingCount: number
  activeScheduleCount: number
  groupReferenceCount: number
  sceneReferenceCount: number
  unresolvedCommandCount: number
  unresolvedLifecycleCount: number
}

export type DeviceRemovalBlocker =
  | 'child_devices'
  | 'scene_references'
  | 'group_references'
  | 'commands_unresolved'
  | 'lifecycle_unresolved'
  | 'binding_ambiguous'

/** Active schedules don't block: they go with the device. */
export function deviceRemovalBlockers(preview: DeviceRemovalPreview): DeviceRemovalBlocker[] {
  const reasons: [DeviceRemovalBlocker, boolean][] = [
    ['child_devices', (preview.childDeviceCount ?? 0) > 0],
    ['scene_references', preview.sceneReferenceCount > 0],
    ['group_references', preview.groupReferenceCount > 0],
    ['commands_unresolved', preview.unresolvedCommandCount > 0],
    ['lifecycle_unresolved', preview.unresolvedLifecycleCount > 0],
    ['binding_ambiguous', preview.bindingCount !== 1],
  ]
  return reasons.filter(([, applies]) => applies).map(([blocker]) => blocker)
}
