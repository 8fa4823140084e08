// Sounds as the phone's microphone gives them: 16,000 samples a second, 320 to a frame.

/** The sample with this number, from -1 to 1. */
export type Sound = (index: number) => number

export const silence: Sound = () => 0

export const tone =
  (hertz: number, amplitude = 0.5): Sound =>
  (index) =>
    amplitude * Math.sin((2 * Math.PI * hertz * index) / 16_000)

/** Swings with every sample. */
export const squareWave =
  (amplitude: number): Sound =>
  (index) =>
    index % 2 === 0 ? amplitude : -amplitude

export function soundBytes(sound: Sound, frames = 1): Uint8Array {
  const bytes = new DataView(new ArrayBuffer(frames * 640))
  for (let index = 0; index < frames * 320; index++) {
    bytes.setInt16(index * 2, Math.round(sound(index) * 32_767), true)
  }
  return new Uint8Array(bytes.buffer)
}
