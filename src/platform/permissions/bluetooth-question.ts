// An iPhone asks its user for Bluetooth as soon as the app makes a client for it, and knows nothing of the radio's state
// until they have answered.

import { whileSystemAsks } from '../app-state'
import type { BluetoothManager } from '../bluetooth'
import { type KeyValueStorage, keyValueStorage } from '../key-value'

const answeredKey = '@garden/bluetooth-answered/v1'

export type BluetoothQuestion = {
  /** Whether the user answered on an earlier day, so that a client asks nothing. */
  wasAnswered: Promise<boolean>
  /** Completes once they have answered, whatever they said. */
  answer(): Promise<void>
}

/** `watchState` makes the client, and so puts the question. */
export function createBluetoothQuestion(
  watchState: BluetoothManager['watchState'],
  storage: KeyValueStorage = keyValueStorage,
): BluetoothQuestion {
  const wasAnswered = storage.getItem(answeredKey).then(
    (value) => value !== null,
    () => false,
  )
  const stateIsKnown = () =>
    new Promise<void>((resolve) => {
      const subscription = watchState((state) => {
        if (state === 'Unknown') return
        subscription.remove()
        resolve()
      })
    })

  async function ask() {
    if (await wasAnswered) return
    await whileSystemAsks(stateIsKnown)
    await storage.setItem(answeredKey, 'true').catch(() => {})
  }
  let asked: Promise<void> | null = null
  return {
    wasAnswered,
    answer() {
      asked ??= ask()
      return asked
    },
  }
}
