import { frameLengthAt, frameStart, isIntact } from './frame'
import { joinBytes } from './value-codings'

/** Finds the frames in what the controller notifies: a piece of a frame at a time, or several frames at once. */
export class FrameStreamDecoder {
  #kept: Uint8Array = new Uint8Array()

  /** The frames that these bytes complete, in order. */
  push(bytes: Uint8Array): Uint8Array[] {
    const frames: Uint8Array[] = []
    const stream = joinBytes([this.#kept, bytes])
    let unfinishedAt: number | null = null
    let start = stream.indexOf(frameStart)
    while (start >= 0) {
      const rest = stream.subarray(start)
      const length = frameLengthAt(rest)
      let next = start + 1
      if (length === null || length > rest.length) {
        // An answer may break off. Then a whole frame follows in the place of its end.
        unfinishedAt ??= start
      } else if (isIntact(rest.subarray(0, length))) {
        frames.push(rest.slice(0, length))
        unfinishedAt = null
        next = start + length
      }
      start = stream.indexOf(frameStart, next)
    }
    this.#kept = stream.slice(unfinishedAt ?? stream.length)
    return frames
  }

  reset(): void {
    this.#kept = new Uint8Array()
  }
}
