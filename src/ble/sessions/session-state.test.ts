/*
 * Samples the transition table in both directions: staying in a state and a listed move must pass,
 * while an unlisted move must throw an error that names both states in order.
 */
import { expect, test } from 'vitest'
import { assertBleSessionTransition, type BleSessionState } from './session-state'

test.each<[BleSessionState, BleSessionState, boolean]>([
  ['ready', 'ready', true],
  ['discovering', 'ready', true],
  ['reconnecting', 'discovering', true],
  ['idle', 'discovering', false],
  ['ready', 'connecting', false],
  ['negotiating', 'authenticating', false],
  ['error', 'ready', false],
])('a session may go from "%s" to "%s": %s', (from, to, isAllowed) => {
  const go = expect(() => assertBleSessionTransition(from, to))
  if (isAllowed) go.not.toThrow()
  else go.toThrow(`ble_invalid_session_transition:${from}:${to}`)
})
