import {
  Image,
  type ImageSourcePropType,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import { gradient } from '../platform/views/gradient'
import { darkColors } from './theme'

type PictureProps = {
  source: ImageSourcePropType
  /** What is off stands in the dark. */
  isLit?: boolean
  /** In which it is bathed. */
  tint?: string | null
  /** What makes words on the picture readable. */
  shade?: keyof typeof shades
  /** For a picture that says something the words beside it don't. */
  label?: string
  style?: StyleProp<ViewStyle>
}

/** A picture that fills its place. */
export const Picture = ({ source, isLit = true, tint, shade, label, style }: PictureProps) => (
  <View style={[styles.picture, shade === 'intoCard' && styles.inCard, style]}>
    <Image
      source={source}
      resizeMode="cover"
      accessible={Boolean(label)}
      aria-label={label}
      style={[styles.image, shade === 'intoCard' && styles.beforeEdge, !isLit && styles.unlit]}
    />
    {tint && isLit && <View style={[styles.tint, { backgroundColor: tint }]} />}
    {shade && <View style={[styles.shade, shades[shade]]} />}
  </View>
)

/** One smooth run of a colour: over a picture, flat bands would show. */
const shades = StyleSheet.create({
  /** For one line at the lower edge. */
  line: gradient('linear-gradient(to bottom, #080D1200 42%, #080D12D1 100%)'),
  /** Ends in the colour of a card's inner part, on which larger words stand. */
  intoGround: gradient(
    `linear-gradient(to bottom, ${darkColors.cardSecondary}00 40%, ${darkColors.cardSecondary}80 70%, ${darkColors.cardSecondary} 95%)`,
  ),
  /** For a picture at the left of a card. Ends a little before the picture, whose edge would show otherwise. */
  intoCard: gradient(
    `linear-gradient(to right, ${darkColors.cardPrimary}00, ${darkColors.cardPrimary}1A 30%, ${darkColors.cardPrimary}CC 75%, ${darkColors.cardPrimary} 96%)`,
  ),
})

const styles = StyleSheet.create({
  picture: { overflow: 'hidden', backgroundColor: darkColors.ink900, isolation: 'isolate' },
  inCard: { backgroundColor: darkColors.cardPrimary },
  image: { ...StyleSheet.absoluteFill, width: '100%', height: '100%' },
  // Where the shade hides it already: at the edge itself, a screen may mix half a pixel of both.
  beforeEdge: { width: '97%' },
  unlit: { opacity: 0.3 },
  // Old phones can't blend: there it must not hide the picture.
  tint: { ...StyleSheet.absoluteFill, opacity: 0.7, mixBlendMode: 'color', pointerEvents: 'none' },
  // A little past its edges, where rounding would leave a thin bright line.
  shade: { position: 'absolute', top: -1, left: -1, right: -1, bottom: -1, pointerEvents: 'none' },
})
