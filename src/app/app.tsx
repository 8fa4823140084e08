/*
 * Nests the app's layers: gesture root and app-wide providers outside, then one full-size page
 * holding the navigator. The tap catcher and toast host are siblings after `GardenWhenNeeded`, not
 * children of it, so they stay mounted when the garden's providers arrive and wrap the navigator
 * anew.
 */
import { StatusBar, StyleSheet, View } from 'react-native'
import { SafeAreaProvider } from 'react-native-safe-area-context'
import { GestureRoot } from '../platform/views/gesture-root'
import { darkColors, LateTapCatcher, ToastHost } from '../ui'
import { AppNavigator } from './app-navigator'
import { AppProviders } from './app-providers'
import { GardenWhenNeeded } from './garden-when-needed'

export function App() {
  return (
    <GestureRoot style={styles.page}>
      <AppProviders>
        <SafeAreaProvider>
          <StatusBar barStyle="light-content" />
          <View style={styles.page}>
            <GardenWhenNeeded>
              <AppNavigator />
            </GardenWhenNeeded>
            <LateTapCatcher />
            <ToastHost />
          </View>
        </SafeAreaProvider>
      </AppProviders>
    </GestureRoot>
  )
}

const styles = StyleSheet.create({ page: { flex: 1, backgroundColor: darkColors.ink950 } })
