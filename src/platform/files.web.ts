import type { Files } from './files'

export type * from './files'

type Entry = { text: string; modifiedAt: number }

// Kept in memory: they are gone with the page, as nothing here must outlive it.
const entries = new Map<string, Entry>()
const folders = new Set<string>(['/documents', '/cache'])

export const files: Files = {
  documentsFolder: '/documents',
  cacheFolder: '/cache',
  exists: async (path) => entries.has(path) || folders.has(path),
  async makeFolder(path) {
    const names = path.split('/').slice(1)
    for (const index of names.keys()) folders.add(`/${names.slice(0, index + 1).join('/')}`)
  },
  async list(path) {
    if (!folders.has(path)) throw new Error('file_not_found')
    const below = [...entries.keys(), ...folders].filter((name) => name.startsWith(`${path}/`))
    return below.map((name) => name.slice(path.length + 1)).filter((name) => !name.includes('/'))
  },
  async stat(path) {
    const { text, modifiedAt } = entryAt(path)
    return { bytes: new TextEncoder().encode(text).length, modifiedAt }
  },
  read: async (path) => entryAt(path).text,
  write: async (path, text) => void entries.set(path, { text, modifiedAt: Date.now() }),
  async append(path, text) {
    entries.set(path, { text: (entries.get(path)?.text ?? '') + text, modifiedAt: Date.now() })
  },
  async remove(path) {
    entryOrFolderAt(path)
    for (const name of [...entries.keys()]) if (isWithin(name, path)) entries.delete(name)
    for (const name of [...folders]) if (isWithin(name, path)) folders.delete(name)
  },
}

const isWithin = (name: string, path: string) => name === path || name.startsWith(`${path}/`)

function entryAt(path: string): Entry {
  const entry = entries.get(path)
  if (!entry) throw new Error('file_not_found')
  return entry
}

function entryOrFolderAt(path: string) {
  if (!folders.has(path)) entryAt(path)
}
