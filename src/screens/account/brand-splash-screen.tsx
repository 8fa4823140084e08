/*
 * Fills the screen with the dark page colour and centres the brand icon on it, fitted into a
 * square of 180 and labelled in words for screen readers.
 */
import { Image, StyleSheet, View } from 'react-native'
import brandIcon from '../../assets/brand-icon.png'
import { tx } from '../../i18n'
import { darkColors } from '../../ui/theme'

export function BrandSplashScreen() {
  return (
    <View style={styles.page}>
      <Image
        source={brandIcon}
        style={styles.icon}
        resizeMode="contain"
        accessible
        aria-label={tx('common.brandLogo')}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: darkColors.ink950 },
  icon: { width: 180, height: 180 },
})
