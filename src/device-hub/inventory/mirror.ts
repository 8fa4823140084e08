import type { CloudDeviceListItem } from '../../cloud'
import { MULTI_CHANNEL_CONTROLLER_DRIVER_ID } from '../../cloud-control'
import { LIGHT_STRIP_DRIVER_ID, type WorkspaceScope } from '../../device-control'
import { tx } from '../../i18n'
import { forgetLocalDeviceRemoval, isLocalDeviceRemoved } from '../../storage/local-device-removals'
import type { LocalDeviceRepository } from '../../storage/local-device-repository'

/** Keeps a device of the cloud on this phone, where commands look for it. Other kinds than these two aren't kept. */
export async function mirrorCloudDevice(
  localDevices: LocalDeviceRepository,
  { accountId, yardId }: WorkspaceScope,
  { deviceId, cloudBound, areaId, kind, name, runtimeDisplayName, productKey }: CloudDeviceListItem,
  wasRemovedMeanwhile: () => boolean,
) {
  if (kind !== 'light-strip' && kind !== 'multi-channel-controller') return
  const isController = kind === 'multi-channel-controller'
  const saved = await localDevices.syncCloudDevice({
    deviceId,
    cloudBound,
    accountId,
    yardId,
    areaId,
    kind,
    driverId: isController ? MULTI_CHANNEL_CONTROLLER_DRIVER_ID : LIGHT_STRIP_DRIVER_ID,
    model: runtimeDisplayName ?? productKey ?? (isController ? '三路控制器' : tx('management.yardStrip')),
    displayName: name,
    ...(isController && { capabilities: { routes: ['cloud'] } }),
  })

  if (wasRemovedMeanwhile()) {
    await localDevices.removeScoped(accountId, yardId, saved.id).catch((failure) => {
      if (failure.message !== 'local_device_not_found') throw failure
    })
    return
  }
  // It may have been taken off this phone before, when adding it had failed.
  for (const id of [saved.id, deviceId]) {
    if (isLocalDeviceRemoved(accountId, yardId, id)) forgetLocalDeviceRemoval(accountId, yardId, id)
  }
}
