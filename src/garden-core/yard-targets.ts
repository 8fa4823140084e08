// What scenes and schedules of a yard act on.

import { type CloudSceneAction, GardenError, type ScheduleDefinition } from '../domain'
import type { WorkspaceSceneAction } from './garden-port'

type Named = { id: string; name: string }
type Targets = { devices: Named[]; groups: (Named & { memberIds: string[] })[]; scenes: Named[] }

/** One entry for each device that an action switches. One unknown device spoils the whole scene. */
export function expandSceneActions(
  { devices, groups }: Pick<Targets, 'devices' | 'groups'>,
  actions: readonly WorkspaceSceneAction[],
): Pick<CloudSceneAction, 'deviceId' | 'on'>[] {
  return actions.flatMap(({ deviceId: id, targetKind, on }) => {
    const deviceIds =
      targetKind === 'light-group' ? (groups.find((group) => group.id === id)?.memberIds ?? []) : [id]
    const areKnown = deviceIds.every((deviceId) => devices.some((device) => device.id === deviceId))
    if (deviceIds.length === 0 || !areKnown) throw new GardenError('not_found')
    return deviceIds.map((deviceId) => ({ deviceId, on }))
  })
}

/** Empty for an unknown one. */
export function yardTargetName(
  { devices, groups, scenes }: Targets,
  id: string,
  kind: 'device' | 'light-group' | 'scene' = 'device',
): string {
  const targets: Named[] = kind === 'light-group' ? groups : kind === 'scene' ? scenes : devices
  return targets.find((target) => target.id === id)?.name ?? ''
}

/** Null for a schedule that was delivered nowhere. */
export const scheduleDeliveryRoute = ({
  deliveryBinding,
  deviceScheduleBinding,
}: Pick<ScheduleDefinition, 'deliveryBinding' | 'deviceScheduleBinding'>) =>
  deliveryBinding?.route ?? (deviceScheduleBinding ? 'ble' : null)
