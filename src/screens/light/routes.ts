import { lazyScreen } from '../lazy-screen'
import { type AreaRoutes, frozenWhenCovered } from '../navigation'
import { WaitingScreen } from '../waiting-screen'

const lightDevice = {
  screen: lazyScreen(async () => (await import('./device/light-device-screen')).LocalLightDeviceScreen),
  options: frozenWhenCovered,
}

export const lightRoutes = {
  LightDevice: lightDevice,
  LightColorControl: lightDevice,
  LightMusicControl: lightDevice,
  LightDoodleControl: lightDevice,
  LightDeviceSettings: {
    screen: lazyScreen(
      async () => (await import('./settings/light-settings-screen')).LocalLightSettingsScreen,
    ),
    options: { animation: 'slide_from_right' },
  },
  LightLengthCalibration: {
    screen: lazyScreen(
      async () => (await import('./calibration/length-calibration-screen')).LocalLightLengthCalibrationScreen,
    ),
    options: { animation: 'slide_from_right' },
  },
  LightFirmwareUpdate: {
    screen: lazyScreen(
      async () => (await import('./firmware/firmware-update-screen')).LightFirmwareUpdateScreen,
    ),
  },
  LightMusicSettings: {
    screen: lazyScreen(
      async () => (await import('./music/music-settings-screen')).LocalLightMusicSettingsScreen,
    ),
  },
  LightGroup: { screen: WaitingScreen },
  LightGroupMembers: { screen: WaitingScreen },
  GroupEditor: { screen: WaitingScreen },
  LightGroupEffectEditor: { screen: WaitingScreen, options: frozenWhenCovered },
} satisfies AreaRoutes
