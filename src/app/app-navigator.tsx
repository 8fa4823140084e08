import {
  DarkTheme,
  NavigationContainer,
  type NavigationState,
  type PartialState,
  StackActions,
  type Theme,
  useNavigationContainerRef,
} from '@react-navigation/native'
import { createNativeStackNavigator, type NativeStackNavigationOptions } from '@react-navigation/native-stack'
import { type ComponentType, useEffect } from 'react'
import { backButton } from '../platform/back-button'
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
  const pages = useNavigationContainerRef<RootStackParamList>()
  useEffect(
    () =>
      backButton.add({
        depth: () => (pages.isReady() ? stepsBack(pages.getRootState()) : 0),
        goBack: () => pages.goBack(),
      }),
    [pages],
  )
  const lostRight = useCorvane((account) => account.lostRight)
  useEffect(() => {
    // Whoever was taken out of the garden finds nothing on its pages any more.
    const isClosed = lostRight?.wasOpen === true && lostRight.roleLeft === null
    if (isClosed && pages.isReady() && pages.getRootState()?.index) pages.dispatch(StackActions.popToTop())
  }, [lostRight, pages])
  if (authStatus === 'loading') return <BrandSplashScreen />

  return (
    <NavigationContainer
      key={authStatus}
      ref={pages}
      theme={theme}
      documentTitle={{ enabled: false }}
      onReady={backButton.follow}
      onStateChange={backButton.follow}
    >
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

/** Out of the pages above the first one, and from another tab to the first. */
function stepsBack(state: NavigationState | PartialState<NavigationState> | undefined): number {
  if (!state) return 0
  const own = state.type === 'tab' ? (state.history?.length ?? 1) - 1 : (state.index ?? 0)
  return state.routes.reduce((sum, route) => sum + stepsBack(route.state), own)
}

const routeNames = Object.keys(routes) as RouteName[]

const stackOptions: NativeStackNavigationOptions = {
  headerShown: false,
  contentStyle: { backgroundColor: darkColors.ink950 },
  gestureEnabled: true,
  // Only the screen's edge swipes back, so that a finger may move freely on sliders and wheels.
  fullScreenGestureEnabled: false,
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
