import { boundCloudDeviceId, type LocalDevice } from '../../domain'
import { createQueue } from '../../platform/queue'
import type { DeviceMetadataPatch } from '../../storage/local-device-repository'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'

type Settings = Required<DeviceMetadataPatch>

export function createSettingsOperations(hub: HubContext): Pick<DeviceHubOperations, 'updateDevice'> {
  const { localDevices } = hub.runtime
  /** The cloud takes all settings at once: a change that doesn't know the one before would undo it. */
  const inTurn = createQueue()

  async function update(visit: YardVisit, deviceId: string, patch: DeviceMetadataPatch) {
    const { accountId, yardId } = visit.scope
    const device = await visit.after(localDevices.getScoped(accountId, yardId, deviceId))
    if (!device) throw new Error('local_device_not_found')
    const wanted = withPatch(device, patch)
    const cloudDeviceId = boundCloudDeviceId(device)
    const settings = cloudDeviceId ? await updateInCloud(hub, visit, cloudDeviceId, wanted) : wanted
    await visit.after(localDevices.updateMetadata(accountId, yardId, deviceId, settings))
    return device
  }

  return {
    updateDevice: hub.changingYard(async (visit, deviceId, patch) => {
      if (deviceId === hub.simulatedStrip.deviceId) return hub.simulatedStrip.updateMetadata(patch)
      const device = await inTurn(() => update(visit, deviceId, patch))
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
