// The PINs of irrigation controllers. They lie in the phone's protected storage and nowhere else.

import { isTidroPin, type TidroCredentialStore } from '../../irrigation'
import { protectedStorage, type SecureStorage } from '../../platform/secure-storage'

// Stored PINs are found by it, so it never changes.
const servicePrefix = 'app.tidro.rudidev.device-pin.'

/** The name under which a device's PIN is kept, whichever record of the phone holds the device. */
export function stableCredentialAlias(hardwareId: string): string {
  const alias = hardwareId.trim().toUpperCase()
  if (!alias) throw new Error('hardware_id_empty')
  return alias
}

export function createDeviceCredentialStore(storage: SecureStorage): TidroCredentialStore {
  return {
    get: async (alias) => storage.getItem(serviceOf(alias)),
    async setTidroPin(alias, pin) {
      const service = serviceOf(alias)
      if (!isTidroPin(pin)) throw new Error('invalid_legacy_pin')
      try {
        await storage.setItem(service, pin)
      } catch {
        // The storage's own message might hold what was to be stored.
        throw new Error('credential_store_failed')
      }
    },
    remove: async (alias) => storage.removeItem(serviceOf(alias)),
  }
}

export const secureDeviceCredentialStore = createDeviceCredentialStore(protectedStorage)

function serviceOf(alias: string): string {
  const trimmed = alias.trim()
  if (!trimmed) throw new Error('credential_alias_empty')
  return servicePrefix + encodeURIComponent(trimmed)
}
