/*
 * Simulates a device that records what is written to it and sends the same bytes back as a
 * notification, along with a driver that recognises it by its name. The radio hands over a link
 * through connected and takes it away through disconnected; notifications go through that link, so
 * they vanish while there is none. The exported reference uses short upper-case UUIDs while the
 * device lists full lower-case ones, so a lookup must compare them with both forms in mind.
 */
import type { BleDriver, BleDriverLifecycle } from '../../ble/driver'
import type { SimulatedCharacteristic, SimulatedLink, SimulatedPeripheral } from './peripheral'

const service = '0000180f-0000-1000-8000-00805f9b34fb'
const value = '00002a19-0000-1000-8000-00805f9b34fb'

/** Written as drivers may write them. */
export const echoCharacteristic = { serviceUuid: '180F', characteristicUuid: '2A19' }

/** The simplest device there is: it keeps the value written to it and notifies it back. */
export class EchoDevice implements SimulatedPeripheral {
  readonly id: string
  readonly services = new Map<string, SimulatedCharacteristic[]>([
    [service, [{ uuid: value, can: ['read', 'write', 'write-without-response', 'notify'] }]],
  ])
  written: number[][] = []
  manufacturerData: Uint8Array | null = null
  #link: SimulatedLink | null = null

  constructor(id: string) {
    this.id = id
  }

  advertise() {
    return {
      name: `Echo ${this.id}`,
      localName: null,
      rssi: -60,
      isConnectable: true,
      serviceUuids: [service],
      manufacturerData: this.manufacturerData,
      serviceData: new Map<string, Uint8Array>(),
      rawScanRecord: null,
    }
  }

  connected(link: SimulatedLink) {
    this.#link = link
  }

  disconnected() {
    this.#link = null
  }

  /**
   * Only the latest write counts; before the first one the answer is an empty array.
   */
  async read() {
    return Uint8Array.from(this.written.at(-1) ?? [])
  }

  async write(_service: string, _characteristic: string, bytes: Uint8Array) {
    // Copied into plain numbers, so that a later change to the caller's bytes doesn't alter the
    // record.
    this.written.push([...bytes])
    this.notify(bytes)
  }

  notify(bytes: Uint8Array) {
    this.#link?.notify(service, value, bytes)
  }
}

export const echoDriver = (lifecycle?: BleDriverLifecycle, id = 'echo'): BleDriver => ({
  id,
  kind: 'echo',
  cloudBindingRequirement: 'local-exempt',
  gatt: {
    requiredServices: [echoCharacteristic.serviceUuid],
    requiredCharacteristics: [echoCharacteristic],
  },
  // A device heard without a name doesn't match.
  match: ({ name }) => name?.startsWith('Echo') ?? false,
  ...(lifecycle && { lifecycle }),
})
