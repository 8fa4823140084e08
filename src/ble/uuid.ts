// 16- and 32-bit UUIDs stand for full ones that end like this.
const baseUuidEnd = '00001000800000805f9b34fb'

/** Whether two UUIDs mean the same, written with 4, 8 or 32 digits, with or without hyphens, in any letter case. */
export const sameBleUuid = (first: string, second: string) => fullDigits(first) === fullDigits(second)

function fullDigits(uuid: string) {
  const digits = uuid.replaceAll('-', '').toLowerCase()
  if (digits.length === 4) return `0000${digits}${baseUuidEnd}`
  if (digits.length === 8) return `${digits}${baseUuidEnd}`
  return digits
}
