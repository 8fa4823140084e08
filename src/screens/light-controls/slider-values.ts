import { clamp } from './colors'

export type SliderScale = { minimum: number; maximum: number; step: number }

/** Never nothing, so that equal ends divide too. */
const rangeOf = ({ minimum, maximum }: SliderScale) => Math.max(maximum - minimum, Number.EPSILON)

export const shareOfTrack = (value: number, scale: SliderScale) =>
  clamp((value - scale.minimum) / rangeOf(scale), 0, 1)

/** The value under a finger; values lie whole steps from the minimum. */
export function valueAt(x: number, width: number, scale: SliderScale): number {
  const distance = (clamp(x, 0, width) / width) * rangeOf(scale)
  const snapped = scale.minimum + Math.round(distance / scale.step) * scale.step
  return clamp(snapped, scale.minimum, scale.maximum)
}

export const valueAfterSteps = (value: number, steps: number, { minimum, maximum, step }: SliderScale) =>
  clamp(value + steps * step, minimum, maximum)

/** Whole, with halves away from zero. */
export const wholeValue = (value: number) => Math.sign(value) * Math.round(Math.abs(value))
