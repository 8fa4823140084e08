import { createKeyValueStorage } from './key-value.node'
import type { SecureStorage } from './secure-storage'

export type * from './secure-storage'

export const createSecureStorage = (): SecureStorage => createKeyValueStorage()

export const secureStorage = createSecureStorage()

export const protectedStorage = createSecureStorage()
