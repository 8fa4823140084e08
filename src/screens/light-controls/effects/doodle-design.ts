// The panel and the library write the same doodle in two forms.

import type { StripDoodleDesign } from '../../../domain'
import type { DoodleDesign } from '../doodle-canvas'

/**
 * Turns the colour triple into named channels and the role into a flag, which is true for
 * 'background' alone.
 */
export const doodleFromDesign = ({ segmentCount, canvas, effect, speed }: StripDoodleDesign) => ({
  segmentCount,
  effect,
  speed,
  canvas: canvas.map(({ rgb: [red, green, blue], brightness, role }) => ({
    color: { red, green, blue },
    brightness,
    background: role === 'background',
  })),
})

/**
 * The design is spread first, so its kind and segment count stay, and the panel replaces only
 * effect, speed and canvas. A cell that isn't background is written as 'fill'.
 */
export const doodleIntoDesign = (
  design: StripDoodleDesign,
  { canvas, effect, speed }: DoodleDesign,
): StripDoodleDesign => ({
  ...design,
  effect,
  speed,
  canvas: canvas.map(({ color: { red, green, blue }, brightness, background }) => ({
    rgb: [red, green, blue],
    brightness,
    role: background ? 'background' : 'fill',
  })),
})
