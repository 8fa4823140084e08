// A linear gradient as flat bands of colour, which every phone draws alike.

export const bandCount = 28

type Color = { red: number; green: number; blue: number; opacity: number }

/** The bands' colours from the first to the last. Without `locations` the colours are spread evenly. */
export function gradientBands(colors: readonly string[], locations?: readonly number[]): string[] {
  // Three colours stand at 0, 0.5 and 1. A single one stands at 0, where `Math.max` prevents 0 /
  // 0. An index without a location takes its even place.
  const stops = colors.map((text, index) => ({
    color: parseColor(text),
    position: locations?.[index] ?? index / Math.max(1, colors.length - 1),
  }))

  return Array.from({ length: bandCount }, (_, band) => {
    const position = band / (bandCount - 1)
    const reached = stops.findIndex((stop) => stop.position >= position)
    // Before the first stop this still picks the first pair, and past the last one, where
    // `findIndex` gives -1, the last pair; `clamp` then holds the end colour. A single colour is
    // paired with itself.
    const upperIndex = reached < 0 ? stops.length - 1 : Math.min(Math.max(reached, 1), stops.length - 1)
    const upper = stops[upperIndex]
    const lower = stops[Math.max(0, upperIndex - 1)]
    // Without colours every band is transparent.
    if (!upper || !lower) return 'transparent'

    // Two stops in the same place would otherwise divide by zero.
    const span = Math.max(0.0001, upper.position - lower.position)
    return mix(lower.color, upper.color, clamp((position - lower.position) / span))
  })
}

/**
 * Opacity keeps three decimals: from 0.5 to 1 at 13 / 27 it is 0.741.
 */
function mix(from: Color, to: Color, share: number) {
  const between = (a: number, b: number) => a + (b - a) * share
  const channels = [
    Math.round(between(from.red, to.red)),
    Math.round(between(from.green, to.green)),
    Math.round(between(from.blue, to.blue)),
    Math.round(between(from.opacity, to.opacity) * 1000) / 1000,
  ]
  return `rgba(${channels.join(', ')})`
}

const clamp = (share: number) => Math.min(1, Math.max(0, share))

const transparentBlack: Color = { red: 0, green: 0, blue: 0, opacity: 0 }

function parseColor(text: string): Color {
  // Doubling each digit turns '#fa0' into 'ffaa00', so both lengths are read in pairs.
  const hex = text.match(/^#([\da-f]{6})/i)?.[1] ?? text.match(/^#([\da-f]{3})$/i)?.[1]?.replace(/./g, '$&$&')
  if (hex) {
    const [red = 0, green = 0, blue = 0] = [0, 2, 4].map((start) =>
      Number.parseInt(hex.slice(start, start + 2), 16),
    )
    return { red, green, blue, opacity: 1 }
  }
  const channels = text
    .match(/rgba?\(([^)]*)\)/)?.[1]
    ?.split(',')
    .map(Number)
  // A name such as 'tomato' ends here and is drawn as nothing at all.
  if (!channels || channels.length < 3 || channels.some(Number.isNaN)) return transparentBlack
  const [red = 0, green = 0, blue = 0, opacity = 1] = channels
  return { red, green, blue, opacity }
}
