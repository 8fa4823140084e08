/*
 * Checks how the position store follows an account: which state each outcome leaves, what leaving
 * the app interrupts, and when a known position is read again. The phone and the app's phases are
 * replaced, so a test decides when permission is given and when the app goes to the background.
 */
import { expect, test, vi } from 'vitest'
import type { AppPhase, AppStateSource } from '../../platform/app-state'
import { createPhonePosition } from '../../platform/position.node'
import { createYardPositionStore, getCurrentYardCoordinates } from './yard-position'

const place = { longitude: 7, latitude: 47 }

/**
 * Calling leave() reaches only those subscribed at that moment, which lets a test tell the time
 * before the reading from the time during it.
 */
function phoneApp() {
  const listeners = new Set<(phase: AppPhase) => void>()
  const app: AppStateSource = {
    current: () => 'active',
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
  const leave = () => {
    for (const listener of listeners) listener('background')
  }
  return { app, leave }
}

// An unknown failure such as "boom" falls back to "unavailable". So does a longitude of 180.5,
// which the phone delivers but the check of the coordinates turns down.
test.each([
  { phone: { position: place }, point: place, error: null },
  { phone: { isPermitted: false }, point: null, error: 'permission' },
  { phone: { failure: 'yard_location_services_disabled' }, point: null, error: 'services' },
  { phone: { failure: 'boom' }, point: null, error: 'unavailable' },
  { phone: { position: { longitude: 180.5, latitude: 0 } }, point: null, error: 'unavailable' },
])('$phone gives $point and the error $error', async ({ phone, point, error }) => {
  const position = createYardPositionStore({ phone: createPhonePosition(phone) })
  position.follow('ana')
  // This state is set before follow() returns, so no waiting is needed.
  expect(position.getState()).toMatchObject({ accountId: 'ana', loading: true })
  await vi.waitFor(() => expect(position.getState()).toMatchObject({ point, error, loading: false }))
})

test('leaving the app ends the reading, but not the question before it', async () => {
  const { app, leave } = phoneApp()
  const answer = Promise.withResolvers<boolean>()
  // Never resolves and fails only on abort, so the reading lasts until something ends it.
  const read = vi.fn(
    (signal: AbortSignal) =>
      new Promise<typeof place>((_, reject) => {
        signal.addEventListener('abort', () => reject(new Error('yard_location_cancelled')))
      }),
  )
  const position = createYardPositionStore({
    phone: { requestPermission: () => answer.promise, read },
    app,
  })
  position.follow('ana')
  // The permission is still open and nobody has subscribed yet, so this has no effect.
  leave()
  answer.resolve(true)
  await vi.waitFor(() => expect(read).toHaveBeenCalled())
  expect(position.getState().loading).toBe(true)

  // Now the reading is aborted, but not the following itself, so the failure still reaches the
  // state.
  leave()
  await vi.waitFor(() => expect(position.getState().error).toBe('unavailable'))
  position.retry()
  expect(position.getState()).toMatchObject({ error: null, loading: true })
})

test('a known position is read again for another account only', async () => {
  const read = vi.fn(async () => place)
  const position = createYardPositionStore({ phone: { requestPermission: async () => true, read } })
  const isKnown = () => vi.waitFor(() => expect(position.getState().point).toEqual(place))
  // Stopped at once, it leaves no position behind, so the next follow() has to read anew.
  position.follow('ana')()
  const stop = position.follow('ana')
  await isKnown()
  const readsForAna = read.mock.calls.length
  // With the position held, neither a retry nor a new following of the same account reads.
  position.retry()
  stop()
  position.follow('ana')
  expect(read).toHaveBeenCalledTimes(readsForAna)

  position.follow('tom')
  expect(position.getState()).toMatchObject({ accountId: 'tom', point: null })
  await isKnown()
})

test('who no longer wants the position is not asked for it', async () => {
  const phone = { requestPermission: vi.fn(async () => true), read: vi.fn(async () => place) }
  // The signal is aborted beforehand, so the call fails before it asks for permission.
  await expect(getCurrentYardCoordinates(AbortSignal.abort(), { phone })).rejects.toThrow(
    'yard_location_cancelled',
  )
  expect(phone.requestPermission).not.toHaveBeenCalled()
})
