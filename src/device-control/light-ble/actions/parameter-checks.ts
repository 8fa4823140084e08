/*
 * Checks values that come with a command and narrows their types, throwing the caller's code for a
 * bad number.
 */
import { isNumberWithin, isPlainRecord, isWholeNumber, isWholeNumberWithin } from '../../../domain'
import type { ChannelColor } from '../../core'
import { toDeviceSemanticColor16 } from '../color-conversions'

export function requirePercent(value: unknown, code: string): asserts value is number {
  // Fractions are allowed, unlike in requireByte.
  if (!isNumberWithin(value, 0, 100)) throw new Error(code)
}

export function requireByte(value: unknown, code: string): asserts value is number {
  if (!isWholeNumberWithin(value, 0, 255)) throw new Error(code)
}

export const isIndex = (value: unknown): value is number => isWholeNumber(value) && value >= 0

export function requireColor(value: unknown): ChannelColor {
  if (!isPlainRecord(value)) throw new RangeError('light_color_channel_out_of_range')
  const color = value as ChannelColor
  // Called only because it throws for a bad channel. The colour is returned unrounded, so 254.6
  // stays 254.6.
  toDeviceSemanticColor16(color)
  return color
}
