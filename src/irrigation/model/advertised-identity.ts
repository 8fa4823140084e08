// A controller tells its model by its name, and its Bluetooth address by one of several ways, which differ
// between firmwares and phones.

import type { BleAdvertisement } from '../../ble/advertisement'
import { bleMacAddressFromBytes, normalizeBleMacAddress } from '../../ble/mac-address'
import { type AdvertisedTidroDevice, DEVICE_CAPABILITIES, isTidroModel } from './controller-model'

/** What an advertisement carries besides names. */
export type AdvertisedData = Pick<
  BleAdvertisement,
  'manufacturerData' | 'serviceData' | 'serviceUuids' | 'rawScanRecord'
>

/** Reads a name such as "RQ164TN-01.02". */
export function parseAdvertisedName(name: string | null): AdvertisedTidroDevice | null {
  const advertisedName = withoutPadding(name ?? '').toUpperCase()
  const [, model, firmwareVersion = ''] = /^([^-]+)(?:-(\d\d\.\d\d))?$/.exec(advertisedName) ?? []
  if (model === undefined || !isTidroModel(model)) return null
  return { model, channelCount: DEVICE_CAPABILITIES[model].channelCount, firmwareVersion, advertisedName }
}

/** The first name that belongs to a controller, or a later one of the same model that also tells the firmware. */
export function selectAdvertisedDevice(...names: (string | null)[]): AdvertisedTidroDevice | null {
  const devices = names.map(parseAdvertisedName).filter((device) => device !== null)
  const [first] = devices
  if (!first) return null
  return devices.find((device) => device.model === first.model && device.firmwareVersion) ?? first
}

const shortenedLocalName = 8
const completeLocalName = 9

export function localNameFromRawAdvertisement(rawScanRecord: Uint8Array | null): string | null {
  let shortenedName: string | null = null
  for (const { type, data } of advertisedStructures(rawScanRecord)) {
    const name = withoutPadding(textOf(data)) || null
    if (type === completeLocalName) return name
    if (type === shortenedLocalName) shortenedName = name ?? shortenedName
  }
  return shortenedName
}

export function advertisedMacAddress(data: AdvertisedData): string | null {
  for (const payload of [data.manufacturerData, ...data.serviceData.values()]) {
    const address = macFromPayload(payload)
    if (address) return address
  }
  return macFromServiceUuids(data.serviceUuids) ?? macFromRawAdvertisement(data.rawScanRecord)
}

/** The address to show; a phone that hides addresses gives an id of its own instead. */
export function displayAddressFromAdvertisement(data: AdvertisedData & { peripheralId: string }): string {
  return (
    advertisedMacAddress(data) ??
    normalizeBleMacAddress(data.peripheralId) ??
    data.peripheralId.trim().toUpperCase()
  )
}

export const preferredDisplayAddress = (peripheralId: string, hardwareMac: string | null): string =>
  normalizeBleMacAddress(hardwareMac ?? '') ??
  normalizeBleMacAddress(peripheralId) ??
  (hardwareMac || peripheralId)

/** The user's name for the controller, or its model with a number made of its address. */
export function deviceDisplayName(model: string, address: string, userName: string | null = null): string {
  const givenName = userName?.trim()
  if (givenName) return givenName
  const lastBytes = normalizeBleMacAddress(address)?.replaceAll(':', '').slice(-6)
  if (!lastBytes) return deviceModelDisplayName(model)
  const number = Number.parseInt(lastBytes, 16) % 1_000_000
  return `${deviceModelDisplayName(model)}-${String(number).padStart(6, '0')}`
}

export const deviceModelDisplayName = (model: string) => model

function macFromPayload(payload: Uint8Array | null): string | null {
  if (!payload) return null
  const written = /(?:[\da-f]{2}:){5}[\da-f]{2}/i.exec(textOf(payload))
  if (written) return written[0].toUpperCase()
  // Six bytes alone, behind a company id, or at the end. Slices of another length are no address.
  return bleMacAddressFromBytes(payload.subarray(2, 8)) ?? bleMacAddressFromBytes(payload.subarray(-6))
}

/** Some firmwares spell the address in three 16-bit UUIDs, last part first. */
function macFromServiceUuids(serviceUuids: readonly string[]): string | null {
  const shortUuids = serviceUuids.flatMap((uuid) => {
    const [start = ''] = uuid.split('-')
    return /^(?:0000)?([\da-f]{4})$/i.exec(start.trim())?.[1] ?? []
  })
  const [last, middle, first] = shortUuids
  return first ? normalizeBleMacAddress(`${first}${middle}${last}`) : null
}

/** The bytes in front of the payload, by the type of the structure that holds it. */
const payloadOffsets: ReadonlyMap<number, number> = new Map([
  [0xff, 0], // Manufacturer data.
  [0x16, 2], // Service data behind UUIDs of 16, 32 and 128 bits.
  [0x20, 4],
  [0x21, 16],
])

function macFromRawAdvertisement(rawScanRecord: Uint8Array | null): string | null {
  for (const { type, data } of advertisedStructures(rawScanRecord)) {
    const offset = payloadOffsets.get(type)
    const address = offset === undefined ? null : macFromPayload(data.subarray(offset))
    if (address) return address
  }
  return null
}

/** A raw advertisement is a row of structures: length, type, data. The length counts the type. */
function* advertisedStructures(rawScanRecord: Uint8Array | null) {
  const record = rawScanRecord ?? new Uint8Array()
  let start = 0
  while (start < record.length) {
    const [length = 0, type = 0] = record.subarray(start, start + 2)
    const end = start + 1 + length
    if (length <= 1 || end > record.length) return
    yield { type, data: record.subarray(start + 2, end) }
    start = end
  }
}

const textOf = (bytes: Uint8Array) => String.fromCharCode(...bytes)

/** Names arrive filled up with zero bytes. */
const withoutPadding = (name: string) => name.replaceAll('\0', '').trim()
