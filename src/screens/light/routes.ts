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
  LightDeviceSettings: { screen: WaitingScreen, options: { animation: 'slide_from_right' } },
  LightLengthCalibration: { screen: WaitingScreen, options: { animation: 'slide_from_right' } },
  LightFirmwareUpdate: { screen: WaitingScreen },
  LightMusicSettings: { screen: WaitingScreen },
  LightGroup: { screen: WaitingScreen },
  LightGroupMembers: { screen: WaitingScreen },
  GroupEditor: { screen: WaitingScreen },
  LightGroupEffectEditor: { screen: WaitingScreen, options: frozenWhenCovered },
} satisfies AreaRoutes
