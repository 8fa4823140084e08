import { frameLengthAt, frameStart, isIntact } from './frame'

/** Where a frame seems to begin, and where it would end. */
type Beginning = { start: number; end: number }

// A few bytes inside a frame may look like beginnings of others. What holds more of them is no frame.
const beginningsInside = 8

/**
 * Finds the frames in what the controller notifies: a piece of a frame at a time, or several frames at once.
 * Whatever a device sends, each byte is read only a few times.
 */
export class FrameStreamDecoder {
  #kept: Uint8Array = new Uint8Array()
  /** Those in the kept bytes whose end hasn't come yet. */
  #open: Beginning[] = []
  /** How much of the kept bytes has been searched for beginnings. */
  #searchedTo = 0

  /** The frames that these bytes complete, in order. */
  push(bytes: Uint8Array): Uint8Array[] {
    const stream = new Uint8Array(this.#kept.length + bytes.length)
    stream.set(this.#kept)
    stream.set(bytes, this.#kept.length)

    const { beginnings, searchedTo } = findBeginnings(stream, this.#open, this.#searchedTo)
    const frames: Uint8Array[] = []
    let open: Beginning[] = []
    let frameEnd = 0
    for (const beginning of beginnings) {
      const { start, end } = beginning
      if (start < frameEnd) continue
      if (end > stream.length) {
        open.push(beginning)
      } else if (isIntact(stream.subarray(start, end))) {
        frames.push(stream.slice(start, end))
        frameEnd = end
        // An answer may break off. Then a whole frame follows in the place of its end.
        open = []
      }
    }
    this.#keep(stream, open, Math.max(searchedTo, frameEnd))
    return frames
  }

  reset(): void {
    this.#keep(new Uint8Array(), [], 0)
  }

  #keep(stream: Uint8Array, open: readonly Beginning[], searchedTo: number) {
    const from = open[0]?.start ?? searchedTo
    this.#kept = stream.slice(from)
    this.#open = open.map(({ start, end }) => ({ start: start - from, end: end - from }))
    this.#searchedTo = searchedTo - from
  }
}

/** Adds those that are new to the known ones. Where the length is still to come, the search goes on next time. */
function findBeginnings(stream: Uint8Array, known: readonly Beginning[], from: number) {
  const beginnings = [...known]
  let start = stream.indexOf(frameStart, from)
  while (start >= 0) {
    const length = frameLengthAt(stream.subarray(start, start + 4))
    if (length === null) return { beginnings, searchedTo: start }
    if (length > 0) {
      const around = beginnings.at(-beginningsInside)
      if (around && around.end > start) beginnings.splice(-beginningsInside, 1)
      beginnings.push({ start, end: start + length })
    }
    start = stream.indexOf(frameStart, start + 1)
  }
  return { beginnings, searchedTo: stream.length }
}
