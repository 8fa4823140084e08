/**
 * Limits, rounds and pads numbers; if the limits cross, `most` wins.
 */
export const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** Halves are rounded up. */
export const roundWithin = (value: number, least: number, most: number) =>
  clamp(Math.round(value), least, most)

/**
 * Pads but never cuts: 7 gives "07", 123 stays "123".
 */
export const twoDigits = (value: number) => String(value).padStart(2, '0')
