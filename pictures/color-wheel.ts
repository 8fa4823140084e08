// Draws the colour wheel, with the app's own colour maths: npx tsx pictures/color-wheel.ts
// Red is at the top, hues run clockwise, and colours are full shortly before the rim. Outside the disc it is transparent.

import { writeFileSync } from 'node:fs'
import { crc32, deflateSync } from 'node:zlib'
import { hsvToRgb } from '../src/light-protocol'

const diameter = 252
const fullSaturationAt = 0.93

// React Native picks the file by its suffix; the sides are 252, 504 and 756 pixels.
for (const [suffix, density] of Object.entries({ '': 1, '@2x': 2, '@3x': 3 })) {
  const file = new URL(`../src/assets/images/light-color-wheel${suffix}.png`, import.meta.url)
  writeFileSync(file, png(diameter * density, wheelPixel))
}

function wheelPixel(x: number, y: number, size: number): number[] {
  const radius = size / 2
  // Measures from the pixel's middle: with size 252, columns 125 and 126 lie at -0.5 and 0.5.
  const right = x + 0.5 - radius
  const up = radius - y - 0.5
  const distance = Math.hypot(right, up)
  // With right as the first argument, the angle starts at the top and grows clockwise: 90 at the
  // right, but -90 at the left, so hsvToRgb gets negative hues too.
  const hue = (Math.atan2(right, up) * 180) / Math.PI
  const saturation = Math.min(1, distance / (fullSaturationAt * radius))
  const { red, green, blue } = hsvToRgb({ hue, saturation, value: 1 })
  // Smooths the rim over one pixel: at radius 126, a distance of 125.6 gives 0.4 and an alpha of
  // 102.
  const covered = Math.min(1, Math.max(0, radius - distance))
  return covered === 0 ? [0, 0, 0, 0] : [red, green, blue, Math.round(covered * 255)]
}

function png(size: number, pixel: (x: number, y: number, size: number) => number[]): Buffer {
  const rows = Array.from({ length: size }, (_, y) =>
    Array.from({ length: size }, (_, x) => pixel(x, y, size)).flat(),
  )
  // PNG treats the line above the first as zeros.
  const emptyRow = rows[0]?.map(() => 0) ?? []
  const lines = rows.map((row, y) => smallestLine(row, rows[y - 1] ?? emptyRow))
  const header = Buffer.alloc(13)
  header.writeUInt32BE(size, 0)
  header.writeUInt32BE(size, 4)
  // Eight bits for each of red, green, blue and alpha; the remaining header bytes stay 0.
  header.set([8, 6], 8)
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(lines), { level: 9, memLevel: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/** PNG stores differences from the pixels before and above; which ones are best differs from line to line. */
function smallestLine(row: number[], above: number[]): Buffer {
  // Four bytes back is the same channel of the pixel before; the first pixel has none and gets 0.
  const before = (values: number[], index: number) => values[index - 4] ?? 0
  // The order is fixed by PNG: a guess's index is its filter number, written as the line's first
  // byte.
  const guesses = [
    () => 0,
    (index: number) => before(row, index),
    (index: number) => above[index] ?? 0,
    (index: number) => (before(row, index) + (above[index] ?? 0)) >> 1,
    (index: number) => nearest(before(row, index), above[index] ?? 0, before(above, index)),
  ]
  const lines = guesses.map((guess, kind) =>
    Buffer.from([kind, ...row.map((value, index) => (value - guess(index)) & 0xff)]),
  )
  // Bytes wrap around, so 254 stands for -2 and costs 2. Small differences tend to compress
  // better.
  const cost = (line: Buffer) => line.reduce((sum, value) => sum + Math.min(value, 256 - value), 0)
  return lines.reduce((best, line) => (cost(line) < cost(best) ? line : best))
}

/**
 * PNG's Paeth filter. Left 10, above 20 and corner 12 give 18, so above wins. Ties must go to
 * left, then above, as readers decide the same way.
 */
function nearest(left: number, above: number, corner: number): number {
  const guess = left + above - corner
  const [a, b, c] = [Math.abs(guess - left), Math.abs(guess - above), Math.abs(guess - corner)]
  if (a <= b && a <= c) return left
  return b <= c ? above : corner
}

function chunk(type: string, data: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(type), data])
  // The length counts the data alone, while the checksum covers the type as well.
  const lengths = Buffer.alloc(8)
  lengths.writeUInt32BE(data.length, 0)
  lengths.writeUInt32BE(crc32(named), 4)
  return Buffer.concat([lengths.subarray(0, 4), named, lengths.subarray(4)])
}
