import type { SecureStorage } from './secure-storage'

export type * from './secure-storage'

// Browsers have no protected store. This build is for trying the app with made-up accounts.
const prefix = 'secure:'

export const secureStorage: SecureStorage = {
  getItem: async (key) => localStorage.getItem(prefix + key),
  setItem: async (key, value) => localStorage.setItem(prefix + key, value),
  removeItem: async (key) => localStorage.removeItem(prefix + key),
}

const remembered = new Map<string, string>()

export const protectedStorage: SecureStorage = {
  getItem: async (key) => remembered.get(key) ?? null,
  setItem: async (key, value) => void remembered.set(key, value),
  removeItem: async (key) => void remembered.delete(key),
}
