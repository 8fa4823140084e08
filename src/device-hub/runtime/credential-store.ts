// The PINs of irrigation controllers. They lie in the phone's protected storage and nowhere else.

import { isTidroPin, type TidroCredentialStore } from '../../irrigation'
import { createQueue } from '../../platform/queue'
import { protectedStorage, type SecureStorage } from '../../platform/secure-storage'

// Stored PINs are found by them, so they never change.
const servicePrefix = 'app.tidro.rudidev.device-pin.'
const formerPrefix = 'app.tidro.rudidev.former-device-pin.'
const listService = 'app.tidro.rudidev.device-pins'

export type DeviceCredentialStore = TidroCredentialStore & {
  /**
   * Keeps the PINs before it too, until `setTidroPin` says which one the controller has. Gives the way back, for a change
   * that the controller didn't take.
   */
  changeTidroPin(alias: string, pin: string): Promise<() => Promise<void>>
  /** The aliases under which there may be a PIN. */
  list(): Promise<string[]>
}

/** The name under which a device's PIN is kept, whichever record of the phone holds the device. */
export function stableCredentialAlias(hardwareId: string): string {
  const alias = hardwareId.trim().toUpperCase()
  if (!alias) throw new Error('hardware_id_empty')
  return alias
}

export function createDeviceCredentialStore(storage: SecureStorage): DeviceCredentialStore {
  const inTurn = createQueue()

  /** A phone doesn't tell what lies in its protected storage, so the list lies there too. */
  async function readList(): Promise<string[]> {
    const text = await storage.getItem(listService)
    return text ? text.split(' ').map(decodeURIComponent) : []
  }
  const writeList = (aliases: readonly string[]) =>
    aliases.length > 0
      ? storage.setItem(listService, aliases.map(encodeURIComponent).join(' '))
      : storage.removeItem(listService)

  // The app may end between two writes: a PIN is on the list before it's stored, and until it's gone.
  async function store(alias: string, pin: string, former: readonly string[]) {
    const listed = await readList()
    if (!listed.includes(alias)) await writeList([...listed, alias])
    if (former.length > 0) await storage.setItem(formerServiceOf(alias), former.join(' '))
    await storage.setItem(serviceOf(alias), pin)
    if (former.length === 0) await storage.removeItem(formerServiceOf(alias))
  }

  const read = (alias: string) => storage.getItem(serviceOf(alias))

  async function readFormer(alias: string): Promise<string[]> {
    const text = await storage.getItem(formerServiceOf(alias))
    return text ? text.split(' ') : []
  }

  async function tryToStore(
    alias: string,
    pin: string,
    formerOf: (alias: string) => readonly string[] | Promise<readonly string[]> = () => [],
  ) {
    const usableAlias = usable(alias)
    if (!isTidroPin(pin)) throw new Error('invalid_legacy_pin')
    try {
      await inTurn(async () => store(usableAlias, pin, await formerOf(usableAlias)))
    } catch {
      // The storage's own message might hold what was to be stored.
      throw new Error('credential_store_failed')
    }
  }

  async function forget(alias: string) {
    await storage.removeItem(formerServiceOf(alias))
    await storage.removeItem(serviceOf(alias))
    const listed = await readList()
    if (listed.includes(alias)) await writeList(listed.filter((other) => other !== alias))
  }

  async function remove(alias: string) {
    const usableAlias = usable(alias)
    await inTurn(() => forget(usableAlias))
  }

  return {
    get: async (alias) => read(usable(alias)),
    getFormer: async (alias) => readFormer(usable(alias)),
    setTidroPin: (alias, pin) => tryToStore(alias, pin),
    async changeTidroPin(alias, pin) {
      let kept: string | null = null
      let former: string[] = []
      await tryToStore(alias, pin, async (usableAlias) => {
        kept = await read(usableAlias)
        former = await readFormer(usableAlias)
        return kept === null ? former : [...new Set([...former, kept])]
      })
      return () => (kept === null ? remove(alias) : tryToStore(alias, kept, () => former))
    },
    remove,
    list: () => inTurn(readList),
  }
}

export const secureDeviceCredentialStore = createDeviceCredentialStore(protectedStorage)

const serviceOf = (alias: string) => servicePrefix + encodeURIComponent(alias)

const formerServiceOf = (alias: string) => formerPrefix + encodeURIComponent(alias)

function usable(alias: string): string {
  const trimmed = alias.trim()
  if (!trimmed) throw new Error('credential_alias_empty')
  return trimmed
}
