/** Reads a MAC address such as d4c138f01b2e or d4:c1:38:f0:1b:2e into the form D4:C1:38:F0:1B:2E. */
export function normalizeBleMacAddress(text: string): string | null {
  const digits = /^(?:[\da-f]{12}|[\da-f]{2}(?:[:：][\da-f]{2}){5})$/i.exec(text.trim())?.[0]
  return digits ? inPairs(digits.replace(/[:：]/g, '')) : null
}

/** Null for bytes that can't be one device's address: all 0, all 255 or a group address. */
export function bleMacAddressFromBytes(bytes: ArrayLike<number>): string | null {
  const address = Uint8Array.from(bytes)
  const [first] = address
  if (address.length !== 6 || first === undefined || first % 2 === 1) return null
  if (address.every((byte) => byte === 0)) return null
  return inPairs([...address].map((byte) => byte.toString(16).padStart(2, '0')).join(''))
}

/** The address in manufacturer data that starts with 1, 1. */
export function standardManufacturerMacAddress(bytes: ArrayLike<number> | null | undefined): string | null {
  const data = Uint8Array.from(bytes ?? [])
  if (data.length < 8 || data[0] !== 1 || data[1] !== 1) return null
  return bleMacAddressFromBytes(data.subarray(2, 8))
}

const inPairs = (digits: string) => digits.toUpperCase().match(/../g)?.join(':') ?? null
