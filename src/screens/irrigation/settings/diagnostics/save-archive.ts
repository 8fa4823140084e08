import { tx } from '../../../../i18n'
import { type Downloads, downloads as platformDownloads } from '../../../../platform/downloads'
import { type Files, files as platformFiles } from '../../../../platform/files'

type ArchiveToSave = { archive: Uint8Array; fileName: string }

type Places = {
  files: Pick<Files, 'documentsFolder' | 'cacheFolder' | 'makeFolder' | 'write' | 'remove'>
  downloads: Downloads | null
}

/** Puts the archive where its user finds it. Gives the way there, in the words of the phone's own file app. */
export async function saveTidroDiagnosticArchive(
  { archive, fileName }: ArchiveToSave,
  { files, downloads }: Places = { files: platformFiles, downloads: platformDownloads },
): Promise<{ fileName: string; displayPath: string }> {
  if (!downloads) {
    const folder = `${files.documentsFolder}/TIDRO-Diagnostics`
    await files.makeFolder(folder)
    await files.write(`${folder}/${fileName}`, archive)
    return { fileName, displayPath: tx('tidro.diag.inFiles', { fileName }) }
  }

  const path = `${files.cacheFolder}/${fileName}`
  try {
    await files.write(path, archive)
    await downloads.add(path, fileName)
  } finally {
    // What can't be removed here goes with the rest of the cache.
    await files.remove(path).catch(() => {})
  }
  return { fileName, displayPath: tx('tidro.diag.inDownloads', { fileName }) }
}
