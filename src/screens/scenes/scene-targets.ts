// What a scene switches: light groups, and light strips that the cloud can reach.

import type { DeviceHub } from '../../device-hub'
import { boundCloudDeviceId, type CloudSceneAction } from '../../domain'
import { tx } from '../../i18n'

export type Targets = Pick<DeviceHub, 'devices' | 'lightGroups' | 'error'>

export type SceneTarget = {
  /** As actions name it. */
  id: string
  kind: CloudSceneAction['targetKind']
  name: string
  /** A strip's model; a group has none. */
  model: string | null
}

export const sceneTargets = ({ devices, lightGroups }: Omit<Targets, 'error'>): SceneTarget[] => [
  ...lightGroups.map(({ id, name }) => ({ id, kind: 'light-group' as const, name, model: null })),
  ...devices.flatMap((device) => {
    const id = device.kind === 'light-strip' && boundCloudDeviceId(device)
    return id ? [{ id, kind: 'device' as const, name: device.displayName, model: device.model }] : []
  }),
]

type TargetKey = Pick<CloudSceneAction, 'deviceId' | 'targetKind'>

/** What isn't listed is gone, unless the lists couldn't be read. */
export function sceneTargetName(hub: Targets, target: TargetKey): string {
  const name = listedName(hub, target)
  if (name !== undefined) return name
  if (hub.error === null) return tx('scenes.removedDevice')
  return tx(target.targetKind === 'light-group' ? 'home.lightGroup' : 'light.deviceTitle')
}

export const isListedTarget = (hub: Omit<Targets, 'error'>, target: TargetKey): boolean =>
  listedName(hub, target) !== undefined

const listedName = ({ devices, lightGroups }: Omit<Targets, 'error'>, { deviceId, targetKind }: TargetKey) =>
  targetKind === 'light-group'
    ? lightGroups.find(({ id }) => id === deviceId)?.name
    : devices.find(({ id, cloudDeviceId }) => cloudDeviceId === deviceId || id === deviceId)?.displayName

/** A target is switched once: another choice for it takes the place of the first. */
export function withSceneAction(
  actions: readonly CloudSceneAction[],
  action: CloudSceneAction,
): CloudSceneAction[] {
  const place = actions.findIndex((other) => isSameTarget(other, action))
  return place < 0 ? [...actions, action] : actions.with(place, action)
}

export const isSameTarget = (one: TargetKey, other: TargetKey): boolean =>
  one.deviceId === other.deviceId && one.targetKind === other.targetKind
