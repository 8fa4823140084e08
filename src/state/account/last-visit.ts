// Who was here last, and in which garden: what the app starts with when the cloud doesn't answer.

import type { KeyValueStorage } from '../../platform/key-value'
import { createQueue } from '../../platform/queue'

const yardKey = '@corvane/active-yard-id'
const accountKey = '@corvane/last-local-account-id'

export type LastVisit = ReturnType<typeof createLastVisit>

export function createLastVisit(storage: KeyValueStorage) {
  // Otherwise an older choice could end up over a newer one.
  const inTurn = createQueue()

  const put = (key: string, id: string | null) =>
    id === null ? storage.removeItem(key) : storage.setItem(key, id)
  const remembered = (key: string) => ({
    /** What can't be read counts as not there. */
    read: () => inTurn(() => storage.getItem(key)).catch(() => null),
    write: (id: string | null) => inTurn(() => put(key, id)),
  })

  return {
    yardId: remembered(yardKey),
    accountId: {
      ...remembered(accountKey),
      /** Forgets the garden of anybody else: the next person may be a member there, and has been elsewhere. */
      write: (id: string | null) =>
        inTurn(async () => {
          if ((await storage.getItem(accountKey)) !== id) await storage.removeItem(yardKey)
          await put(accountKey, id)
        }),
    },
    /** Not null from asking for a code until a new password is saved, or given up. */
    recovery: remembered('@corvane/password-recovery'),
  }
}
