// PINs and photos lie outside the database, and leave the phone with the last device that they belong to. None of it may
// keep a removal from going on: what stays behind, as when the app ends meanwhile, is forgotten at the next start.

import type { LocalDevice } from '../domain'
import { currentPhotoPath, devicePhotoFolder, photoFolder } from '../platform/stored-photo'
import type { LocalDeviceRemovalResult } from '../storage/remove-device'
import type { HubBase } from './hub-context'
import { stableCredentialAlias } from './runtime/credential-store'

type CleanUpBase = Pick<HubBase, 'runtime' | 'credentials' | 'files'>

/** All that the device leaves behind, whatever its record tells. */
export const leftBy = (
  { id, hardwareId }: Pick<LocalDevice, 'id' | 'hardwareId'>,
  { credentialAlias, photoPaths }: LocalDeviceRemovalResult,
): LocalDeviceRemovalResult => ({
  // Where the answer to a change of the PIN was lost, the record doesn't tell of it.
  credentialAlias: hardwareId ? stableCredentialAlias(hardwareId) : credentialAlias,
  // Photos that were replaced, or never saved, are in no record.
  photoPaths: [...photoPaths, devicePhotoFolder(id)],
})

export async function cleanUpAfterRemoval(
  hub: CleanUpBase,
  { credentialAlias, photoPaths }: LocalDeviceRemovalResult,
) {
  if (credentialAlias) await forgetUnboundCredential(hub, credentialAlias)
  await deletePhotos(hub, photoPaths)
}

/** Several accounts on this phone may have the controller: its PIN goes with the last of them. */
export async function forgetUnboundCredential({ runtime, credentials }: CleanUpBase, alias: string) {
  const { localDevices } = runtime
  try {
    const isInUse =
      (await localDevices.isCredentialAliasBound(alias)) || (await localDevices.isHardwareIdStored(alias))
    if (!isInUse) await credentials.remove(alias)
  } catch {}
}

export async function deletePhotos({ files }: Pick<HubBase, 'files'>, paths: readonly string[]) {
  await Promise.allSettled(paths.map((path) => files.remove(currentPhotoPath(path))))
}

/** Nobody may add a device meanwhile: its PIN is stored before the device is. */
export async function forgetLeftovers(hub: CleanUpBase) {
  const { runtime, credentials, files } = hub
  for (const alias of await credentials.list().catch(() => [])) await forgetUnboundCredential(hub, alias)

  // Without any photo there is no folder. It's read first, so that a device that is added now keeps its photos.
  const names = await files.list(photoFolder()).catch(() => [])
  const folders = new Set((await runtime.localDevices.listIds()).map((id) => devicePhotoFolder(id)))
  const strayFolders = names.map((name) => `${photoFolder()}/${name}`).filter((path) => !folders.has(path))
  await deletePhotos(hub, strayFolders)
}
