// How a strip lies folded on the screen: rows of five segments, every second one running back.

import { clamp } from './colors'

export type SerpentineVariant = 'selection' | 'paint'

export const serpentineMeasures = {
  selection: { rowHeight: 62, trackTop: 24, trackThickness: 20, padding: 4, turnWidth: 38 },
  paint: { rowHeight: 42, trackTop: 9, trackThickness: 24, padding: 6, turnWidth: 42 },
} as const

export const sidePadding = 3

export type Point = { x: number; y: number }

/** Every segment from one to the other, both included. */
export function segmentIndexesBetween(a: number, b: number): number[] {
  const first = Math.min(a, b)
  return Array.from({ length: Math.abs(a - b) + 1 }, (_, step) => first + step)
}

/** A drawing finger may go anywhere. */
export const shouldCapturePaintSwipe = (dx: number, dy: number) => Math.hypot(dx, dy) > 6

/** Selecting goes sideways, because up and down scrolls the page. */
export const shouldCaptureSegmentSwipe = (dx: number, dy: number) =>
  Math.abs(dx) > 6 && Math.abs(dx) > 1.2 * Math.abs(dy)

export function serpentineGrid(count: number) {
  const columns = clamp(count, 1, 5)
  return { columns, rows: Math.ceil(count / columns) }
}

type Serpentine = { count: number; width: number; variant: SerpentineVariant }

/** The segment under a finger, on its marker or its track. */
export function segmentAt({ x, y }: Point, { count, width, variant }: Serpentine): number | null {
  const { rowHeight, trackTop, trackThickness, padding } = serpentineMeasures[variant]
  const { columns, rows } = serpentineGrid(count)
  const cell = (width - 2 * sidePadding) / columns
  const insideX = x - sidePadding
  const insideY = y - padding
  const column = Math.floor(insideX / Math.max(1, cell))
  const row = Math.floor(insideY / rowHeight)

  const isInside = insideX >= 0 && insideX < cell * columns && column < columns && row >= 0 && row < rows
  if (!isInside || insideY - row * rowHeight > trackTop + trackThickness + 4) return null

  // A row that runs back starts at the right.
  const step = row % 2 === 1 ? columns - 1 - column : column
  const index = row * columns + step
  return index < count ? index : null
}

/** From the start of one cell to the next in a plain grid. */
const gridPitch = 45

export function segmentInGrid({ x, y }: Point, { count, width }: { count: number; width: number }) {
  const columns = Math.max(1, Math.floor((width + 7) / gridPitch))
  const column = Math.max(0, Math.floor(x / gridPitch))
  const index = Math.max(0, Math.floor(y / gridPitch)) * columns + column
  return column < columns && index < count ? index : null
}
