import type { SecureStorage } from './secure-storage'

/**
 * Decrypting a secret takes a phone tens of milliseconds, and every cloud request asks for the session. So each
 * secret is read once and then remembered until the app ends. Nobody else may write to the store.
 */
export function rememberSecrets(store: SecureStorage): SecureStorage {
  const known = new Map<string, Promise<string | null>>()

  async function change(key: string, value: string | null, write: () => Promise<void>) {
    known.delete(key)
    await write()
    known.set(key, Promise.resolve(value))
  }

  return {
    getItem(key) {
      const value = known.get(key) ?? store.getItem(key)
      known.set(key, value)
      value.catch(() => known.delete(key))
      return value
    },
    setItem: (key, value) => change(key, value, () => store.setItem(key, value)),
    removeItem: (key) => change(key, null, () => store.removeItem(key)),
  }
}
