import { boundCloudDeviceId, type LocalDevice } from '../../domain'
import type { DeviceMetadataPatch } from '../../storage/local-device-repository'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'

type Settings = Required<DeviceMetadataPatch>

export function createSettingsOperations(hub: HubContext): Pick<DeviceHubOperations, 'updateDevice'> {
  return {
    updateDevice: hub.changingYard(async (visit, deviceId, patch) => {
      if (deviceId === hub.simulatedStrip.deviceId) return hub.simulatedStrip.updateMetadata(patch)
      const device = hub.get().devices.find(({ id }) => id === deviceId)
      if (!device) throw new Error('local_device_not_found')

      const wanted = withPatch(device, patch)
      const cloudDeviceId = boundCloudDeviceId(device)
      const settings = cloudDeviceId ? await updateInCloud(hub, visit, cloudDeviceId, wanted) : wanted
      const { accountId, yardId } = visit.scope
      await visit.after(hub.runtime.localDevices.updateMetadata(accountId, yardId, deviceId, settings))
      await hub.inventory.refreshAfterChange(device)
    }),
  }
}

function withPatch(device: LocalDevice, patch: DeviceMetadataPatch): Settings {
  const { displayName = device.displayName, homeVisible = device.homeVisible, areaId = device.areaId } = patch
  if (!displayName.trim()) throw new Error('device_name_required')
  return { displayName: displayName.trim(), areaId, homeVisible }
}

/** Gives the settings as the cloud took them. */
async function updateInCloud(
  { cloud, createRequestId }: HubContext,
  visit: YardVisit,
  deviceId: string,
  { displayName, areaId, homeVisible }: Settings,
): Promise<Settings> {
  const { role, yardId } = visit.scope
  if (role !== 'owner') throw new Error('device_settings_owner_required')
  if (!cloud.isConfigured()) throw new Error('device_settings_unavailable')
  const wanted = { deviceId, yardId, name: displayName, areaId, visible: homeVisible }
  const { settings } = cloud.client().devices
  const taken = await visit.after(settings.update({ ...wanted, requestId: createRequestId() }))
  return { displayName: taken.name, areaId: taken.areaId, homeVisible: taken.visible }
}
