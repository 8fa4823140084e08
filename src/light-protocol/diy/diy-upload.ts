// The app doesn't use this yet.

import type { DiyLayerProgram } from './diy-layer-program'
import { chunkSerializedDiyProgram, serializeDiyProgram } from './diy-serialization'

/** A channel to one strip that runs layer programs by itself. */
export type DiyProgramTransport<TransactionId = unknown> = {
  /** Null when the strip can't run them. */
  readCapability(): Promise<DiyProgramCapability | null>
  /** Answers how many bytes of this program the strip holds from an earlier attempt. */
  begin(request: {
    programId: string
    contentHash: string
    byteLength: number
    topologyRevision: number
    persist: boolean
  }): Promise<{ transactionId: TransactionId; nextOffset: number }>
  writeChunk(request: {
    transactionId: TransactionId
    index: number
    offset: number
    bytes: Uint8Array
  }): Promise<{ nextOffset: number }>
  commit(request: { transactionId: TransactionId; contentHash: string }): Promise<void>
  start(request: { programId: string; contentHash: string }): Promise<void>
  readStatus(): Promise<{ programId: string; contentHash: string; running: boolean }>
  abort(transactionId: TransactionId): Promise<void>
}

export type DiyProgramCapability = {
  protocolVersion: number
  maximumProgramBytes: number
  maximumChunkBytes: number
}

export async function uploadAndStartDiyProgram<TransactionId>(
  transport: DiyProgramTransport<TransactionId>,
  program: DiyLayerProgram,
  persist: boolean,
): Promise<{ contentHash: string; byteLength: number; confirmedRunning: true }> {
  const capability = await transport.readCapability()
  if (!capability) throw new Error('light_diy_firmware_protocol_unavailable')
  if (capability.protocolVersion !== 1) throw new Error('light_diy_protocol_version_unsupported')

  const { id: programId, topologyRevision } = program
  const { bytes, contentHash } = serializeDiyProgram(program)
  const byteLength = bytes.length
  if (byteLength > capability.maximumProgramBytes) throw new Error('light_diy_program_too_large')

  const { transactionId, nextOffset } = await transport.begin({
    programId,
    contentHash,
    byteLength,
    topologyRevision,
    persist,
  })
  try {
    for (const chunk of chunkSerializedDiyProgram(bytes, capability.maximumChunkBytes)) {
      // An earlier attempt with other chunks may have ended inside this one.
      const offset = Math.max(chunk.offset, nextOffset)
      const missing = chunk.bytes.subarray(offset - chunk.offset)
      if (missing.length === 0) continue
      const answer = await transport.writeChunk({ transactionId, index: chunk.index, offset, bytes: missing })
      if (answer.nextOffset !== offset + missing.length) throw new Error('light_diy_upload_offset_mismatch')
    }
    await transport.commit({ transactionId, contentHash })
    await transport.start({ programId, contentHash })
    const status = await transport.readStatus()
    if (status.programId !== programId || status.contentHash !== contentHash || !status.running) {
      throw new Error('light_diy_readback_mismatch')
    }
  } catch (error) {
    // What ended the upload says more than a failed abort.
    await transport.abort(transactionId).catch(() => {})
    throw error
  }
  return { contentHash, byteLength, confirmedRunning: true }
}
