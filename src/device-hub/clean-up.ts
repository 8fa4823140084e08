// What a removed device leaves behind outside the database. None of it may keep a removal from going on.

import { currentPhotoPath, devicePhotoFolder } from '../platform/stored-photo'
import type { LocalDeviceRemovalResult } from '../storage/remove-device'
import type { HubBase } from './hub-context'

type CleanUpBase = Pick<HubBase, 'runtime' | 'credentials' | 'files'>

export async function cleanUpAfterRemoval(
  hub: CleanUpBase,
  { credentialAlias, photoPaths }: LocalDeviceRemovalResult,
) {
  if (credentialAlias) await forgetUnboundCredential(hub, credentialAlias)
  await deletePhotos(hub, photoPaths)
}

/** Devices may share a PIN: it goes with the last of them. */
export async function forgetUnboundCredential({ runtime, credentials }: CleanUpBase, alias: string) {
  try {
    if (!(await runtime.localDevices.isCredentialAliasBound(alias))) await credentials.remove(alias)
  } catch {}
}

/** With the device's whole folder: photos that were replaced, or never saved, are in no record. */
export const withPhotoFolder = (
  deviceId: string,
  removed: LocalDeviceRemovalResult,
): LocalDeviceRemovalResult => ({
  ...removed,
  photoPaths: [...removed.photoPaths, devicePhotoFolder(deviceId)],
})

export async function deletePhotos({ files }: Pick<HubBase, 'files'>, paths: readonly string[]) {
  await Promise.allSettled(paths.map((path) => files.remove(currentPhotoPath(path))))
}
