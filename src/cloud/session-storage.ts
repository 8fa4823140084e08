// Phones refuse secrets much over 2,000 bytes and a signed-in session is larger, so it is kept in pieces.
// The app may be ended at any moment: a write fills the slot that isn't in use and switches over at its end.

import { createQueue } from '../platform/queue'
import type { SecureStorage } from '../platform/secure-storage'

type Slot = 'a' | 'b'

/** Takes JSON texts, which is all that the backend's library stores. */
export function createSessionStorage(secrets: SecureStorage): SecureStorage {
  const slotInUse = async (key: string) => (await secrets.getItem(key)) as Slot | null
  const pieceKey = (key: string, slot: Slot, index: number) => `${key}.${slot}${index}`

  async function readPieces(key: string, slot: Slot): Promise<string[]> {
    const pieces: string[] = []
    for (;;) {
      const piece = await secrets.getItem(pieceKey(key, slot, pieces.length))
      if (piece === null) return pieces
      pieces.push(piece)
    }
  }

  async function clearSlot(key: string, slot: Slot) {
    const pieces = await readPieces(key, slot)
    // From the end, so that what an interrupted clearing leaves is found by the next one.
    for (let index = pieces.length - 1; index >= 0; index--)
      await secrets.removeItem(pieceKey(key, slot, index))
  }

  // A read that overlaps a write would find half of it.
  const inTurn = createQueue()
  return {
    getItem: (key) =>
      inTurn(async () => {
        const slot = await slotInUse(key)
        return slot && (await readPieces(key, slot)).join('')
      }),

    setItem: (key, value) =>
      inTurn(async () => {
        const old = await slotInUse(key)
        const slot = old === 'a' ? 'b' : 'a'
        await clearSlot(key, slot)
        for (const [index, piece] of splitJson(value).entries()) {
          await secrets.setItem(pieceKey(key, slot, index), piece)
        }
        await secrets.setItem(key, slot)
        if (old) await clearSlot(key, old)
      }),

    removeItem: (key) =>
      inTurn(async () => {
        await secrets.removeItem(key)
        await clearSlot(key, 'a')
        await clearSlot(key, 'b')
      }),
  }
}

/** Escaped to plain ASCII first: then a character is a byte and no cut can fall into one. */
function splitJson(json: string): string[] {
  const ascii = json.replace(
    /[\u007f-\uffff]/g,
    (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )
  return ascii.match(/.{1,1800}/gs) ?? []
}
