import { userErrorMessage } from '../../../cloud'
import type { LocalDevice } from '../../../domain'
import { type MessageKey, tx } from '../../../i18n'
import type { DeviceMetadataPatch } from '../../../storage/local-device-repository'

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

const texts: readonly (readonly [part: string, key: MessageKey])[] = [
  ['topology_revision', 'light.settings.errRevision'],
  ['timeout', 'light.settings.errTimeout'],
  ['forbidden', 'light.errGuest'],
]

/** What went wrong with a strip's settings, in the user's words. */
export function humanError(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  const key = texts.find(([part]) => message.includes(part))?.[1]
  return key ? tx(key) : userErrorMessage(error)
}
