// The lines that a folded strip draws, row by row.

import { clamp } from './colors'
import { type SerpentineVariant, serpentineGrid, serpentineMeasures, sidePadding } from './serpentine'

export const unlitColor = '#334048'

export type StripPiece = {
  index: number
  /** Where its cell begins, and the middle of the free part of its track. */
  left: number
  middle: number
  /** The middle line of its track, with its half of the turns beside it, from the row's top. */
  path: string
  /** Where it touches the piece before it in the same row. */
  seam: number | null
  /** The middle of the strip's round start or end. */
  caps: number[]
}

export type StripShape = { count: number; width: number; variant: SerpentineVariant }

export const cellWidth = ({ count, width }: StripShape) =>
  (width - 2 * sidePadding) / serpentineGrid(count).columns

export function piecesOfRow(row: number, shape: StripShape): StripPiece[] {
  const { columns } = serpentineGrid(shape.count)
  const first = row * columns
  const length = Math.min(columns, shape.count - first)
  return Array.from({ length }, (_, step) => pieceOf(first + step, row, step, columns, shape))
}

function pieceOf(index: number, row: number, step: number, columns: number, shape: StripShape): StripPiece {
  const { rowHeight, trackTop, trackThickness, turnWidth } = serpentineMeasures[shape.variant]
  const cell = cellWidth(shape)
  const runsBack = row % 2 === 1
  const onward = runsBack ? -1 : 1
  const left = sidePadding + (runsBack ? columns - 1 - step : step) * cell
  const [start, end] = runsBack ? [left + cell, left] : [left, left + cell]

  const radius = trackThickness / 2
  const y = trackTop + radius
  const half = rowHeight / 2
  const isStripStart = index === 0
  const isStripEnd = index === shape.count - 1
  const turnsIn = step === 0 && !isStripStart
  const turnsOut = step === columns - 1 && !isStripEnd

  // The middle line of a turn lies half a track inside its edge. Its halves overlap a little, or a line would show.
  const arc = `A${turnWidth - radius} ${half} 0 0`
  const begin = turnsIn
    ? `M${start + onward * radius} ${y - half}${arc} ${runsBack ? 1 : 0} ${start + onward * turnWidth} ${y}`
    : `M${isStripStart ? start + onward * radius : start} ${y}`
  const finish = turnsOut
    ? `H${end - onward * turnWidth}${arc} ${runsBack ? 0 : 1} ${end - onward * radius} ${y + half}v0.5`
    : `H${isStripEnd ? end - onward * radius : end}`

  // Figures beside a turn make room for it, as far as their own piece reaches.
  const room = turnsIn || turnsOut ? clamp(turnWidth + 4 - cell / 2, 0, Math.max(0, cell / 2 - 13)) : 0
  const isAtRight = (turnsIn && runsBack) || (turnsOut && !runsBack)
  return {
    index,
    left,
    middle: left + cell / 2 + (isAtRight ? -room : room),
    path: begin + finish,
    seam: step > 0 ? start : null,
    caps: [
      ...(isStripStart ? [start + onward * radius] : []),
      ...(isStripEnd ? [end - onward * radius] : []),
    ],
  }
}

/** Whether dark figures read better on a colour. Only #RRGGBB is judged. */
export function isLightColor(color: string): boolean {
  const hex = /^#([0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!hex) return false
  const rgb = Number.parseInt(hex, 16)
  return 0.299 * (rgb >> 16) + 0.587 * ((rgb >> 8) & 0xff) + 0.114 * (rgb & 0xff) > 165
}
