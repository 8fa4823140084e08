// Taking devices out of the yard: those that the cloud knows from the cloud first and then from this phone.

import type { DeviceRemovalRequest, DeviceRemovalResult } from '../../cloud'
import { failureText } from '../../device-control'
import { boundCloudDeviceId, type LocalDevice } from '../../domain'
import { deletePhotos, forgetUnboundCredential, leftBy } from '../clean-up'
import type { DeviceHubOperations, RemoveDeviceOptions } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import { clearLeftovers } from './onboarding/onboarding'
import { finishMobileDeviceRemoval, removeMobileDeviceCloudFirst } from './removal-sequence'

type Operations = Pick<DeviceHubOperations, 'removeDevice' | 'removeCloudDevice' | 'forgetAccount'>

export function createRemovalOperations(hub: HubContext): Operations {
  const { runtime, cloud, inventory } = hub

  // Chooses the way by the device: a controller, or a device without a bound cloud id, goes
  // through removeLocalDevice, and everything else through removeCloudDevice.
  const removeListedDevice = hub.changingYard(async (visit, id: string, options: RemoveDeviceOptions) => {
    const device = hub.get().devices.find((listed) => listed.id === id)
    if (!device) throw new Error('local_device_not_found')
    const cloudDeviceId = device.kind === 'irrigation-controller' ? null : boundCloudDeviceId(device)
    if (!cloudDeviceId) return removeLocalDevice(hub, visit, device, options)

    const { confirmation = '', requestId = '', physicalRemovalConfirmed } = options
    // Checked before the cloud is asked, and it also narrows the value to what the request
    // requires. The two texts above fall back to empty strings, but this flag has no fallback.
    if (!physicalRemovalConfirmed) throw new Error('physical_removal_required')
    const { yardId } = visit.scope
    const request = { yardId, deviceId: cloudDeviceId, confirmation, physicalRemovalConfirmed, requestId }
    // Role, yard and cloud are checked over there, so they aren't repeated here.
    await hub.get().removeCloudDevice(request)
  })

  return {
    removeDevice: (deviceId, options = {}) => removeListedDevice(deviceId, options),

    removeCloudDevice: hub.inYard(async (visit, request, onRemoved) => {
      const { accountId, yardId, role } = visit.scope
      // These refusals come before the first wait and before anything is changed.
      if (role !== 'owner') throw new Error('device_removal_owner_required')
      if (request.yardId !== yardId) throw new Error('device_workspace_mismatch')
      if (!cloud.isConfigured()) throw new Error('cloud_device_removal_unavailable')
      // May be null, as the cloud can know a device that this phone doesn't. It is then removed
      // from the cloud, and the local steps have nothing to do.
      const device = await runtime.localDevices.findByCloudDeviceId(accountId, request.deviceId)
      // The lookup goes by account and not by yard, so it can find a device that this phone keeps
      // in another yard.
      if (device && device.yardId !== yardId) throw new Error('device_workspace_mismatch')
      // The last point at which a change of scope stops the removal. Once the cloud has removed
      // the device, nothing below confirms the visit again, since the rest must be done anyway.
      visit.confirm()

      const result = await removeFromCloud(hub, request)
      // Comes before the local steps, so that a list which still names the device can't bring it
      // back while they run. It uses the visit's scope, even if another yard is shown by now.
      inventory.markRemoved(visit.scope, request.deviceId)
      // Reads that began before the removal may still contain the device. If the yard has changed,
      // the reads under way aren't this visit's to drop.
      if (isSameYard(hub, visit)) inventory.dropReadsUnderWay()
      await finishCloudRemoval(hub, visit, { cloudDeviceId: request.deviceId, device, onRemoved })
      return result
    }),

    async forgetAccount(accountId) {
      // The records go first, and what they leave behind is cleared after them. Neither step needs
      // a yard visit, so this also works once the account is signed out.
      await runtime.localDevices.forgetAccount(accountId)
      await clearLeftovers(hub)
    },
  }
}

/**
 * Removes nothing by itself: it hands the facts about the device and one function for each step to
 * the removal sequence, which calls them.
 */
