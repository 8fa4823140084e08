// The serial number in what a camera reads from a device's label, or in what the user types.

import { isPlainRecord } from '../../../domain'

const maximumLength = 128
const memberNames: readonly string[] = ['sn', 'serialnumber', 'serial_number', 'serial-number']

/** Labels carry a bare number, "SN: …", a web address or a JSON object. Null when there is no number in it. */
export function parseScannedDeviceSerialNumber(text: string): string | null {
  const scanned = text.trim()
  const [, labelled] = /^sn\s*[:=]\s*(.+)$/i.exec(scanned) ?? []
  if (labelled !== undefined) return normalizeDeviceSerialNumber(labelled)
  if (scanned.startsWith('{')) return fromJson(scanned)
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(scanned)) return fromAddress(scanned)
  return normalizeDeviceSerialNumber(scanned)
}

/** Null for text that can't be a serial number. */
export function normalizeDeviceSerialNumber(text: string): string | null {
  const serialNumber = text.trim()
  const isPlain = [...serialNumber].every((character) => character >= ' ' && character !== '\x7f')
  return serialNumber && serialNumber.length <= maximumLength && isPlain ? serialNumber : null
}

function fromAddress(address: string): string | null {
  try {
    for (const [name, value] of new URL(address).searchParams) {
      if (value && isSerialNumber(name)) return normalizeDeviceSerialNumber(value)
    }
  } catch {}
  return null
}

function fromJson(json: string): string | null {
  try {
    const label: unknown = JSON.parse(json)
    if (!isPlainRecord(label)) return null
    for (const [name, value] of Object.entries(label)) {
      if (typeof value === 'string' && isSerialNumber(name)) return normalizeDeviceSerialNumber(value)
    }
  } catch {}
  return null
}

const isSerialNumber = (name: string) => memberNames.includes(name.toLowerCase())
