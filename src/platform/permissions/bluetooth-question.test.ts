/*
 * Drives the Bluetooth question with a fake radio, a set of state listeners, and one store that
 * two questions use in turn, so the second acts as a later start of the app. The size of the set
 * shows whether the state is being watched, and so whether the user was asked.
 */
import { expect, test } from 'vitest'
import type { BluetoothState } from '../bluetooth'
import { createKeyValueStorage } from '../key-value.node'
import { createBluetoothQuestion } from './bluetooth-question'

test('an iPhone is asked when Bluetooth is first needed, waits for its user, and is never asked again', async () => {
  const storage = createKeyValueStorage()
  const listeners = new Set<(state: BluetoothState) => void>()
  const radio = (state: BluetoothState) => {
    for (const listener of listeners) listener(state)
  }
  const open = () =>
    createBluetoothQuestion((listener) => {
      listeners.add(listener)
      return { remove: () => void listeners.delete(listener) }
    }, storage)

  const first = open()
  expect(await first.wasAnswered).toBe(false)
  expect(listeners.size).toBe(0)

  const heard: string[] = []
  const answers = ['scan', 'connection'].map((who) => first.answer().then(() => heard.push(who)))
  // ask() goes on one microtask after answer(), as wasAnswered has already settled. Both callers
  // share its promise, hence one listener.
  await Promise.resolve()
  expect(listeners.size).toBe(1)
  radio('Unknown')
  await Promise.resolve()
  expect(heard).toEqual([])
  // A refusal is an answer too: any state but "Unknown" removes the listener and completes both
  // callers.
  radio('Unauthorized')
  await Promise.all(answers)
  expect(heard).toEqual(['scan', 'connection'])

  const next = open()
  expect(await next.wasAnswered).toBe(true)
  await next.answer()
  expect(listeners.size).toBe(0)
})
