import { StatusBar, StyleSheet, View } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { SafeAreaProvider } from 'react-native-safe-area-context'
import { darkColors, ToastHost } from '../ui'
import { AppNavigator } from './app-navigator'
import { AppProviders } from './app-providers'

export function App() {
  return (
    <GestureHandlerRootView style={styles.page}>
      <AppProviders>
        <SafeAreaProvider>
          <StatusBar barStyle="light-content" />
          <View style={styles.page}>
            <AppNavigator />
            <ToastHost />
          </View>
        </SafeAreaProvider>
      </AppProviders>
    </GestureHandlerRootView>
  )
}

const styles = StyleSheet.create({ page: { flex: 1, backgroundColor: darkColors.ink950 } })
