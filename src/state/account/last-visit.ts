// Who was here last, and in which garden: what the app starts with when the cloud doesn't answer.

import type { KeyValueStorage } from '../../platform/key-value'
import { createQueue } from '../../platform/queue'

const yardKey = '@corvane/active-yard-id'
const accountKey = '@corvane/last-local-account-id'

export type LastVisit = ReturnType<typeof createLastVisit>

export function createLastVisit(storage: KeyValueStorage) {
  // Otherwise an older choice could end up over a newer one.
  const inTurn = createQueue()
  /** By key: what a full phone couldn't store still counts until the app ends. */
  const unstored = new Map<string, string | null>()

  async function get(key: string): Promise<string | null> {
    const held = unstored.get(key)
    return held === undefined ? storage.getItem(key) : held
  }
  async function put(key: string, id: string | null) {
    unstored.set(key, id)
    await (id === null ? storage.removeItem(key) : storage.setItem(key, id))
    unstored.delete(key)
  }
  const remembered = (key: string) => ({
    /** What can't be read counts as not there. */
    read: () => inTurn(() => get(key)).catch(() => null),
    write: (id: string | null) => inTurn(() => put(key, id)),
  })

  return {
    yardId: remembered(yardKey),
    accountId: {
      ...remembered(accountKey),
      /** Forgets the garden of anybody else: the next person may be a member there, and has been elsewhere. */
      write: (id: string | null) =>
        inTurn(async () => {
          if ((await get(accountKey)) !== id) await put(yardKey, null)
          await put(accountKey, id)
        }),
    },
    /** Not null from asking for a code until a new password is saved, or given up. */
    recovery: remembered('@corvane/password-recovery'),
  }
}
