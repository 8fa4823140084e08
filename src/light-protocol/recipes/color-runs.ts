// The app doesn't use this yet.

import { type SemanticColor16, semanticColorsEqual } from '../light/colors'

/** Adjacent segments of one colour, which one command can paint. */
export type NativeColorRun = { start: number; count: number; color: SemanticColor16 }

/** Without `dirtySegments` every segment is painted. */
export function planNativeColorRuns(options: {
  colors: readonly SemanticColor16[]
  dirtySegments?: readonly number[]
}): NativeColorRun[] {
  const { colors, dirtySegments = colors.keys() } = options
  const runs: NativeColorRun[] = []
  for (const segment of [...new Set(dirtySegments)].sort((a, b) => a - b)) {
    const color = colors[segment]
    if (!color) throw new RangeError(`Segment ${segment} has no matching color`)

    const run = runs.at(-1)
    if (run && segment === run.start + run.count && semanticColorsEqual(run.color, color)) run.count += 1
    else runs.push({ start: segment, count: 1, color })
  }
  return runs
}
