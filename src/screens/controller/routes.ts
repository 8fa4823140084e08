/*
 * Maps the route names of the controller area to their screens, each behind a dynamic import, so
 * registering the routes doesn't load the screen modules with it.
 */
import { lazyScreen } from '../lazy-screen'
import { type AreaRoutes, lightDeviceScreenOptions } from '../navigation'

/**
 * `satisfies` checks the shape but keeps the exact route names in the type. The lamp route alone
 * brings screen options.
 */
export const controllerRoutes = {
  MultiChannelLightDevice: {
    screen: lazyScreen(async () => (await import('./device/device-screen')).MultiChannelLightDeviceScreen),
  },
  MultiChannelLightChannel: {
    screen: lazyScreen(async () => (await import('./device/channel-screen')).MultiChannelLightChannelScreen),
  },
  MultiChannelLightLamp: {
    screen: lazyScreen(async () => (await import('./lamp/lamp-screen')).MultiChannelLightLampScreen),
    options: lightDeviceScreenOptions,
  },
  MultiChannelLightSettings: {
    screen: lazyScreen(
      async () => (await import('./settings/settings-screen')).MultiChannelLightSettingsScreen,
    ),
  },
  MultiChannelLightGroupEditor: {
    screen: lazyScreen(
      async () => (await import('./group/controller-group-editor-screen')).MultiChannelLightGroupEditorScreen,
    ),
  },
} satisfies AreaRoutes
