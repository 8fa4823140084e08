import { Directory, File, Paths } from 'expo-file-system'

/** Files by path. Paths start with one of the two folders and go on with "/". Failures reject. */
export type Files = {
  documentsFolder: string
  cacheFolder: string
  exists(path: string): Promise<boolean>
  /** Makes the folder and those above it; one that is there already is fine. */
  makeFolder(path: string): Promise<void>
  /** The names in a folder. */
  list(path: string): Promise<string[]>
  /** `modifiedAt` is null where the file system doesn't tell. */
  stat(path: string): Promise<{ bytes: number; modifiedAt: number | null }>
  read(path: string): Promise<string>
  write(path: string, content: string | Uint8Array): Promise<void>
  append(path: string, text: string): Promise<void>
  /** Copies what a picker or the camera gave, or a file of the app's own. The folder must be there. */
  copy(source: string, path: string): Promise<void>
  remove(path: string): Promise<void>
}

const withoutTrailingSlash = (uri: string) => uri.replace(/\/$/, '')

export const files: Files = {
  documentsFolder: withoutTrailingSlash(Paths.document.uri),
  cacheFolder: withoutTrailingSlash(Paths.cache.uri),
  exists: async (path) => Paths.info(path).exists,
  makeFolder: async (path) => new Directory(path).create({ intermediates: true, idempotent: true }),
  list: async (path) => new Directory(path).list().map((entry) => entry.name),
  async stat(path) {
    const info = new File(path).info()
    if (!info.exists) throw new Error('file_not_found')
    return { bytes: info.size ?? 0, modifiedAt: info.modificationTime ?? null }
  },
  read: (path) => new File(path).text(),
  write: async (path, content) => new File(path).write(content),
  append: async (path, text) => new File(path).write(text, { append: true }),
  copy: (source, path) => new File(source).copy(new File(path)),
  async remove(path) {
    const entry = Paths.info(path).isDirectory ? new Directory(path) : new File(path)
    entry.delete()
  },
}
