/** The outline of the water in a running valve's card, as a vector path. The phase sets how close the waves are. */
export function buildValveWaterWavePath(wave: {
  width: number
  height: number
  moveYOffset: number
  phase: number
}): string {
  const width = Math.max(0, Math.trunc(wave.width))
  const waterLine = wave.height - wave.moveYOffset
  const points = Array.from({ length: width + 1 }, (_, x) => {
    const y = 3 * Math.cos(2 * Math.PI * (x / 50) * wave.phase) + waterLine
    return `L ${x} ${rounded(y)}`
  })
  const height = rounded(wave.height)
  return [`M 0 ${rounded(waterLine + 4)}`, ...points, `L ${width} ${height}`, `L 0 ${height}`, 'Z'].join(' ')
}

/** As text, in which minus zero is 0. */
const rounded = (value: number) => String(Math.round(value * 1000) / 1000)
