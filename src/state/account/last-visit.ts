// Who was here last, and in which garden: what the app starts with when the cloud doesn't answer.

import type { KeyValueStorage } from '../../platform/key-value'
import { createQueue } from '../../platform/queue'

export type LastVisit = ReturnType<typeof createLastVisit>

export function createLastVisit(storage: KeyValueStorage) {
  // Otherwise an older choice could end up over a newer one.
  const inTurn = createQueue()

  const remembered = (key: string) => ({
    /** What can't be read counts as not there. */
    read: () => inTurn(() => storage.getItem(key)).catch(() => null),
    write: (id: string | null) =>
      inTurn(() => (id === null ? storage.removeItem(key) : storage.setItem(key, id))),
  })

  return {
    yardId: remembered('@corvane/active-yard-id'),
    accountId: remembered('@corvane/last-local-account-id'),
    /** Not null from asking for a code until a new password is saved, or given up. */
    recovery: remembered('@corvane/password-recovery'),
  }
}
