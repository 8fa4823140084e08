// What a light needs to know of music: how loud it is, in which bands, and when a beat strikes. Levels are relative: to
// the background, which is learnt from quiet passages, and to the loudest sound of the last moments.

export type MusicAnalysisFrame = {
  /** There is more than the background to hear. While there isn't, all levels are 0. */
  gateOpen: boolean
  /** All from 0 to 1. */
  volume: number
  /** Below 250 Hz. */
  bass: number
  mid: number
  /** Above 2,000 Hz. */
  high: number
  /** How hard a beat strikes. */
  visualConfidence: number
  /** Counts beats, in 16 bits. */
  visualSequence: number
}

type Options = {
  /** Samples per second. */
  sampleRate?: number
  frameSamples?: number
}

const quietState = () => ({
  /** The microphone's own offset. */
  dc: 0,
  bassFilter: 0,
  midFilter: 0,
  rawSquares: 0,
  bassSquares: 0,
  midSquares: 0,
  highSquares: 0,
  sampleCount: 0,
  /** A chunk may end in the middle of a sample. */
  pendingLowByte: null as number | null,
  noiseFloor: 0.008,
  volumePeak: 0.02,
  bandPeak: 0.02,
  previousVolume: 0,
  previousBass: 0,
  framesSinceHit: 1000,
  visualSequence: 0,
})

export class MusicFeatureAnalyzer {
  readonly #frameSamples: number
  readonly #bassAlpha: number
  readonly #midAlpha: number
  /** Frames from one beat to the next, at least. */
  readonly #refractoryFrames: number
  #state = quietState()

  /** By default 20 ms to a frame. */
  constructor({ sampleRate = 16_000, frameSamples = 320 }: Options = {}) {
    requirePositiveInteger('sampleRate', sampleRate)
    requirePositiveInteger('frameSamples', frameSamples)
    this.#frameSamples = frameSamples
    this.#bassAlpha = lowPassAlpha(250, sampleRate)
    this.#midAlpha = lowPassAlpha(2000, sampleRate)
    this.#refractoryFrames = Math.max(1, Math.round((sampleRate * 0.12) / frameSamples))
  }

  /** What was learnt so far. */
  get state(): Readonly<ReturnType<typeof quietState>> {
    return this.#state
  }

  reset(): void {
    this.#state = quietState()
  }

  /** Takes little-endian samples of 16 bits, and the sensitivity in percent. Gives the frames that they completed. */
  addPcm16(bytes: Uint8Array, sensitivity: number): MusicAnalysisFrame[] {
    const frames: MusicAnalysisFrame[] = []
    const state = this.#state
    for (const byte of bytes) {
      if (state.pendingLowByte === null) {
        state.pendingLowByte = byte
        continue
      }
      const value = state.pendingLowByte + 256 * byte
      state.pendingLowByte = null
      this.#consumeSample(value < 0x8000 ? value : value - 0x10000)
      if (state.sampleCount === this.#frameSamples) frames.push(this.#finishFrame(wholePercent(sensitivity)))
    }
    return frames
  }

  #consumeSample(value: number): void {
    const state = this.#state
    const raw = value / 0x8000
    state.dc += 0.001 * (raw - state.dc)
    const sound = raw - state.dc
    state.bassFilter += this.#bassAlpha * (sound - state.bassFilter)
    state.midFilter += this.#midAlpha * (sound - state.midFilter)

    state.rawSquares += sound ** 2
    state.bassSquares += state.bassFilter ** 2
    state.midSquares += (state.midFilter - state.bassFilter) ** 2
    state.highSquares += (sound - state.midFilter) ** 2
    state.sampleCount += 1
  }

  // Each step rests on what the steps before it have just changed.
  #finishFrame(sensitivity: number): MusicAnalysisFrame {
    const state = this.#state
    const { loudness, bands } = this.#takeLevels()

    // Quiet passages teach the background soon, loud ones hardly.
    const learning = loudness < state.noiseFloor * 1.5 ? 0.04 : 0.001
    state.noiseFloor += learning * (loudness - state.noiseFloor)
    const excess = Math.max(0, loudness - state.noiseFloor * 1.15)
    state.volumePeak = Math.max(0.02, excess, state.volumePeak * 0.96)
    const volume = clampToOne(excess / state.volumePeak)
    const gateOpen = loudness > state.noiseFloor * (2.2 - 0.012 * sensitivity) && volume > 0.04

    state.bandPeak = Math.max(0.01, ...bands, state.bandPeak * 0.97)
    const [bass = 0, mid = 0, high = 0] = bands.map((level) =>
      gateOpen ? clampToOne(level / state.bandPeak) : 0,
    )

    const onset = Math.max(0, volume - state.previousVolume) + 0.45 * Math.max(0, bass - state.previousBass)
    const isBeat =
      gateOpen && onset >= 0.38 - 0.0023 * sensitivity && state.framesSinceHit >= this.#refractoryFrames
    if (isBeat) state.visualSequence = (state.visualSequence + 1) % 0x10000
    state.framesSinceHit = isBeat ? 0 : state.framesSinceHit + 1
    state.previousVolume = volume
    state.previousBass = bass

    return {
      gateOpen,
      volume: gateOpen ? volume : 0,
      bass,
      mid,
      high,
      visualConfidence: gateOpen ? clampToOne(onset / 0.5) : 0,
      visualSequence: state.visualSequence,
    }
  }

  /** Root mean squares of the frame, which ends with it. */
  #takeLevels() {
    const state = this.#state
    const { rawSquares, bassSquares, midSquares, highSquares, sampleCount } = state
    Object.assign(state, { rawSquares: 0, bassSquares: 0, midSquares: 0, highSquares: 0, sampleCount: 0 })
    return {
      loudness: Math.sqrt(rawSquares / sampleCount),
      bands: [bassSquares, midSquares, highSquares].map((squares) => Math.sqrt(squares / sampleCount)),
    }
  }
}

const lowPassAlpha = (hertz: number, sampleRate: number) => 1 - Math.exp((-2 * Math.PI * hertz) / sampleRate)

const clampToOne = (value: number) => Math.min(1, Math.max(0, value))

/** What is no number counts as 0. */
export const wholePercent = (value: number): number =>
  Number.isFinite(value) ? Math.trunc(Math.min(100, Math.max(0, value))) : 0

function requirePositiveInteger(name: string, value: number) {
  if (!Number.isInteger(value) || value <= 0) throw new RangeError(`${name} must be a positive integer`)
}
