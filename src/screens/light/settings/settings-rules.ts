import { errorWords } from '../control/human-error'

/** Of the 32 that there are; the bitmap may have been stored as a negative number. */
export function sceneCount(bitmap: number): number {
  let count = 0
  for (let rest = bitmap >>> 0; rest > 0; rest >>>= 1) count += rest & 1
  return count
}

/** What went wrong with a strip's settings, in the user's words. */
export const settingsErrorText = errorWords([
  ['topology_revision', 'light.settings.errRevision'],
  ['timeout', 'light.settings.errTimeout'],
  ['forbidden', 'light.errGuest'],
])
