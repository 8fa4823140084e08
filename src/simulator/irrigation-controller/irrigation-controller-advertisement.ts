// Controllers tell their address in different ways, by their firmware and by what a phone passes on.

import type { SimulatedAdvertisement } from '../radio/peripheral'

export type AddressPlace = 'manufacturer-data' | 'service-data' | 'service-uuids' | 'raw-record' | 'nowhere'

const companyId = [0xff, 0xff]

export function advertiseController({
  name,
  mac,
  addressPlace,
  commandService,
}: {
  name: string
  mac: readonly number[]
  addressPlace: AddressPlace
  /** Null for a controller that doesn't advertise it. */
  commandService: string | null
}): SimulatedAdvertisement {
  const manufacturerData = [...companyId, ...mac]
  return {
    name,
    localName: name,
    rssi: -64,
    isConnectable: true,
    serviceUuids: [
      ...(addressPlace === 'service-uuids' ? addressUuids(mac) : []),
      ...(commandService ? [commandService] : []),
    ],
    manufacturerData: addressPlace === 'manufacturer-data' ? Uint8Array.from(manufacturerData) : null,
    serviceData: new Map(
      addressPlace === 'service-data'
        ? [['0000fff0-0000-1000-8000-00805f9b34fb', Uint8Array.from(mac)] as const]
        : [],
    ),
    rawScanRecord:
      addressPlace === 'raw-record'
        ? Uint8Array.from([...structure(0x09, [...name].map(codeOf)), ...structure(0xff, manufacturerData)])
        : null,
  }
}

/** Three 16-bit UUIDs, the last part of the address first. */
const addressUuids = (mac: readonly number[]) =>
  [4, 2, 0].map((start) => {
    const digits = mac.slice(start, start + 2).map((byte) => byte.toString(16).padStart(2, '0'))
    return `0000${digits.join('')}-0000-1000-8000-00805f9b34fb`
  })

const structure = (type: number, data: readonly number[]) => [data.length + 1, type, ...data]

const codeOf = (character: string) => character.charCodeAt(0)
