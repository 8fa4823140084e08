import type { BluetoothManager, BluetoothSubscription } from '../../platform/bluetooth'

const subscribing: ReadonlySet<string | symbol> = new Set(['watchState', 'watchDisconnection', 'monitor'])

/** Stands in for a radio that is still being loaded: it does what it was asked as soon as that one is there. */
export const laterRadio = (load: () => Promise<BluetoothManager>) =>
  new Proxy({} as BluetoothManager, {
    get(_, name) {
      return (...args: unknown[]) => {
        const answer = load().then((radio) => Reflect.get(radio, name).apply(radio, args))
        return subscribing.has(name) ? laterSubscription(answer) : answer
      }
    },
  })

const laterSubscription = (subscription: Promise<BluetoothSubscription>): BluetoothSubscription => ({
  remove: () => void subscription.then((begun) => begun.remove()),
})
