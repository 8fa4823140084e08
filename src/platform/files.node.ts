import { mkdirSync, mkdtempSync } from 'node:fs'
import { access, appendFile, copyFile, mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Files } from './files'

export type * from './files'

/** Files below a folder of their own. */
export function createFiles(folder = mkdtempSync(join(tmpdir(), 'garden-files-'))): Files {
  const documentsFolder = join(folder, 'documents')
  const cacheFolder = join(folder, 'cache')
  for (const path of [documentsFolder, cacheFolder]) mkdirSync(path, { recursive: true })
  return {
    documentsFolder,
    cacheFolder,
    exists: (path) =>
      access(path).then(
        () => true,
        () => false,
      ),
    makeFolder: async (path) => void (await mkdir(path, { recursive: true })),
    list: (path) => readdir(path),
    async stat(path) {
      const info = await stat(path)
      return { bytes: info.size, modifiedAt: Math.round(info.mtimeMs) }
    },
    read: (path) => readFile(path, 'utf8'),
    write: (path, content) => writeFile(path, content),
    append: (path, text) => appendFile(path, text),
    copy: (source, path) => copyFile(source, path),
    remove: (path) => rm(path, { recursive: true }),
  }
}

export const files = createFiles()
