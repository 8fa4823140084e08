import { DarkTheme, NavigationContainer, type Theme } from '@react-navigation/native'
import { createNativeStackNavigator, type NativeStackNavigationOptions } from '@react-navigation/native-stack'
import type { ComponentType } from 'react'
import { useReducedMotion } from '../platform/views/reduced-motion'
import { BrandSplashScreen } from '../screens/account/brand-splash-screen'
import type { RootStackParamList, RouteName } from '../screens/navigation'
import { useCorvane } from '../state/account'
import { darkColors } from '../ui'
import { routes } from './routes'
import { ScreenLayout } from './screen-layout'

const Stack = createNativeStackNavigator<RootStackParamList>()

/** The splash while the session is read. Signing in or out starts a new stack, so nothing of before can be gone back to. */
export function AppNavigator() {
  const authStatus = useCorvane((account) => account.authStatus)
  const animation = useReducedMotion() ? 'fade' : 'slide_from_right'
  if (authStatus === 'loading') return <BrandSplashScreen />

  return (
    <NavigationContainer key={authStatus} theme={theme} documentTitle={{ enabled: false }}>
      <Stack.Navigator
        initialRouteName={authStatus === 'signed-in' ? 'Tabs' : 'Login'}
        screenOptions={{ ...stackOptions, animation }}
        screenLayout={ScreenLayout}
      >
        {routeNames.map((name) => (
          <Stack.Screen
            key={name}
            name={name}
            component={routes[name].screen as ComponentType}
            options={routes[name].options}
          />
        ))}
      </Stack.Navigator>
    </NavigationContainer>
  )
}

const routeNames = Object.keys(routes) as RouteName[]

const stackOptions: NativeStackNavigationOptions = {
  headerShown: false,
  contentStyle: { backgroundColor: darkColors.ink950 },
  gestureEnabled: true,
}

const theme: Theme = {
  ...DarkTheme,
  colors: {
    ...DarkTheme.colors,
    primary: darkColors.amberBright,
    background: darkColors.ink950,
    card: darkColors.ink925,
    text: darkColors.text,
    border: darkColors.line,
    notification: darkColors.amberBright,
  },
}
