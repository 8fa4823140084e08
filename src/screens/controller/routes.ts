import { type AreaRoutes, frozenWhenCovered } from '../navigation'
import { WaitingScreen } from '../waiting-screen'

export const controllerRoutes = {
  MultiChannelLightDevice: { screen: WaitingScreen },
  MultiChannelLightChannel: { screen: WaitingScreen },
  MultiChannelLightLamp: { screen: WaitingScreen, options: frozenWhenCovered },
  MultiChannelLightSettings: { screen: WaitingScreen },
  MultiChannelLightGroupEditor: { screen: WaitingScreen },
} satisfies AreaRoutes
