/*
 * Tracks which of the 256 one-byte request numbers are taken. A set of numbers in use is shared by
 * allocate, which searches upward from a cursor, and by reserve and release, which take a number
 * from the caller.
 */
import { assertByte } from '../bytes'

const sequenceCount = 256

/** Hands out request numbers in rising order, so that a number just released isn't used again at once. */
export class OrvoBleSequenceAllocator {
  #next = 0
  readonly #inUse = new Set<number>()

  constructor(initialSequence = 0) {
    this.reset(initialSequence)
  }

  get inUseCount(): number {
    return this.#inUse.size
  }

  allocate(): number {
    for (let step = 0; step < sequenceCount; step++) {
      // With the cursor at 255, step 1 wraps to 0.
      const sequence = (this.#next + step) % sequenceCount
      if (this.#inUse.has(sequence)) continue
      this.#inUse.add(sequence)
      this.#next = (sequence + 1) % sequenceCount
      return sequence
    }
    throw new Error('All 256 ORVO-BLE request sequences are in use')
  }

  reserve(sequence: number): void {
    // The check in isInUse also keeps numbers that aren't bytes out of the set. The cursor stays
    // put; allocate skips the reserved number when it gets there.
    if (this.isInUse(sequence)) throw new Error(`ORVO-BLE sequence ${sequence} is already in use`)
    this.#inUse.add(sequence)
  }

  /** Whether the number was in use. */
  release(sequence: number): boolean {
    assertByte('sequence', sequence)
    return this.#inUse.delete(sequence)
  }

  isInUse(sequence: number): boolean {
    assertByte('sequence', sequence)
    return this.#inUse.has(sequence)
  }

  reset(initialSequence = 0): void {
    // Checked before anything is cleared, so a bad start leaves the numbers in use as they were.
    assertByte('initialSequence', initialSequence)
    this.#inUse.clear()
    this.#next = initialSequence
  }
}
