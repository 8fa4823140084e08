/*
 * Runs the upload of a layer program against a simulated strip and checks what the strip holds
 * afterwards and in which order it was called. The program is serialized once at the top, and its
 * length and hash serve both as expected results and as the limits that the strip reports. Faults
 * are set on the strip before an upload starts, and the log of calls then shows how far it got. A
 * last test covers the guard that reports the protocol as unavailable.
 */
import { expect, test } from 'vitest'
import { layer, programOf } from './diy-layer.fixture'
import {
  assertLightDiyProgramProtocolAvailable,
  LightDiyProtocolUnavailableError,
} from './diy-protocol-status'
import { serializeDiyProgram } from './diy-serialization'
import { type DiyProgramCapability, type DiyProgramTransport, uploadAndStartDiyProgram } from './diy-upload'

const program = programOf([layer('a', { name: 'Cielo ☀' })])
const { bytes, contentHash } = serializeDiyProgram(program)
/**
 * The size limit equals the program's length exactly, so the good cases also show that the limit
 * itself is still allowed. One byte less is refused further down.
 */
const capability: DiyProgramCapability = {
  protocolVersion: 1,
  maximumProgramBytes: bytes.length,
  maximumChunkBytes: 100,
}

/** A strip that takes layer programs, with switches for what can go wrong. */
class DiyStrip implements DiyProgramTransport<number> {
  /**
   * Reading the capability or the status leaves no entry here, which is why uploads refused before
   * the transaction begins expect an empty list.
   */
  readonly calls: string[] = []
  memory: number[] = []
  capability: DiyProgramCapability | null = capability
  answeredOffset: number | null = null
  running = true
  #contentHash = ''
  #programId = ''

  async readCapability() {
    return this.capability
  }

  async begin() {
    this.calls.push('begin')
    return { transactionId: 7, nextOffset: this.memory.length }
  }

  async writeChunk(chunk: { offset: number; bytes: Uint8Array }) {
    this.calls.push(`write ${chunk.offset}`)
    // Replaces bytes at the offset, or appends when the offset is the current end, so the length
    // of the memory is the next offset that an honest strip answers.
    this.memory.splice(chunk.offset, chunk.bytes.length, ...chunk.bytes)
    return { nextOffset: this.answeredOffset ?? this.memory.length }
  }

  async commit(request: { contentHash: string }) {
    this.calls.push('commit')
    this.#contentHash = request.contentHash
  }

  async start(request: { programId: string }) {
    this.calls.push('start')
    this.#programId = request.programId
  }

  async readStatus() {
    return { programId: this.#programId, contentHash: this.#contentHash, running: this.running }
  }

  async abort(transactionId: number) {
    this.calls.push(`abort ${transactionId}`)
    // The abort always fails here, so the fault table also proves that this error doesn't replace
    // the one that ended the upload.
    throw new Error('abort_failed')
  }
}

test.each([0, 200, 250, bytes.length])('a strip that holds %i bytes gets the rest', async (heldBytes) => {
  const strip = new DiyStrip()
  strip.memory = [...bytes.subarray(0, heldBytes)]
  const result = await uploadAndStartDiyProgram(strip, program, true)

  expect(result).toEqual({ contentHash, byteLength: bytes.length, confirmedRunning: true })
  expect(JSON.parse(new TextDecoder().decode(Uint8Array.from(strip.memory)))).toEqual(program)
  // Whole chunks already held are skipped. With 250 bytes held, two chunks of 100 are spared and
  // the third is still written, but from offset 250.
  expect(strip.calls.filter((call) => call.startsWith('write'))).toHaveLength(
    Math.ceil(bytes.length / 100) - Math.floor(heldBytes / 100) - (heldBytes === bytes.length ? 1 : 0),
  )
  expect(strip.calls.slice(-2)).toEqual(['commit', 'start'])
})

test.each([
  ['light_diy_firmware_protocol_unavailable', { capability: null }, []],
  ['light_diy_protocol_version_unsupported', { capability: { ...capability, protocolVersion: 2 } }, []],
  [
    'light_diy_program_too_large',
    { capability: { ...capability, maximumProgramBytes: bytes.length - 1 } },
    [],
  ],
  [
    'light_diy_chunk_size_invalid',
    { capability: { ...capability, maximumChunkBytes: 0 } },
    ['begin', 'abort 7'],
  ],
  ['light_diy_upload_offset_mismatch', { answeredOffset: 99 }, ['begin', 'write 0', 'abort 7']],
  [
    'light_diy_readback_mismatch',
    { running: false, memory: [...bytes] },
    ['begin', 'commit', 'start', 'abort 7'],
  ],
])('%s', async (code, faults, calls) => {
  // Assigning onto the instance overrides its public fields and keeps its methods. In the readback
  // case the memory is already full, so no write appears between begin and commit.
  const strip = Object.assign(new DiyStrip(), faults)
  await expect(uploadAndStartDiyProgram(strip, program, false)).rejects.toThrow(code)
  expect(strip.calls).toEqual(calls)
})

test('the lights have no messages for it yet', () => {
  expect(assertLightDiyProgramProtocolAvailable).toThrow(LightDiyProtocolUnavailableError)
  expect(new LightDiyProtocolUnavailableError()).toMatchObject({
    name: 'LightDiyProtocolUnavailableError',
    message: 'Awaiting the versioned firmware opcode/KLV, limits, error codes and golden fixtures.',
  })
})
