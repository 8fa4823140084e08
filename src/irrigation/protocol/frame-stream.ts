import { frameLengthAt, isIntact } from './frame'
import { joinBytes } from './value-codings'

/** Finds the frames in what the controller notifies: a piece of a frame at a time, or several frames at once. */
export class FrameStreamDecoder {
  #kept: Uint8Array = new Uint8Array()

  /** The frames that these bytes complete, in order. */
  push(bytes: Uint8Array): Uint8Array[] {
    const frames: Uint8Array[] = []
    let rest = joinBytes([this.#kept, bytes])
    while (rest.length > 0) {
      const length = frameLengthAt(rest)
      if (length === null || length > rest.length) break
      const frame = rest.slice(0, length)
      const isFrame = length > 0 && isIntact(frame)
      if (isFrame) frames.push(frame)
      // Behind a damaged start the next frame may begin at any byte.
      rest = rest.subarray(isFrame ? length : 1)
    }
    this.#kept = rest
    return frames
  }

  reset(): void {
    this.#kept = new Uint8Array()
  }
}