async function removeLocalDevice(
  hub: HubContext,
  visit: YardVisit,
  device: LocalDevice,
  { confirmation = '', requestId = '', physicalRemovalConfirmed }: RemoveDeviceOptions,
) {
  const { cloud, runtime, inventory } = hub
  const { accountId, yardId, role } = visit.scope
  const { id, kind, displayName: deviceName, cloudBindingStatus, cloudDeviceId } = device
  await removeMobileDeviceCloudFirst(
    {
      yardId,
      kind,
      cloudBindingStatus,
      cloudDeviceId,
      deviceName,
      role,
      confirmation,
      physicalRemovalConfirmed,
      requestId,
    },
    {
      removeCloud: cloud.isConfigured() ? cloud.client().devices.removal.remove : undefined,
      disconnectLocal: () => runtime.applicationService.disconnectDevice(visit.scope, id),
      // The device as it was before goes into leftBy together with the result, which yields the
      // credential and the photos still to be cleared up.
      removeLocal: async () => leftBy(device, await runtime.localDevices.removeScoped(accountId, yardId, id)),
      cleanupCredential: (alias) => forgetUnboundCredential(hub, alias),
      removePhoto: (path) => deletePhotos(hub, [path]),
      refresh: () => inventory.refreshAfterChange(device),
      assertScopeCurrent: visit.confirm,
    },
  )
}

async function removeFromCloud(
  { cloud }: HubContext,
  request: DeviceRemovalRequest,
): Promise<DeviceRemovalResult> {
  // An answer counts only if it repeats the yard and the device asked for and says 'removed'. One
  // for the device 'another' throws here, before anything on this phone is touched.
  const result = await cloud.client().devices.removal.remove(request)
  const { yardId, deviceId, status } = result
  if (yardId !== request.yardId || deviceId !== request.deviceId || status !== 'removed') {
    throw new Error('device_removal_identity_mismatch')
  }
  return result
}

/** The device is gone from the cloud for good: whatever fails from now on, the rest is done all the same. */
async function finishCloudRemoval(
  hub: HubContext,
  visit: YardVisit,
  {
    cloudDeviceId,
    device,
    onRemoved,
  }: { cloudDeviceId: string; device: LocalDevice | null; onRemoved?: () => Promise<void> },
) {
  const { runtime, inventory } = hub
  const { scope } = visit
  // Read before the local record goes, because purge needs it at the end. A failed read gives null
  // and doesn't stop the removal.
  const binding = device && (await runtime.localDevices.getBleBinding(device.id).catch(() => null))
  // Holds a failed local removal until all the other steps are done.
  let failure: unknown = null

  await finishMobileDeviceRemoval({
    async disconnectLocal() {
      if (device) await runtime.applicationService.disconnectDevice(scope, device.id)
    },
    async removeLocal() {
      // An error that escaped from here could keep the later steps from running, so it is caught
      // and, where it matters, remembered.
      try {
        if (device) {
          const { accountId, yardId } = scope
          return leftBy(device, await runtime.localDevices.removeScoped(accountId, yardId, device.id))
        }
      } catch (thrown) {
        // Somebody else has removed it: a refresh that noticed, for one.
        if (failureText(thrown) !== 'local_device_not_found') failure = thrown
      }
      // Reached without a local device or after a failure: no credential and no photos, so the
      // steps that follow have nothing to delete but still get a valid value.
      return { credentialAlias: null, photoPaths: [] }
    },
    cleanupCredential: (alias) => forgetUnboundCredential(hub, alias),
    removePhoto: (path) => deletePhotos(hub, [path]),
    async refresh() {
      // Even if onRemoved fails, the device is purged and the list refreshed, and only then does
      // the error go on.
      try {
        await onRemoved?.()
      } finally {
        // After a change of yard the store shows other devices, so there is nothing of this visit
        // to purge or refresh.
        if (isSameYard(hub, visit)) {
          inventory.purge({ scope, cloudDeviceId, device, binding })
          await inventory.refreshAtOnce()
        }
      }
    },
  })
  // Thrown last, so a caller can get 'storage_full' although the device is gone from the cloud and
  // from the list.
  if (failure) throw failure
}

/** The role may have changed. */
const isSameYard = ({ scopes }: HubContext, { scope }: YardVisit) => scopes.key() === scope.key
