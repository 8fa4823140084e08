// The app doesn't use this yet.

import { StyleSheet, View } from 'react-native'
import { Circle, Path, Svg } from 'react-native-svg'
import { useTx } from '../../i18n'

/**
 * Each channel goes from 0 to 255, as `rgb()` takes it.
 */
type Color = { red: number; green: number; blue: number }

/**
 * The wheel keeps no colour: a press hands over the sector's, and the circle in the middle follows
 * when `color` changes.
 */
type ColorWheelProps = { color: Color; onChange: (color: Color) => void; size?: number }

/** Twelve colours around the current one. */
export function ColorWheel({ color, onChange, size = 220 }: ColorWheelProps) {
  const t = useTx()
  return (
    <View
      role="group"
      aria-label={t('connection.colorPicker')}
      style={[styles.wheel, { width: size, height: size }]}
    >
      <Svg width={size} height={size} viewBox="-100 -100 200 200">
        {sectorColors.map((sector, index) => (
          <Path
            key={cssColor(sector)}
            d={sectorPath(index)}
            fill={cssColor(sector)}
            onPress={() => onChange(sector)}
          />
        ))}
        <Circle r={48} fill={cssColor(color)} />
      </Svg>
    </View>
  )
}

/**
 * The text is also the React key of a sector, so no two of `sectorColors` may be equal.
 */
const cssColor = ({ red, green, blue }: Color) => `rgb(${red}, ${green}, ${blue})`

/**
 * Clockwise from the top. There have to be twelve, because `sectorPath` gives each 30 degrees.
 */
const sectorColors: Color[] = [
  [255, 0, 0],
  [255, 128, 0],
  [255, 255, 0],
  [128, 255, 0],
  [0, 255, 0],
  [0, 255, 128],
  [0, 255, 255],
  [0, 128, 255],
  [0, 0, 255],
  [128, 0, 255],
  [255, 0, 255],
  [255, 0, 128],
].map(([red = 0, green = 0, blue = 0]) => ({ red, green, blue }))

/** A twelfth of the ring; the first begins at the top. */
function sectorPath(index: number) {
  // Angle 0 points to the right, so the 90 taken off moves the start to the top: radius 98 at
  // sector 0 gives `0.00 -98.00`, and at sector 3 `98.00 0.00`.
  const point = (radius: number, sector: number) => {
    const angle = ((sector * 30 - 90) * Math.PI) / 180
    return `${(radius * Math.cos(angle)).toFixed(2)} ${(radius * Math.sin(angle)).toFixed(2)}`
  }
  // The view box reaches 100 from its centre, and the inner circle 48, which leaves gaps of 2 and
  // 10.
  const [outer, inner] = [98, 58]
  return [
    `M${point(outer, index)}`,
    `A${outer} ${outer} 0 0 1 ${point(outer, index + 1)}`,
    `L${point(inner, index + 1)}`,
    `A${inner} ${inner} 0 0 0 ${point(inner, index)}Z`,
  ].join('')
}

const styles = StyleSheet.create({ wheel: { alignSelf: 'center' } })
