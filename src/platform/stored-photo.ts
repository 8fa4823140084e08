import { files } from './files'

/**
 * Where a stored photo is today. iOS gives the app another documents folder with each update, so a path into the old one
 * leads to the same place in the new one. What isn't in the app's own folder ("content://…") stays as it is.
 */
export function currentPhotoPath(storedPath: string, documentsFolder = files.documentsFolder): string {
  if (storedPath.startsWith('content://')) return storedPath
  const ownPart = /\/(tidro\/[^/]+\/zones\/[^/]+)$/.exec(storedPath)?.[1]
  if (ownPart) return `${documentsFolder}/${ownPart}`
  const isAddress = storedPath.startsWith('file://') || !documentsFolder.startsWith('file://')
  return isAddress ? storedPath : `file://${storedPath}`
}

/** Holds a folder for each irrigation controller. */
export const photoFolder = (documentsFolder = files.documentsFolder) => `${documentsFolder}/tidro`

/** Holds every photo of one irrigation controller, also those that were replaced. */
export const devicePhotoFolder = (deviceId: string, documentsFolder = files.documentsFolder) =>
  `${photoFolder(documentsFolder)}/${deviceId.replace(/[^\w-]/g, '_')}`

/** The form in which a path of `files` is stored: plain, without "file://". */
export const storedPhotoPath = (path: string) => path.replace(/^file:\/\//, '')
