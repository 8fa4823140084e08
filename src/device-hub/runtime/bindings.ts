// Under which name each way to a device knows it. Devices are looked up by their id alone: the application service has
// checked by then that the device is in the user's yard.

import { type BleAdvertisement, emptyAdvertisement } from '../../ble'
import {
  type ControllerCloudBinding,
  type LightCloudBinding,
  MULTI_CHANNEL_CONTROLLER_DRIVER_ID,
} from '../../cloud-control'
import { boundCloudDeviceId, type LocalDevice } from '../../domain'
import {
  type AdvertisedTidroDevice,
  DEVICE_CAPABILITIES,
  isTidroModel,
  lastDownloadedProgram,
  type TidroChannelCount,
  type TidroRepository,
  type TidroSessionTarget,
} from '../../irrigation'
import { steadyNow } from '../../platform/clock'
import type { LocalDeviceRepository } from '../../storage/local-device-repository'
import type { CloudPresence } from '../hub'

/**
 * Only the lookups needed here. The presence map is read anew at each call, so later changes to it
 * count without creating the resolvers again.
 */
type Sources = {
  localDevices: Pick<LocalDeviceRepository, 'getById' | 'getBleBinding'>
  tidroData: Pick<TidroRepository, 'getSettings' | 'listConfirmedPrograms'>
  cloudPresenceByDeviceId: ReadonlyMap<string, CloudPresence>
}

/**
 * Each resolver loads the device afresh and answers null where it is of another kind or has no
 * such way to it. Callers can thus try a way without knowing the device first. Nothing is kept
 * between calls, so a changed binding counts from the next one on.
 */
export function createBindingResolvers({ localDevices, tidroData, cloudPresenceByDeviceId }: Sources) {
  async function locatorOf(deviceId: string): Promise<string | null> {
    const binding = await localDevices.getBleBinding(deviceId)
    // A locator that is empty counts as none, so callers have to check for null only.
    return binding?.peripheralLocator || null
  }

  return {
    async lightBle(deviceId: string): Promise<{ peripheralId: string } | null> {
      const device = await localDevices.getById(deviceId)
      // Covers a device that isn't found as well, since its kind is then undefined.
      if (device?.kind !== 'light-strip') return null
      const peripheralId = await locatorOf(deviceId)
      return peripheralId === null ? null : { peripheralId }
    },

    async lightCloud(localDeviceId: string): Promise<LightCloudBinding | null> {
      const device = await localDevices.getById(localDeviceId)
      const cloudDeviceId = boundCloudDeviceId(device)
      if (device?.kind !== 'light-strip' || cloudDeviceId === null) return null
      const { accountId, yardId } = device
      // The map goes by the cloud's id, not the local one. A strip without an entry is 'unknown',
      // which is not the same as being offline.
      const presence = cloudPresenceByDeviceId.get(cloudDeviceId) ?? 'unknown'
      return { accountId, localDeviceId, cloudDeviceId, yardId, presence }
    },

    async controllerCloud(localDeviceId: string): Promise<ControllerCloudBinding | null> {
      const device = await localDevices.getById(localDeviceId)
      const cloudDeviceId = boundCloudDeviceId(device)
      // The kind alone isn't enough: a controller of the same kind with another driver gets null.
      const isController =
        device?.kind === 'multi-channel-controller' && device.driverId === MULTI_CHANNEL_CONTROLLER_DRIVER_ID
      return isController && cloudDeviceId !== null
        ? { localDeviceId, cloudDeviceId, yardId: device.yardId }
        : null
    },

    async tidro(localDeviceId: string): Promise<TidroSessionTarget | null> {
      const device = await localDevices.getById(localDeviceId)
      if (device?.kind !== 'irrigation-controller') return null
      const locator = await locatorOf(localDeviceId)
      // Checked before the controller's own details are read, so one without a locator gives null
      // even where those details would make the next step throw.
      if (locator === null) return null
      // Throws on an unsupported model or channel count. Null is kept for a controller that can't
      // be reached this way at all.
      const advertised = advertisedFromLocalDevice(device)
      return {
        localDeviceId,
        peripheral: unheardPeripheral(locator, advertised.advertisedName),
        advertised,
        hardwareId: device.hardwareId,
        cachedSettings: await tidroData.getSettings(localDeviceId),
        knownProgram: lastDownloadedProgram(await tidroData.listConfirmedPrograms(localDeviceId)),
      }
    },
  }
}

/**
 * Stands in for an advertisement when the controller is addressed by its stored locator, without
 * having been heard in a scan. It carries the present steady time and the stored name in both name
 * fields.
 */
const unheardPeripheral = (peripheralId: string, name: string): BleAdvertisement => ({
  ...emptyAdvertisement(peripheralId, steadyNow()),
  name,
  localName: name,
})

/**
 * Typed as unknown so that `includes` takes a value of any type, while `satisfies` still holds the
 * entries to the allowed counts.
 */
const channelCounts: readonly unknown[] = [1, 2, 4, 8] satisfies TidroChannelCount[]

/** What the controller said of itself when it was added. */
function advertisedFromLocalDevice({ model, capabilities }: LocalDevice): AdvertisedTidroDevice {
  // Has to come first: the default channel count below is looked up by model.
  if (!isTidroModel(model)) throw new Error('tidro_model_unsupported')
  // A failing phone may have lost the controller's own words.
  const {
    channelCount = DEVICE_CAPABILITIES[model].channelCount,
    firmwareVersion,
    advertisedName,
  } = capabilities
  // The default steps in only for undefined. A stored 4 passes, whereas 3, null or the text '4' is
  // refused, as `includes` doesn't convert types. That is what makes the cast below hold.
  if (!channelCounts.includes(channelCount)) throw new Error('tidro_channel_count_invalid')
  // A missing name or firmware version doesn't stop the session: the model serves as the name, and
  // the version is left empty.
  return {
    model,
    channelCount: channelCount as TidroChannelCount,
    firmwareVersion: typeof firmwareVersion === 'string' ? firmwareVersion : '',
    advertisedName: typeof advertisedName === 'string' ? advertisedName : model,
  }
}
