/*
 * Reads and changes a device's name, area and place on the home screen, in the cloud where the
 * device is bound to it and otherwise on the phone alone. A change is checked, waits its turn
 * behind earlier ones for the same device, and is filled up with the newest settings. It goes to
 * the cloud first and then into the local repository, and at last the inventory shows it. Answers
 * pass through the visit's `after`, which ties them to the yard they were asked for.
 */
import { type CloudDeviceSettings, sendWithArea } from '../../cloud'
import { boundCloudDeviceId, type LocalDevice } from '../../domain'
import { createQueues } from '../../platform/queue'
import type { DeviceMetadataPatch } from '../../storage/local-device-repository'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import { noteLoss } from './note-loss'

/**
 * All three are present here; an area of null is a value too and means no area.
 */
type Settings = Required<DeviceMetadataPatch>

type Operations = Pick<DeviceHubOperations, 'readDeviceSettings' | 'updateDevice'>

export function createSettingsOperations(hub: HubContext): Operations {
  const { localDevices } = hub.runtime
  /** The cloud takes all settings of a device at once: a change that doesn't know the one before would undo it. */
  const queueOf = createQueues()

  async function findDevice({ scope, after }: YardVisit, deviceId: string): Promise<LocalDevice> {
    const device = await after(localDevices.getScoped(scope.accountId, scope.yardId, deviceId))
    if (!device) throw new Error('local_device_not_found')
    return device
  }

  /** Also what others have changed since this phone has read it. */
  async function readNewest(visit: YardVisit, device: LocalDevice): Promise<Settings> {
    const cloudDeviceId = boundCloudDeviceId(device)
    if (!cloudDeviceId) return settingsOf(device)
    // Each phone chooses for itself what its home shows.
    return { ...(await readInCloud(hub, visit, cloudDeviceId)), homeVisible: device.homeVisible }
  }

  async function update(visit: YardVisit, deviceId: string, patch: DeviceMetadataPatch) {
    const device = await findDevice(visit, deviceId)
    const cloudDeviceId = boundCloudDeviceId(device)
    // Devices that only the phone knows have no owner to ask for, so members may change them.
    if (cloudDeviceId) demandOwner(hub, visit)
    // A full patch saves the read. Otherwise the patch wins over what was read: with 'Pergola' in
    // the cloud and a patch of only an area, 'Pergola' is sent along with the new area.
    const wanted = isWhole(patch) ? patch : { ...(await readNewest(visit, device)), ...patch }
    // The cloud comes first: if it refuses, the error ends the update here and the phone keeps its
    // old settings. What gets stored is the cloud's answer, which may differ from what was wanted.
    const settings = cloudDeviceId ? await updateInCloud(hub, visit, cloudDeviceId, wanted) : wanted
    await visit.after(
      localDevices.updateMetadata(visit.scope.accountId, visit.scope.yardId, deviceId, settings),
    )
  }

  return {
    readDeviceSettings: hub.changingYard(async (visit, deviceId) =>
      readNewest(visit, await findDevice(visit, deviceId)),
    ),

    updateDevice: hub.changingYard(async (visit, deviceId, patch) => {
      // Done before queueing, so a blank name is refused at once and doesn't wait for earlier
      // changes.
      const wanted = withoutBlanks(patch)
      // The read belongs inside the turn as well. Read outside, two changes could start from the
      // same settings, and the later one would send back the old value of the other's.
      await queueOf(deviceId)(() => update(visit, deviceId, wanted))
      await hub.inventory.showChange()
    }),
  }
}

function withoutBlanks({ displayName, ...others }: DeviceMetadataPatch): DeviceMetadataPatch {
  // Drops a key that is there but undefined; spread over the settings read, it would wipe out the
  // name.
  if (displayName === undefined) return others
  if (!displayName.trim()) throw new Error('device_name_required')
  return { displayName: displayName.trim(), ...others }
}

/**
 * Only undefined counts as missing. An area of null and a false `homeVisible` are choices and make
 * the patch no less whole.
 */
const isWhole = (patch: DeviceMetadataPatch): patch is Settings =>
  patch.displayName !== undefined && patch.areaId !== undefined && patch.homeVisible !== undefined

/**
 * Picks the three settings out of a whole device, so its other fields don't travel along.
 */
const settingsOf = ({ displayName, areaId, homeVisible }: Settings): Settings => ({
  displayName,
  areaId,
  homeVisible,
})

const taken = ({ name, areaId, visible }: CloudDeviceSettings): Settings => ({
  displayName: name,
  areaId,
  homeVisible: visible,
})

function demandOwner({ cloud }: HubContext, { scope }: YardVisit) {
  // The role is checked first: a member is told about ownership even where no cloud is set up.
  if (scope.role !== 'owner') throw new Error('device_settings_owner_required')
  if (!cloud.isConfigured()) throw new Error('device_settings_unavailable')
}

async function readInCloud(hub: HubContext, visit: YardVisit, deviceId: string): Promise<Settings> {
  const { settings } = hub.cloud.client().devices
  const { yardId } = visit.scope
  const answer = settings.get({ yardId, deviceId, requestId: hub.createRequestId() })
  // `noteLoss` is attached to the request itself, so it gets the cloud's own failure before the
  // visit has a say.
  return taken(await visit.after(answer.catch(noteLoss(hub))))
}

/** Gives the settings as the cloud took them. */
async function updateInCloud(
  hub: HubContext,
  visit: YardVisit,
  deviceId: string,
  { displayName, areaId, homeVisible }: Settings,
): Promise<Settings> {
  const { yardId } = visit.scope
  const wanted = { deviceId, yardId, name: displayName, areaId, visible: homeVisible }
  const { settings } = hub.cloud.client().devices
  // The request is built from these five fields and a fresh id, with the phone's `homeVisible`
  // sent as `visible`.
  const answer = sendWithArea({ ...wanted, requestId: hub.createRequestId() }, settings.update)
  return taken(await visit.after(answer.catch(noteLoss(hub))))
}
