/** Halves are rounded up. */
export const roundWithin = (value: number, min: number, max: number) =>
  Math.min(max, Math.max(min, Math.round(value)))

/**
 * Pads but never shortens: 7 gives "07", 123 stays "123".
 */
export const twoDigits = (value: number) => String(value).padStart(2, '0')
