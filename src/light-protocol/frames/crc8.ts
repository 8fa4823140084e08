/** CRC-8/SMBUS: polynomial 0x07, start value 0, most significant bit first. */
export function calculateOrvoBleCrc8(bytes: Uint8Array): number {
  let crc = 0
  for (const byte of bytes) crc = checks[crc ^ byte] ?? 0
  return crc
}

/** What each byte turns into after its eight bits. */
const checks = Uint8Array.from({ length: 256 }, (_, byte) => {
  let crc = byte
  for (let bit = 0; bit < 8; bit++) crc = crc & 0x80 ? (crc << 1) ^ 0x07 : crc << 1
  return crc
})
