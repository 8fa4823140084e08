// A light group or an app scene as commands to single strips, for when all of them can be reached without the cloud, and
// their receipts in the cloud's words, so that nobody above has to know which way was taken.

import type { CloudLightGroup, CloudScene, CloudSceneRun } from '../../../cloud'
import type { BestEffortResult, Command, CommandReceipt, RequestedCommand } from '../../../device-control'
import type { CloudRunItemStatus, LocalDevice } from '../../../domain'
import type { LightGroupMemberResult } from '../../hub'

type Devices = readonly LocalDevice[]

/** Null when the phone doesn't know all members. */
export function localCommandsForCloudGroup(
  { memberIds }: Pick<CloudLightGroup, 'memberIds'>,
  devices: Devices,
  command: Command,
): RequestedCommand[] | null {
  const strips = stripsByCloudId(devices)
  const commands = memberIds.flatMap((memberId) => {
    const strip = strips.get(memberId)
    return strip ? [{ ...command, target: { deviceId: strip.id } }] : []
  })
  return commands.length === memberIds.length ? commands : null
}

export function localGroupControlResult(
  { command, receipt }: BestEffortResult,
  devices: Devices,
): LightGroupMemberResult {
  const { deviceId } = command.target
  const device = devices.find(({ id }) => id === deviceId)
  return {
    deviceId: device?.cloudDeviceId?.trim() || deviceId,
    name: device?.displayName ?? deviceId,
    status: itemStatusOf(receipt),
    errorCode: receipt.errorCode ?? null,
    route: receipt.route === 'cloud' ? 'cloud' : 'ble',
  }
}

/** One step of a scene: an action on a group has one for each member. */
type LocalSceneStep = {
  command: RequestedCommand
  cloudDeviceId: string
  name: string
  actionIndex: number
  on: boolean
}

/** Null when the scene reaches further than to strips that the phone knows. */
export function expandCloudSceneForLocal(
  { actions }: Pick<CloudScene, 'actions'>,
  groups: readonly CloudLightGroup[],
  devices: Devices,
): LocalSceneStep[] | null {
  const strips = stripsByCloudId(devices)
  const steps: LocalSceneStep[] = []
  for (const [actionIndex, { targetKind, deviceId, on }] of actions.entries()) {
    const cloudDeviceIds =
      targetKind === 'device' ? [deviceId] : (groups.find(({ id }) => id === deviceId)?.memberIds ?? [])
    if (cloudDeviceIds.length === 0) return null
    for (const cloudDeviceId of cloudDeviceIds) {
      const strip = strips.get(cloudDeviceId)
      if (!strip) return null
      const command = {
        target: { deviceId: strip.id },
        action: 'light.power.set' as const,
        parameters: { on },
      }
      steps.push({ command, cloudDeviceId, name: strip.displayName, actionIndex, on })
    }
  }
  return steps.length > 0 ? steps : null
}

/** The results come in the order of the steps. */
export function localAppSceneRun(
  { id, yardId, revision }: CloudScene,
  steps: readonly LocalSceneStep[],
  results: readonly (BestEffortResult | null)[],
  requestId: string,
): CloudSceneRun {
  const items = steps.flatMap(({ cloudDeviceId, name, actionIndex, on }, index) => {
    const receipt = results[index]?.receipt
    if (!receipt) return []
    const { operationId, errorCode = null } = receipt
    return {
      deviceId: cloudDeviceId,
      name,
      requestId: operationId,
      commandExecutionId: operationId,
      status: itemStatusOf(receipt),
      errorCode,
      actionIndex,
      on,
    }
  })
  return { requestId, sceneId: id, yardId, revision, dispatchComplete: true, expired: false, items }
}

/** A command that the cloud has only accepted is still on its way. */
const itemStatusOf = ({ status }: CommandReceipt): CloudRunItemStatus =>
  status === 'confirmed' ? 'executed' : status

function stripsByCloudId(devices: Devices): ReadonlyMap<string, LocalDevice> {
  return new Map(
    devices.flatMap((device) => {
      const cloudDeviceId = device.cloudDeviceId?.trim()
      return device.kind === 'light-strip' && cloudDeviceId ? [[cloudDeviceId, device] as const] : []
    }),
  )
}
