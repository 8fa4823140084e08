import { segmentIndexesBetween } from './serpentine'

type Surface = {
  isSelected: (index: number) => boolean
  onStroke: (index: number, isSelected: boolean) => void
  /** A quick finger skips segments: they belong to the stroke too where segments lie in a line. */
  fillsGaps: boolean
}

/** One finger on its way over segments: all get the state that the first one changes to, each only once. */
export class SegmentStroke {
  readonly #surface: Surface
  readonly #reported = new Set<number>()
  #state: { last: number; isSelecting: boolean } | null = null

  constructor(surface: Surface) {
    this.#surface = surface
  }

  reach(index: number | null) {
    if (index === null) return
    const { isSelected, onStroke, fillsGaps } = this.#surface
    const { last, isSelecting } = this.#state ?? { last: index, isSelecting: !isSelected(index) }
    this.#state = { last: index, isSelecting }

    for (const passed of fillsGaps ? segmentIndexesBetween(last, index) : [index]) {
      if (this.#reported.has(passed)) continue
      this.#reported.add(passed)
      onStroke(passed, isSelecting)
    }
  }
}
