// How long before or after sunrise or sunset, as a direction and a length in minutes.

import type { SolarTime } from '../model'

export type SolarDirection = 'before' | 'on-time' | 'after'

const firstOffset = 15

export const directionOf = ({ offsetMinutes }: SolarTime): SolarDirection =>
  offsetMinutes === 0 ? 'on-time' : offsetMinutes < 0 ? 'before' : 'after'

export function inDirection(time: SolarTime, direction: SolarDirection, longest: number): SolarTime {
  const length = Math.min(longest, Math.abs(time.offsetMinutes)) || firstOffset
  return { ...time, offsetMinutes: direction === 'on-time' ? 0 : signed(length, direction) }
}

/** In the direction that it has. `shortest` takes the place of no length at all. */
export function withLength(
  time: SolarTime,
  length: number,
  { longest, shortest }: { longest: number; shortest: number },
): SolarTime {
  return { ...time, offsetMinutes: signed(Math.min(longest, length) || shortest, directionOf(time)) }
}

const signed = (length: number, direction: SolarDirection) => (direction === 'before' ? -length : length)
