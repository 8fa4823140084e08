// The wheel has red at the top and goes on clockwise; its middle is white. Places are fractions of its frame.

import type { HsvColor } from '../light-protocol'

type Point = { x: number; y: number }
type Frame = { left: number; top: number; width: number; height: number }

/** Where saturation is full. */
const radius = 0.47

export function colorWheelCursorPosition({ hue, saturation }: HsvColor): Point {
  const angle = ((hue - 90) * Math.PI) / 180
  const distance = saturation * radius
  return { x: 0.5 + Math.cos(angle) * distance, y: 0.5 + Math.sin(angle) * distance }
}

/** The value stays. A wheel without a size picks nothing. */
export function colorWheelValueAtPoint(
  color: HsvColor,
  { x, y }: Point,
  { left, top, width, height }: Frame,
): HsvColor {
  if (width <= 0 || height <= 0) return color
  const dx = (x - left) / width - 0.5
  const dy = (y - top) / height - 0.5
  return {
    ...color,
    hue: ((Math.atan2(dy, dx) * 180) / Math.PI + 450) % 360,
    saturation: Math.min(1, Math.hypot(dx, dy) / radius),
  }
}
