// The app doesn't use this yet.

// Every step keeps its order of operations: another one could round to a neighbouring colour.

import { RGBW8_BLACK, type Rgbw8Color } from '../light/colors'
import type { DiyLayer, DiyLayerProgram } from './diy-layer-program'

/** The colour of every segment under the program's static layers. A higher layer hides the lower ones. */
export function renderStaticDiyColors(program: DiyLayerProgram): Rgbw8Color[] {
  const colors = Array.from({ length: program.segmentCount }, () => ({ ...RGBW8_BLACK }))
  // Layers are painted in array order, so where two share a segment the later one overwrites the
  // earlier.
  for (const layer of program.layers) {
    if (!layer.enabled || layer.effect !== 'static') continue
    // A position counts along the strip, not in the order of selection. The copy is needed because
    // sorting works in place and would reorder the program's own list.
    const segments = [...layer.selectedSegments].sort((a, b) => a - b)
    for (const [position, segment] of segments.entries()) {
      colors[segment] = dim(baseColor(layer, position), brightnessPercent(layer, position))
    }
  }
  return colors
}

function baseColor({ id, palette, color, selectedSegments }: DiyLayer, position: number): Rgbw8Color {
  if (palette.length === 1 || color.distribution === 'uniform') return paletteColor(palette, 0)

  const last = selectedSegments.length - 1
  const place = color.direction === 'reverse' ? last - position : position
  if (color.distribution === 'random') return paletteColor(palette, hash(place, id) % palette.length)
  if (!color.gradientEnabled) return paletteColor(palette, place % palette.length)

  // With three colours on five segments, place 1 gives 1 / 4 * 2 = 0.5, halfway between colours 0
  // and 1. The last place gives exactly 2, where the next index is held at 2 and the share is 0. A
  // single segment takes the first colour, which avoids 0 / 0.
  const along = (last === 0 ? 0 : place / last) * (palette.length - 1)
  const index = Math.floor(along)
  const next = Math.min(index + 1, palette.length - 1)
  return blend(paletteColor(palette, index), paletteColor(palette, next), along - index)
}

function brightnessPercent({ brightness, color, selectedSegments }: DiyLayer, position: number): number {
  const { mode, minimum, maximum } = brightness
  const last = selectedSegments.length - 1
  if (mode === 'uniform' || last === 0) return maximum
  const place = color.direction === 'reverse' ? last - position : position
  // From 20 to 100 over five segments this gives 20, 40, 60, 80 and 100. A single segment has
  // returned the maximum above, as its share would be 0 / 0.
  return Math.round(minimum + (maximum - minimum) * (place / last))
}

/** Random to the eye, the same with every call. */
function hash(place: number, id: string): number {
  let value = place + 1
  // The remainder keeps the value below 2 ** 32, so the product stays exact in a double and never
  // turns negative, as the palette index requires.
  for (let index = 0; index < id.length; index += 1) value = (value * 31 + id.charCodeAt(index)) % 2 ** 32
  return value
}

const paletteColor = (palette: readonly Rgbw8Color[], index: number) => palette[index] ?? RGBW8_BLACK

function blend(from: Rgbw8Color, to: Rgbw8Color, share: number): Rgbw8Color {
  return mapChannels((channel) => Math.round(from[channel] + (to[channel] - from[channel]) * share))
}

function dim(color: Rgbw8Color, percent: number): Rgbw8Color {
  const scale = percent / 100
  return mapChannels((channel) => Math.round(color[channel] * scale))
}

function mapChannels(level: (channel: keyof Rgbw8Color) => number): Rgbw8Color {
  return { red: level('red'), green: level('green'), blue: level('blue'), white: level('white') }
}
