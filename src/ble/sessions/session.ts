import type { BluetoothDevice, BluetoothSubscription } from '../../platform/bluetooth'
import type { BleAdvertisement } from '../advertisement'
import type { BleConnectionContext, BleDriver } from '../driver'
import type { BleSessionState } from './session-state'
import type { BleSessionTransport } from './session-transport'

/**
 * One generation of a peripheral's session. Every attempt to connect, every disconnect and every lost link puts a
 * new generation in its place; whatever was handed out for the old one is stale from then on.
 */
export class BleSession {
  /** As the last attempt to connect wrote it. */
  readonly peripheralId: string
  readonly driver: BleDriver
  readonly generation: number
  readonly transport: BleSessionTransport
  advertisement: BleAdvertisement
  state: BleSessionState
  lastUsedAt: number
  errorCode: string | null = null
  endedByApp = false
  /** While connected. */
  device: BluetoothDevice | null
  /** The running notifications by transaction id. */
  readonly notifications = new Map<string, BluetoothSubscription>()
  disconnectSubscription: BluetoothSubscription | null = null
  /** Called when the next generation takes over. */
  onSuperseded: (() => void) | null = null

  constructor(
    start: Pick<
      BleSession,
      'peripheralId' | 'driver' | 'generation' | 'advertisement' | 'state' | 'lastUsedAt' | 'device'
    >,
    createTransport: (session: BleSession) => BleSessionTransport,
  ) {
    this.peripheralId = start.peripheralId
    this.driver = start.driver
    this.generation = start.generation
    this.advertisement = start.advertisement
    this.state = start.state
    this.lastUsedAt = start.lastUsedAt
    this.device = start.device
    this.transport = createTransport(this)
  }

  get context(): BleConnectionContext {
    return { peripheral: this.advertisement, transport: this.transport, generation: this.generation }
  }

  stopListening() {
    this.disconnectSubscription?.remove()
    this.disconnectSubscription = null
    for (const subscription of this.notifications.values()) subscription.remove()
    this.notifications.clear()
  }
}
