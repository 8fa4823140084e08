import type { SecureStorage } from './secure-storage'

/**
 * An iPhone keeps an app's secrets when the app is deleted, and whoever installs it next could use them. So each begins
 * with the mark of the installation that wrote it, and those of earlier ones are forgotten.
 */
export function keepOwnSecrets(
  store: SecureStorage,
  markOfInstallation: () => Promise<string>,
): SecureStorage {
  return {
    async getItem(key) {
      const [mark, value] = await Promise.all([markOfInstallation(), store.getItem(key)])
      if (value === null || value.startsWith(mark)) return value?.slice(mark.length) ?? null
      await store.removeItem(key).catch(() => {})
      return null
    },
    setItem: async (key, value) => store.setItem(key, (await markOfInstallation()) + value),
    removeItem: store.removeItem,
  }
}

type Entries = {
  getItem(key: string): Promise<string | null>
  setItem(key: string, value: string): Promise<void>
  getAllKeys(): Promise<readonly string[]>
}

const markKey = 'garden.installation'

/** The entries go with the app. An app that had some before there were marks goes on without one. */
export function createInstallationMark(entries: Entries, newId: () => string): () => Promise<string> {
  let mark: Promise<string> | null = null

  async function readOrMake() {
    const known = await entries.getItem(markKey)
    if (known !== null) return known
    const isNew = (await entries.getAllKeys()).length === 0
    const made = isNew ? `${newId()}:` : ''
    await entries.setItem(markKey, made)
    return made
  }

  return () => {
    mark ??= readOrMake().catch((failure) => {
      mark = null
      throw failure
    })
    return mark
  }
}
