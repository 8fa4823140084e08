/*
 * Runs the session storage over an in-memory map that refuses large values and can start failing
 * after a set number of writes. A second session storage over the same secrets plays the restarted
 * app, since it shares nothing with the first but the stored entries.
 */
import { expect, test } from 'vitest'
import { createKeyValueStorage } from '../platform/key-value.node'
import { createSessionStorage } from './session-storage'

const sessionOf = (name: string, length: number) => JSON.stringify({ name: name.repeat(length) })

/** Storage as a phone has it, which can be made to end in the middle of a write. */
function phoneStorage() {
  const entries = new Map<string, string>()
  const storage = createKeyValueStorage(entries)
  let writesLeft = Number.POSITIVE_INFINITY
  const secrets = {
    ...storage,
    async setItem(key: string, value: string) {
      // Counted in bytes, as one character may take several.
      if (Buffer.byteLength(value) > 2_000) throw new Error('too_large')
      if (writesLeft-- <= 0) throw new Error('app_ended')
      await storage.setItem(key, value)
    },
  }
  return { entries, secrets, endAfter: (writes: number) => (writesLeft = writes) }
}

test('a large session is kept whole, and nothing of it stays behind', async () => {
  const { entries, secrets } = phoneStorage()
  const sessions = createSessionStorage(secrets)
  // The sizes shrink on purpose: 48,011 escaped characters make 27 pieces, then 3,011 make two and
  // the last fits in one. The third write reuses the first one's slot, so pieces left there would
  // be read as part of it.
  for (const session of [sessionOf('庭院🌿', 2_000), sessionOf('Ana', 1_000), sessionOf('Ana', 1)]) {
    await sessions.setItem('session', session)
    expect(JSON.parse((await createSessionStorage(secrets).getItem('session')) ?? '')).toEqual(
      JSON.parse(session),
    )
  }
  await sessions.removeItem('session')
  expect(await sessions.getItem('session')).toBeNull()
  expect(entries.size).toBe(0)
})

test('an interrupted write leaves the session before it', async () => {
  const { secrets, endAfter } = phoneStorage()
  await createSessionStorage(secrets).setItem('session', sessionOf('old', 1_500))
  // The new session has 4,511 characters, so three pieces. The third write fails, before the slot
  // is switched.
  endAfter(2)
  await expect(createSessionStorage(secrets).setItem('session', sessionOf('new', 1_500))).rejects.toThrow(
    'app_ended',
  )
  expect(await createSessionStorage(secrets).getItem('session')).toBe(sessionOf('old', 1_500))
})

test('a read during a write gives one session or the other', async () => {
  const sessions = createSessionStorage(phoneStorage().secrets)
  await sessions.setItem('session', sessionOf('old', 1_500))
  // The write is queued first, so the read waits for it.
  const [, read] = await Promise.all([
    sessions.setItem('session', sessionOf('new', 1_500)),
    sessions.getItem('session'),
  ])
  expect(read).toBe(sessionOf('new', 1_500))
})
