import type { LocalDevice } from '../../../domain'
import type { DeviceMetadataPatch } from '../../../storage/local-device-repository'
import { errorWords } from '../control/human-error'

/** What the user has changed and not saved yet. Everything else stays as the device has it. */
export type StripEdits = { name?: string; areaId?: string | null; homeVisible?: boolean }

export function stripForm(
  device: Pick<LocalDevice, 'displayName' | 'areaId' | 'homeVisible'>,
  edits: StripEdits,
): Required<StripEdits> {
  const { displayName: name, areaId, homeVisible } = device
  return { name, areaId, homeVisible, ...edits }
}

export const metadataOf = ({ name, areaId, homeVisible }: Required<StripEdits>): DeviceMetadataPatch => ({
  displayName: name.trim(),
  areaId,
  homeVisible,
})

/** Of the 32 that there are; the bitmap may have been stored as a negative number. */
export function sceneCount(bitmap: number): number {
  let count = 0
  for (let rest = bitmap >>> 0; rest > 0; rest >>>= 1) count += rest & 1
  return count
}

/** What went wrong with a strip's settings, in the user's words. */
export const humanError = errorWords([
  ['topology_revision', 'light.settings.errRevision'],
  ['timeout', 'light.settings.errTimeout'],
  ['forbidden', 'light.errGuest'],
])
