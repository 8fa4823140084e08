/** A device as the simulated radio carries it. UUIDs are in lower case and full length. */
export type SimulatedPeripheral = {
  readonly id: string
  /** What a scan hears of the device now; null while it is silent or out of range. */
  advertise(): SimulatedAdvertisement | null
  /** The characteristics by service. */
  readonly services: ReadonlyMap<string, readonly SimulatedCharacteristic[]>
  connected(link: SimulatedLink): void
  /** The link is gone, whoever ended it. */
  disconnected(): void
  read(service: string, characteristic: string): Promise<Uint8Array>
  write(service: string, characteristic: string, value: Uint8Array): Promise<void>
}

export type SimulatedCharacteristic = {
  uuid: string
  can: readonly ('read' | 'write' | 'write-without-response' | 'notify')[]
}

export type SimulatedAdvertisement = {
  name: string | null
  localName: string | null
  rssi: number
  isConnectable: boolean
  serviceUuids: readonly string[]
  manufacturerData: Uint8Array | null
  serviceData: ReadonlyMap<string, Uint8Array>
  rawScanRecord: Uint8Array | null
}

/** The device's end of one connection. After its loss both functions do nothing. */
export type SimulatedLink = {
  /** Reaches the phone only while it listens to the characteristic. */
  notify(service: string, characteristic: string, value: Uint8Array): void
  /** The device, or the distance, ends the link. */
  drop(): void
}
