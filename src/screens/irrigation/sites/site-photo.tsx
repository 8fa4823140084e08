/*
 * Fills its box with a site's photo, or shows a plant icon with an optional label as long as
 * `useStoredPhoto` gives no address for the path. `isLit` dims whichever of the two is shown: the
 * photo to an opacity of 0.3, the icon to the muted colour.
 */
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { Image, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { useStoredPhoto } from '../../../platform/views/use-stored-photo'
import { darkColors, Text } from '../../../ui'

type SitePhotoProps = {
  photoPath: string | null
  /** A site that never waters stands in the dark. */
  isLit?: boolean
  /** Below the plant that stands in for a photo. */
  emptyLabel?: string
  /**
   * The photo is laid out absolutely and adds no height, so the box gets its size from here or
   * from its parent.
   */
  style?: StyleProp<ViewStyle>
}

export function SitePhoto({ photoPath, isLit = true, emptyLabel, style }: SitePhotoProps) {
  const address = useStoredPhoto(photoPath)
  return (
    <View style={[styles.photo, style]}>
      {address ? (
        <Image source={{ uri: address }} resizeMode="cover" style={[styles.image, !isLit && styles.unlit]} />
      ) : (
        <PlantIcon size={32} color={isLit ? darkColors.amberText : darkColors.muted} />
      )}
      {!address && emptyLabel ? <Text>{emptyLabel}</Text> : null}
    </View>
  )
}

const styles = StyleSheet.create({
  photo: {
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    overflow: 'hidden',
    backgroundColor: darkColors.cardSecondary,
  },
  image: { ...StyleSheet.absoluteFill, width: '100%', height: '100%' },
  unlit: { opacity: 0.3 },
})
