/*
 * Binds a strip in the cloud first and then makes it known here: in the hub's state by a
 * provisional item, and in the local store by mirroring that item. The two halves fail
 * differently. Until the cloud's answer is checked, a failure rejects; after that the binding
 * stands, and a failed local save is reported beside it.
 */
import {
  bindLightStrip,
  type CloudDeviceListItem,
  type LightStripBindRequest,
  type LightStripCloudBinding,
} from '../../../cloud'
import { failureText } from '../../../device-control'
import { lightStripProductKey } from '../../../domain'
import type { HubContext, YardVisit } from '../../hub-context'

/** Binds a strip to the yard in the cloud, and stores it on this phone without having met it. */
export async function bindCloudLightStrip(
  hub: HubContext,
  visit: YardVisit,
  request: LightStripBindRequest,
  productName: string | null = null,
): Promise<{ binding: LightStripCloudBinding; localDeviceId: string | null }> {
  const { cloud, inventory } = hub
  const { scope } = visit
  if (request.yardId !== scope.yardId) throw new Error('cloud_binding_workspace_mismatch')
  if (!cloud.isConfigured()) throw new Error('cloud_onboarding_unavailable')
  const binding = await visit.after(bindLightStrip(cloud.client().devices, request))
  // The answer must name the yard and the thing that were asked for, and say that it is bound,
  // before anything is changed here.
  const isMeant = binding.yardId === scope.yardId && binding.thingId === request.thingId && binding.cloudBound
  if (!isMeant) throw new Error('cloud_binding_identity_mismatch')

  // A list that was read before would hide the strip again.
  inventory.dropReadsUnderWay()
  inventory.forgetRemoval(scope, binding.deviceId)
  const item = provisionalItem(binding, request.macAddress, productName)
  // Removes an older entry of the same strip, so that binding it again doesn't list it twice.
  const others = hub.get().cloudDevices.filter(({ deviceId }) => deviceId !== binding.deviceId)
  hub.set({ cloudDevices: [item, ...others] })
  try {
    return { binding, localDeviceId: await storeHere(hub, visit, item) }
  } catch (failure) {
    // Comes first, so that if it throws, the error isn't written to the hub's state.
    visit.confirm()
    hub.set({ error: failureText(failure) })
    // The strip is bound in the cloud all the same, so the caller gets the binding, and null tells
    // that it isn't stored here.
    return { binding, localDeviceId: null }
  }
}

/** Stands for the strip until the cloud lists it. */
const provisionalItem = (
  { deviceId, yardId, areaId, name, bindingId, thingId }: LightStripCloudBinding,
  macAddress: string,
  productName: string | null,
): CloudDeviceListItem => ({
  deviceId,
  yardId,
  areaId,
  name,
  bindingId,
  thingId,
  macAddress,
  kind: 'light-strip',
  cloudBound: true,
  productKey: lightStripProductKey,
  runtimeDisplayName: productName,
  connectionStatus: 'unknown',
  reachable: null,
  connectorState: null,
  lastSeenAt: null,
  stateVersion: null,
  onOff: [],
  runtimeUpdatedAt: null,
  warnings: [],
})

async function storeHere(
  { runtime, inventory }: HubContext,
  visit: YardVisit,
  item: CloudDeviceListItem,
): Promise<string> {
  // Mirroring doesn't return the local id, so the device is looked up by its cloud id afterwards.
  await visit.after(inventory.mirrorCloudDevices(visit, [item]))
  const { accountId } = visit.scope
  const device = await visit.after(runtime.localDevices.findByCloudDeviceId(accountId, item.deviceId))
  if (!device) throw new Error('local_device_save_failed')
  await visit.after(inventory.reloadLocalDevices(visit))
  return device.id
}
