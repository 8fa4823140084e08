import type { KeyValueStorage } from './key-value'

export type * from './key-value'

export function createKeyValueStorage(entries = new Map<string, string>()): KeyValueStorage {
  return {
    getItem: async (key) => entries.get(key) ?? null,
    setItem: async (key, value) => void entries.set(key, value),
    removeItem: async (key) => void entries.delete(key),
  }
}

export const keyValueStorage = createKeyValueStorage()
