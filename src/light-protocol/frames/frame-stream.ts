// A notification may carry a piece of a frame, one frame, or several: the stream decoder finds the borders.

import { concatBytes } from '../bytes'
import { ORVO_BLE_FRAME_OVERHEAD } from '../constants'
import { OrvoBleFrame } from './frame'
import { readFrameHeader } from './frame-header'

export type OrvoBleFrameIssue = { reason: string }

export class OrvoBleFrameStreamDecoder {
  #kept: Uint8Array = new Uint8Array()
  #issues: OrvoBleFrameIssue[] = []

  /** The frames that these bytes complete, in order. */
  push(bytes: Uint8Array): OrvoBleFrame[] {
    const input = concatBytes(this.#kept, bytes)
    const frames: OrvoBleFrame[] = []
    let offset = 0
    let skipped = 0

    while (input.length - offset >= ORVO_BLE_FRAME_OVERHEAD) {
      const header = readFrameHeader(input.subarray(offset))
      if (!header) {
        // After bytes that start no frame, the next frame may start at any byte.
        offset += 1
        skipped += 1
        continue
      }
      this.#reportSkipped(skipped)
      skipped = 0
      const { payloadLength, ...fields } = header
      const start = offset + ORVO_BLE_FRAME_OVERHEAD
      const end = start + payloadLength
      if (end > input.length) break
      frames.push(new OrvoBleFrame({ ...fields, payload: input.slice(start, end) }))
      offset = end
    }

    this.#reportSkipped(skipped)
    this.#kept = input.slice(offset)
    return frames
  }

  takeIssues(): OrvoBleFrameIssue[] {
    const issues = this.#issues
    this.#issues = []
    return issues
  }

  reset(): void {
    this.#kept = new Uint8Array()
    this.#issues = []
  }

  #reportSkipped(count: number): void {
    if (count > 0) this.#issues.push({ reason: `Skipped ${count} bytes that start no ORVO-BLE frame` })
  }
}
