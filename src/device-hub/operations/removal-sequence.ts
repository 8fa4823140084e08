// The order in which a device is removed, with the steps given by the caller.

import type { DeviceRemovalRequest } from '../../cloud'
import { can } from '../../device-control'
import type { LocalDevice, YardRole } from '../../domain'
import type { LocalDeviceRemovalResult } from '../../storage/remove-device'

/**
 * What finishing needs. Whoever has already dealt with the cloud and the user's rights can pass
 * just these.
 */
type DeviceRemovalSteps = {
  disconnectLocal(): Promise<void>
  removeLocal(): Promise<LocalDeviceRemovalResult>
  cleanupCredential(alias: string): Promise<void>
  removePhoto(path: string): Promise<void>
  refresh(): Promise<void>
}

type CloudFirstRemovalSteps = DeviceRemovalSteps & {
  /** Left out where there is no cloud. */
  removeCloud?(request: DeviceRemovalRequest): Promise<unknown>
  assertScopeCurrent(): void
}

type DeviceRemovalInput = Pick<LocalDevice, 'yardId' | 'kind' | 'cloudBindingStatus' | 'cloudDeviceId'> & {
  deviceName: string
  role: YardRole
  /** The device's name as the user typed it. */
  confirmation: string
  physicalRemovalConfirmed?: boolean
  requestId: string
}

/**
 * Removes the device from the cloud first where that applies. If this fails, the error goes to the
 * caller and the phone still has the device, so the removal can be tried again.
 */
export async function removeMobileDeviceCloudFirst(
  input: DeviceRemovalInput,
  steps: CloudFirstRemovalSteps,
): Promise<void> {
  // Anything else, such as an irrigation controller or a strip that isn't bound, is removed from
  // the phone alone, for which the right to control devices is enough.
  if (input.kind === 'light-strip' && input.cloudBindingStatus === 'bound') {
    await removeFromCloud(input, steps)
  } else {
    if (!can(input.role, 'device.control')) throw new Error('guest_read_only')
    steps.assertScopeCurrent()
  }
  await finishMobileDeviceRemoval(steps)
}

/** Only a failure to remove the device itself, or to refresh, counts. */
export async function finishMobileDeviceRemoval(steps: DeviceRemovalSteps): Promise<void> {
  // A device that is out of reach can't be disconnected properly, and must still be removable.
  await steps.disconnectLocal().catch(() => {})
  const { credentialAlias, photoPaths } = await steps.removeLocal()
  // The alias and the photo paths come from the local removal, so cleaning up can't start before
  // it. If the removal fails, the device keeps its credential and photos.
  if (credentialAlias) await steps.cleanupCredential(credentialAlias).catch(() => {})
  await Promise.allSettled(photoPaths.map((path) => steps.removePhoto(path)))
  await steps.refresh()
}

/**
 * The name must match exactly: for "Porch", neither "porch" nor "Porch " will do.
 */
export const canSubmitCloudDeviceRemoval = ({
  removing,
  deviceName,
  confirmation,
  physicalRemovalConfirmed,
  requestId,
}: {
  removing: boolean
  deviceName: string
  confirmation: string
  physicalRemovalConfirmed: boolean
  requestId: string
}): boolean => !removing && confirmation === deviceName && physicalRemovalConfirmed && requestId !== ''

/**
 * Checks everything before the one call to the cloud, so a request that breaks a rule never leaves
 * the phone.
 */
async function removeFromCloud(
  { yardId, role, deviceName, confirmation, physicalRemovalConfirmed, ...input }: DeviceRemovalInput,
  { removeCloud }: CloudFirstRemovalSteps,
) {
  // An id of blanks becomes empty and is refused like a missing one.
  const deviceId = input.cloudDeviceId?.trim()
  const requestId = input.requestId.trim()
  if (role !== 'owner') throw new Error('device_removal_owner_required')
  if (!deviceId) throw new Error('cloud_device_id_required')
  if (!removeCloud) throw new Error('cloud_device_removal_unavailable')
  if (!physicalRemovalConfirmed) throw new Error('physical_removal_required')
  if (!requestId) throw new Error('request_id_required')
  if (confirmation !== deviceName) throw new Error('confirmation_mismatch')
  await removeCloud({ yardId, deviceId, confirmation, physicalRemovalConfirmed, requestId })
}
