const headerLength = 44

/** Android's recorder begins its stream as it would begin a file. Drawn as sound, the header is a bang. */
export const withoutWavHeader = (bytes: Uint8Array): Uint8Array =>
  textAt(bytes, 0) === 'RIFF' && textAt(bytes, 8) === 'WAVE' ? bytes.subarray(headerLength) : bytes

const textAt = (bytes: Uint8Array, offset: number) =>
  String.fromCharCode(...bytes.subarray(offset, offset + 4))
