import type { DeviceHub } from '../../../device-hub'
import type { LocalDevice } from '../../../domain'
import type { SharedFields } from '../../shared-fields'
import { errorWords } from '../control/human-error'

/** Of the 32 that there are; the bitmap may have been stored as a negative number. */
export function sceneCount(bitmap: number): number {
  let count = 0
  for (let rest = bitmap >>> 0; rest > 0; rest >>>= 1) count += rest & 1
  return count
}

type StripBasics = Pick<LocalDevice, 'displayName' | 'areaId' | 'homeVisible'>

/** How its editor reads and saves what a strip is called and where it belongs. */
export const sharedStripBasics = (
  { id, displayName, areaId, homeVisible }: LocalDevice,
  hub: Pick<DeviceHub, 'readDeviceSettings' | 'updateDevice'>,
): SharedFields<StripBasics> => ({
  stored: { displayName, areaId, homeVisible },
  readNewest: () => hub.readDeviceSettings(id),
  send: (form) => hub.updateDevice(id, form),
  canSave: (form) => form.displayName.trim() !== '',
})

/** What went wrong with a strip's settings, in the user's words. */
export const settingsErrorText = errorWords([
  ['topology_revision', 'light.settings.errRevision'],
  ['timeout', 'light.settings.errTimeout'],
  ['forbidden', 'light.errGuest'],
])
