// The app doesn't use this yet.

import { isWholeNumberWithin } from '../../domain'

/** A quick choice of a strip's segments; null for a preset that doesn't exist. */
export function selectionFor(
  preset: string,
  selected: readonly number[],
  segmentCount: number,
): number[] | null {
  const isChosen = presetRule(preset, selected, Math.ceil(segmentCount / 2))
  return isChosen && Array.from({ length: segmentCount }, (_, segment) => segment).filter(isChosen)
}

function presetRule(preset: string, selected: readonly number[], half: number) {
  switch (preset) {
    case 'all':
      return () => true
    case 'clear':
      return () => false
    case 'first-half':
      return (segment: number) => segment < half
    case 'second-half':
      return (segment: number) => segment >= half
    // People count segments from one.
    case 'odd':
      return (segment: number) => segment % 2 === 0
    case 'even':
      return (segment: number) => segment % 2 === 1
    case 'invert': {
      const chosen = new Set(selected)
      return (segment: number) => !chosen.has(segment)
    }
    default:
      return null
  }
}

/** Each segment once, in order, without those that the strip doesn't have. */
export function cleanSelection(selected: readonly number[], segmentCount: number): number[] {
  return [...new Set(selected)]
    .filter((segment) => isWholeNumberWithin(segment, 0, segmentCount - 1))
    .sort((a, b) => a - b)
}

/** Segments row by row as one sees them where a strip lies folded: every second row runs back. */
export function snakeVisualIndexes(count: number, perRow = 10): number[] {
  if (!Number.isInteger(count) || count < 0 || !Number.isInteger(perRow) || perRow < 1) return []
  return Array.from({ length: Math.ceil(count / perRow) }, (_, row) => {
    const start = row * perRow
    const indexes = Array.from({ length: Math.min(perRow, count - start) }, (_, step) => start + step)
    return row % 2 === 1 ? indexes.reverse() : indexes
  }).flat()
}
