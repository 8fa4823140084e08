/*
 * Maps route names to the screens of this area. The imports sit inside functions handed to
 * lazyScreen, so loading this table doesn't load the screens themselves.
 */
import { lazyScreen } from '../lazy-screen'
import type { AreaRoutes } from '../navigation'

/**
 * With satisfies the table is checked against AreaRoutes but keeps its own exact keys, so the
 * route names stay known to the type checker.
 */
export const onboardingRoutes = {
  AddDevice: { screen: lazyScreen(async () => (await import('./add/add-device-screen')).AddDeviceScreen) },
  ScanAddDevice: {
    screen: lazyScreen(async () => (await import('./scan/scan-add-device-screen')).ScanAddDeviceScreen),
  },
  DeviceManagement: {
    screen: lazyScreen(
      async () => (await import('./devices/device-management-screen')).DeviceManagementScreen,
    ),
  },
  DeviceArea: {
    screen: lazyScreen(async () => (await import('./devices/device-area-screen')).DeviceAreaScreen),
  },
  Controller: {
    screen: lazyScreen(async () => (await import('./draft/draft-controller-screen')).ControllerScreen),
  },
  ControllerSettings: {
    screen: lazyScreen(
      async () => (await import('./draft/draft-controller-settings-screen')).ControllerSettingsScreen,
    ),
  },
  ChannelEditor: {
    screen: lazyScreen(async () => (await import('./draft/channel-editor-screen')).ChannelEditorScreen),
  },
} satisfies AreaRoutes
