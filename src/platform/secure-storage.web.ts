import type { SecureStorage } from './secure-storage'

export type * from './secure-storage'

// Browsers have no protected store. This build is for trying the app with made-up accounts.
const prefix = 'secure:'

export const secureStorage: SecureStorage = {
  getItem: async (key) => localStorage.getItem(prefix + key),
  setItem: async (key, value) => localStorage.setItem(prefix + key, value),
  removeItem: async (key) => localStorage.removeItem(prefix + key),
}
