/*
 * Feeds made-up sounds to the analyzer as 16-bit PCM bytes and checks the frames it returns and
 * the state it keeps. A frame is 640 bytes, or 320 samples, and lasts 20 ms. Noise floor, peaks
 * and beat count carry over from one call to the next, so the order of the sounds within a test
 * matters; each test starts with a fresh analyzer.
 */
import { beforeEach, expect, test } from 'vitest'
import { MusicFeatureAnalyzer } from './music-feature-analyzer'
import { type Sound, silence, soundBytes, squareWave, tone } from './sounds.fixture'

let analyzer: MusicFeatureAnalyzer

beforeEach(() => {
  analyzer = new MusicFeatureAnalyzer()
})

const hear = (sound: Sound, frames = 1, sensitivity = 70) =>
  analyzer.addPcm16(soundBytes(sound, frames), sensitivity)

test('silence lowers what counts as background', () => {
  const nothing = { gateOpen: false, volume: 0, bass: 0, mid: 0, high: 0, visualConfidence: 0 }
  expect(hear(silence)).toEqual([{ ...nothing, visualSequence: 0 }])
  const { noiseFloor, volumePeak, bandPeak, framesSinceHit } = analyzer.state
  // That is 0.96 of 0.008, the floor from which the square wave's test below reckons. The volume's
  // peak stays at 0.02 in the same frame.
  expect(noiseFloor).toBeCloseTo(0.00768, 12)
  expect(bandPeak).toBeCloseTo(0.0194, 12)
  expect({ volumePeak, framesSinceHit }).toEqual({ volumePeak: 0.02, framesSinceHit: 1001 })
})

// Bytes are held back until 640 are there: 639 + 0 + 1 completes one frame. 100 + 100 + 1081 makes
// two and leaves a single byte, half a sample, waiting.
test.each([
  { lengths: [639, 0, 1], frames: [0, 0, 1] },
  { lengths: [1280], frames: [2] },
  { lengths: [100, 100, 1081], frames: [0, 0, 2] },
])('chunks of $lengths bytes complete $frames frames', ({ lengths, frames }) => {
  const bytes = soundBytes(tone(1000), 3)
  const whole = new MusicFeatureAnalyzer().addPcm16(bytes, 70)
  let start = 0
  const heard = lengths.map((length) => {
    start += length
    return analyzer.addPcm16(bytes.subarray(start - length, start), 70)
  })
  expect(heard.map((part) => part.length)).toEqual(frames)
  // Where the chunks are cut makes no difference to the frames.
  expect(heard.flat()).toEqual(whole.slice(0, heard.flat().length))
})

test('samples are signed, their low byte first', () => {
  for (const [bytes, value] of [
    [[0x00, 0x80], -1],
    [[0xff, 0x7f], 32_767 / 32_768],
  ] as const) {
    // The offset moves by a thousandth towards each sample, so it must start from zero for both
    // values. One sample is enough to see it, long before a frame is complete.
    analyzer.reset()
    analyzer.addPcm16(Uint8Array.from(bytes), 70)
    expect(analyzer.state.dc).toBeCloseTo(0.001 * value, 12)
  }
})

test('a sudden tone is a beat, and in the end background', () => {
  const first = { gateOpen: true, volume: 1, mid: 1, visualConfidence: 1, visualSequence: 1 }
  expect(hear(tone(1000))).toMatchObject([first])
  const rest = hear(tone(1000), 1499)
  expect(rest.at(-1)).toMatchObject({ gateOpen: false, volume: 0, mid: 0, visualSequence: 1 })
  // The first entry of the rest is the second frame heard, hence + 2 to count from one. The gate
  // closes for good after about 1080 frames of 20 ms, of the 1500 played.
  const lastOpenFrame = rest.findLastIndex(({ gateOpen }) => gateOpen) + 2
  expect(lastOpenFrame * 0.02).toBeCloseTo(21.6, 0)
})

test('the background is learnt before loudness is measured against it', () => {
  hear(squareWave(0.5))
  const { noiseFloor, volumePeak } = analyzer.state
  // Solves the floor's step for the loudness: the floor has moved from 0.008 by a thousandth of
  // the distance. For 0.5 it stands at 0.008492.
  const loudness = (noiseFloor - 0.008) / 0.001 + 0.008
  expect(loudness).toBeCloseTo(0.5, 3)
  // With the floor from before the step, the peak would be off by about 0.0006, which nine digits
  // reveal.
  expect(volumePeak).toBeCloseTo(loudness - 1.15 * noiseFloor, 9)
})

// At the lowest sensitivity this hum is background, at the highest it is music. Its volume was there before, its bass is new.
test('a beat is what rises against the frame before', () => {
  const hum = tone(100, 0.0226)
  expect(hear(hum, 1, 0)).toMatchObject([{ gateOpen: false, visualSequence: 0 }])
  // The volume is remembered even though the gate was closed.
  expect(analyzer.state.previousVolume).toBeGreaterThan(0.2)
  // Skipping the first 640 bytes lets the hum go on where the first frame ended.
  const [frame] = analyzer.addPcm16(soundBytes(hum, 2).subarray(640), 100)
  expect(frame).toMatchObject({ gateOpen: true, visualSequence: 1 })
  const { bass = 0, visualConfidence } = frame ?? {}
  expect(bass).toBeGreaterThan(0.5)
  // Just the bass has risen, so it alone makes up the confidence: a bass of 0.6 gives 0.54.
  expect(visualConfidence).toBeCloseTo((0.45 * bass) / 0.5, 1)
})

test('beats are counted seven frames apart at least', () => {
  const beatsWithPause = (pause: number) => {
    analyzer.reset()
    hear(tone(1000))
    // With a pause of 7 there are six silent frames, and the next tone is the seventh frame after
    // the first beat. With 6 it comes one frame too early and isn't counted.
    hear(silence, pause - 1)
    return hear(tone(1000)).at(-1)?.visualSequence
  }
  expect([6, 7].map(beatsWithPause)).toEqual([1, 2])
})

// The sensitivity is held within 0 to 100, loses its fraction, and counts as 0 when it is no
// number.
test.each([
  [150, 100],
  [-5, 0],
  [42.9, 42],
  [Number.NaN, 0],
])('a sensitivity of %s acts as %s', (given, effective) => {
  const other = new MusicFeatureAnalyzer()
  for (const amplitude of [0.02, 0.05, 0.02, 0.3]) {
    const bytes = soundBytes(tone(300, amplitude), 8)
    expect(analyzer.addPcm16(bytes, given)).toEqual(other.addPcm16(bytes, effective))
  }
})

test('a frame and a second have whole samples', () => {
  // Both values are wrong here, and the sample rate is the one reported.
  expect(() => new MusicFeatureAnalyzer({ sampleRate: 0, frameSamples: 0 })).toThrow(
    new RangeError('sampleRate must be a positive integer'),
  )
  expect(() => new MusicFeatureAnalyzer({ frameSamples: 2.5 })).toThrow(
    new RangeError('frameSamples must be a positive integer'),
  )
})
