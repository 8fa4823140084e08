import type { Files } from './files'

export type * from './files'

// The browser keeps these files for this site alone, out of its user's sight.
const store = async () =>
  (await navigator.storage.getDirectory()).getDirectoryHandle('garden', { create: true })

export const files: Files = {
  documentsFolder: '/documents',
  cacheFolder: '/cache',
  async exists(path) {
    const { folder, name } = await parentOf(path).catch(() => ({ folder: null, name: '' }))
    if (!folder) return false
    for await (const entry of folder.keys()) if (entry === name) return true
    return false
  },
  makeFolder: async (path) => void (await folderAt(path, { create: true })),
  list: async (path) => Array.fromAsync((await folderAt(path)).keys()),
  async stat(path) {
    const { size, lastModified } = await fileAt(path)
    return { bytes: size, modifiedAt: lastModified }
  },
  read: async (path) => (await fileAt(path)).text(),
  write: (path, content) => put(path, content),
  append: async (path, text) =>
    put(
      path,
      text,
      await fileAt(path).then(
        ({ size }) => size,
        () => 0,
      ),
    ),
  async copy(source, path) {
    const isOwn = source.startsWith('/')
    await put(path, isOwn ? await fileAt(source) : await (await fetch(source)).blob())
  },
  async remove(path) {
    const { folder, name } = await parentOf(path)
    await folder.removeEntry(name, { recursive: true })
  },
}

/** The browser's own file, which it can show and let its user download. */
export async function fileAt(path: string): Promise<File> {
  const { folder, name } = await parentOf(path)
  return (await folder.getFileHandle(name)).getFile()
}

async function put(path: string, content: string | Uint8Array | Blob, position = 0) {
  const { folder, name } = await parentOf(path)
  const handle = await folder.getFileHandle(name, { create: true })
  const writable = await handle.createWritable({ keepExistingData: position > 0 })
  await writable.write({ type: 'write', position, data: new Blob([content as BlobPart]) })
  await writable.close()
}

async function parentOf(path: string) {
  const end = path.lastIndexOf('/')
  return { folder: await folderAt(path.slice(0, end)), name: path.slice(end + 1) }
}

async function folderAt(path: string, options?: FileSystemGetDirectoryOptions) {
  const [, first = '', ...names] = path.split('/')
  let folder = await (await store()).getDirectoryHandle(first, { create: true })
  for (const name of names) folder = await folder.getDirectoryHandle(name, options)
  return folder
}
