// The app doesn't use this yet.

// How a layer program travels to a strip: its JSON text, in pieces as large as the strip takes. The layout
// is this app's own until the lights' maker defines one; only this file knows it.

import { encodeUtf8 } from '../utf8'
import type { DiyLayerProgram } from './diy-layer-program'

export type SerializedDiyProgram = { bytes: Uint8Array; contentHash: string }
export type DiyProgramChunk = { index: number; offset: number; bytes: Uint8Array }

export function serializeDiyProgram(program: DiyLayerProgram): SerializedDiyProgram {
  const bytes = encodeUtf8(JSON.stringify(program))
  return { bytes, contentHash: fnv1a64(bytes) }
}

export function chunkSerializedDiyProgram(bytes: Uint8Array, maximumChunkBytes: number): DiyProgramChunk[] {
  if (!Number.isInteger(maximumChunkBytes) || maximumChunkBytes < 1) {
    throw new Error('light_diy_chunk_size_invalid')
  }
  return Array.from({ length: Math.ceil(bytes.length / maximumChunkBytes) }, (_, index) => {
    const offset = index * maximumChunkBytes
    return { index, offset, bytes: bytes.subarray(offset, offset + maximumChunkBytes) }
  })
}

/** FNV-1a with 64 bits, as 16 hexadecimal digits. */
function fnv1a64(bytes: Uint8Array): string {
  let hash = 0xcbf29ce484222325n
  for (const byte of bytes) hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n)
  return hash.toString(16).padStart(16, '0')
}
