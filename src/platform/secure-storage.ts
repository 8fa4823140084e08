import AsyncStorage from '@react-native-async-storage/async-storage'
import * as SecureStore from 'expo-secure-store'
import { createInstallationMark, keepOwnSecrets } from './own-secrets'
import { randomUuid } from './random'
import { rememberSecrets } from './remembered-secrets'

/**
 * Secrets, in the phone's own protected store: readable after the first unlock, never moved to another device.
 * A failed write rejects.
 */
export type SecureStorage = {
  getItem(key: string): Promise<string | null>
  setItem(key: string, value: string): Promise<void>
  removeItem(key: string): Promise<void>
}

const options = { keychainAccessible: SecureStore.AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY }

const phoneStore: SecureStorage = {
  getItem: (key) => SecureStore.getItemAsync(storeKey(key), options),
  setItem: (key, value) => SecureStore.setItemAsync(storeKey(key), value, options),
  removeItem: (key) => SecureStore.deleteItemAsync(storeKey(key), options),
}

export const secureStorage: SecureStorage = rememberSecrets(
  keepOwnSecrets(phoneStore, createInstallationMark(AsyncStorage, randomUuid)),
)

/** For secrets that must never lie anywhere else: where a place has no protected store, it forgets them when it ends. */
export const protectedStorage: SecureStorage = secureStorage

// The store takes letters, digits, ".", "-" and "_" only; "_" starts an escape.
const storeKey = (key: string) =>
  key.replace(/[^A-Za-z0-9.-]/gu, (character) => `_${character.codePointAt(0)?.toString(16)}_`)
