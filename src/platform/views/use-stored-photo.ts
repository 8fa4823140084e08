import { currentPhotoPath } from '../stored-photo'

/** The address with which an `Image` shows a stored photo. null without one, and until a browser has read it. */
export type UseStoredPhoto = (storedPath: string | null) => string | null

export const useStoredPhoto: UseStoredPhoto = (storedPath) =>
  storedPath === null ? null : currentPhotoPath(storedPath)
