/*
 * Fills the page under a header that shows the route's own name, untranslated, with a muted
 * hourglass in the middle.
 */
import { HourglassIcon } from 'phosphor-react-native/src/icons/Hourglass'
import { StyleSheet, View } from 'react-native'
import { darkColors, ScreenHeader } from '../ui'
import { useAppNavigation } from './navigation'

/** Stands where a screen is still to come. */
export function WaitingScreen({ route }: { route: { name: string } }) {
  const navigation = useAppNavigation()
  // With nothing to go back to, as on the first screen of a stack, the header gets no back
  // function.
  const goBack = navigation.canGoBack() ? navigation.goBack : undefined

  return (
    <View style={styles.page}>
      <ScreenHeader title={route.name} onBack={goBack} />
      <View style={styles.middle}>
        <HourglassIcon size={32} color={darkColors.muted} />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: darkColors.ink950 },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center' },
})
