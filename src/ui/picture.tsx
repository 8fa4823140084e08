import { useId } from 'react'
import {
  Image,
  type ImageSourcePropType,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import { Defs, LinearGradient, Rect, Stop, Svg } from 'react-native-svg'
import { darkColors } from './theme'

type PictureProps = {
  source: ImageSourcePropType
  /** What is off stands in the dark. */
  isLit?: boolean
  /** What makes words on the picture readable. */
  shade?: keyof typeof shades
  /** For a picture that says something the words beside it don't. */
  label?: string
  style?: StyleProp<ViewStyle>
}

/** A picture that fills its place. */
export const Picture = ({ source, isLit = true, shade, label, style }: PictureProps) => (
  <View style={[styles.picture, style]}>
    <Image
      source={source}
      resizeMode="cover"
      accessible={Boolean(label)}
      aria-label={label}
      style={[styles.image, !isLit && styles.unlit]}
    />
    {shade && <Shade {...shades[shade]} />}
  </View>
)

type ShadeProps = {
  color: string
  /** Place and opacity, both from 0 to 1. */
  stops: readonly (readonly [number, number])[]
  isHorizontal?: boolean
}

/** One smooth run of a colour: over a picture, flat bands would show. */
function Shade({ color, stops, isHorizontal = false }: ShadeProps) {
  const id = useId()
  const end = isHorizontal ? { x2: '1', y2: '0' } : { x2: '0', y2: '1' }

  return (
    <View style={styles.shade}>
      <Svg width="100%" height="100%">
        <Defs>
          <LinearGradient id={id} x1="0" y1="0" {...end}>
            {stops.map(([offset, opacity]) => (
              <Stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />
            ))}
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#${id})`} />
      </Svg>
    </View>
  )
}

const shades: Record<'line' | 'intoGround' | 'intoCard', ShadeProps> = {
  /** For one line at the lower edge. */
  line: {
    color: '#080D12',
    stops: [
      [0.42, 0],
      [1, 0.82],
    ],
  },
  /** Ends in the colour of a card's inner part, on which larger words stand. */
  intoGround: {
    color: darkColors.cardSecondary,
    stops: [
      [0.4, 0],
      [0.7, 0.5],
      [0.95, 1],
    ],
  },
  /** For a picture at the left of a card. */
  intoCard: {
    color: darkColors.cardPrimary,
    isHorizontal: true,
    stops: [
      [0, 0],
      [0.3, 0.1],
      // A little before the picture's end, whose edge would show otherwise.
      [0.96, 1],
    ],
  },
}

const styles = StyleSheet.create({
  picture: { overflow: 'hidden', backgroundColor: darkColors.ink900 },
  image: { ...StyleSheet.absoluteFill, width: '100%', height: '100%' },
  unlit: { opacity: 0.3 },
  // A little past its edges, where rounding would leave a thin bright line.
  shade: { position: 'absolute', top: -1, left: -1, right: -1, bottom: -1, pointerEvents: 'none' },
})
