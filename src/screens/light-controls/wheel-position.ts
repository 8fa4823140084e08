// The wheel has red at the top and goes on clockwise; its middle is white.

import { clamp, type HsvColor } from './colors'
import type { Point } from './serpentine'

/** Full saturation starts a little inside the rim, so that a finger can reach it. */
const usableRadius = (width: number) => width / 2 - 8

export function wheelColorAt({ x, y }: Point, width: number): Pick<HsvColor, 'hue' | 'saturation'> {
  const dx = x - width / 2
  const dy = y - width / 2
  return {
    hue: ((Math.atan2(dy, dx) * 180) / Math.PI + 90 + 360) % 360,
    saturation: Math.min(1, Math.hypot(dx, dy) / usableRadius(width)),
  }
}

export function wheelPlaceOf({ hue, saturation }: HsvColor, width: number): Point {
  const angle = ((hue - 90) * Math.PI) / 180
  const distance = clamp(saturation, 0, 1) * usableRadius(width)
  return { x: width / 2 + distance * Math.cos(angle), y: width / 2 + distance * Math.sin(angle) }
}
