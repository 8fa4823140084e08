/*
 * Turns the cloud's list items into records on this phone, then settles each stored record against
 * removals. Items of unsupported kinds drop out first, the rest are stored in one call, and each
 * result is then either taken out again or cleared of an old removal mark. Failures from storing
 * and from settling end up in the one list that is returned.
 */
import type { CloudDeviceListItem } from '../../cloud'
import { MULTI_CHANNEL_CONTROLLER_DRIVER_ID } from '../../cloud-control'
import { LIGHT_STRIP_DRIVER_ID, type WorkspaceScope } from '../../device-control'
import { tx } from '../../i18n'
import { forgetLocalDeviceRemoval, isLocalDeviceRemoved } from '../../storage/local-device-removals'
import type { LocalDeviceRepository } from '../../storage/local-device-repository'
import type { CloudDeviceSyncInput } from '../../storage/sync-cloud-device'

/**
 * Keeps devices of the cloud on this phone, where commands look for them. Other kinds than these two aren't kept. Gives
 * the failures: one that can't be stored doesn't keep the others from it.
 */
export async function mirrorCloudDevices(
  localDevices: LocalDeviceRepository,
  scope: WorkspaceScope,
  items: readonly CloudDeviceListItem[],
  wasRemovedMeanwhile: (cloudDeviceId: string) => boolean,
): Promise<unknown[]> {
  // Unsupported items leave here, not later, because the results below are matched to these inputs
  // by index.
  const inputs = items.flatMap((item) => mirrorInput(scope, item) ?? [])
  const results = await localDevices.syncCloudDevices(inputs)
  const settled = await Promise.allSettled(
    results.map(async (result, index) => {
      // Thrown again so that a record that couldn't be stored is gathered with the failures of
      // `keepOrForget`.
      if (result.status === 'rejected') throw result.reason
      const deviceId = inputs[index]?.deviceId ?? result.value.id
      // Asked only after the record is stored, so a removal made while the sync ran still counts.
      // The record goes by its local id, the question by the cloud id.
      await keepOrForget(localDevices, scope, result.value.id, deviceId, wasRemovedMeanwhile(deviceId))
    }),
  )
  return settled.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []))
}

function mirrorInput(
  { accountId, yardId }: WorkspaceScope,
  item: CloudDeviceListItem,
): CloudDeviceSyncInput | null {
  const { deviceId, cloudBound, areaId, kind, name, runtimeDisplayName, productKey, macAddress } = item
  if (kind !== 'light-strip' && kind !== 'multi-channel-controller') return null
  const isController = kind === 'multi-channel-controller'
  return {
    deviceId,
    cloudBound,
    accountId,
    yardId,
    areaId,
    kind,
    driverId: isController ? MULTI_CHANNEL_CONTROLLER_DRIVER_ID : LIGHT_STRIP_DRIVER_ID,
    model: runtimeDisplayName ?? productKey ?? (isController ? '三路控制器' : tx('management.yardStrip')),
    displayName: name,
    hardwareId: macAddress,
    ...(isController && { capabilities: { routes: ['cloud'] } }),
  }
}

async function keepOrForget(
  localDevices: LocalDeviceRepository,
  { accountId, yardId }: WorkspaceScope,
  id: string,
  cloudDeviceId: string,
  wasRemoved: boolean,
) {
  if (wasRemoved) {
    // A record that is gone already is what was wanted, so only other failures count.
    await localDevices.removeScoped(accountId, yardId, id).catch((failure) => {
      if (failure.message !== 'local_device_not_found') throw failure
    })
    return
  }
  // It may have been taken off this phone before, when adding it had failed.
  for (const known of [id, cloudDeviceId]) {
    // The mark may stand under either the local or the cloud id, so both are looked up.
    if (isLocalDeviceRemoved(accountId, yardId, known)) forgetLocalDeviceRemoval(accountId, yardId, known)
  }
}
