import { MULTI_CHANNEL_CONTROLLER_DRIVER_ID, type MultiChannelController } from '../../cloud-control'
import { failureText } from '../../device-control'
import { isLocalDeviceRemoved } from '../../storage/local-device-removals'
import type { ControllersSurroundings } from './surroundings'

/** Stores a controller whose details are known on this phone, where the device hub looks it up for its commands. */
export async function storeOnPhone(
  localDevices: ControllersSurroundings['localDevices'],
  { accountId, yardId }: { accountId: string; yardId: string },
  { id, name, model, areaId, homeVisible, cloud }: MultiChannelController,
) {
  if (!cloud) return
  const stored = await localDevices.syncCloudDevice({
    deviceId: id,
    cloudBound: true,
    accountId,
    yardId,
    areaId,
    kind: 'multi-channel-controller',
    driverId: MULTI_CHANNEL_CONTROLLER_DRIVER_ID,
    model,
    displayName: name,
    homeVisible,
    capabilities: { routes: ['cloud'], control: cloud.control },
  })
  if (!isLocalDeviceRemoved(accountId, yardId, id)) return
  // It was removed while it was being written.
  await localDevices.removeScoped(accountId, yardId, stored.id).catch((failure) => {
    if (failureText(failure) !== 'local_device_not_found') throw failure
  })
}
