/*
 * Ties the light area's route names to their screens and options. Each screen gets a function that
 * imports its module, where a static import would load them all together with this table.
 */
import { lazyScreen } from '../lazy-screen'
import { type AreaRoutes, lightDeviceScreenOptions } from '../navigation'

/**
 * Four route names share this one object, so they open the same component with the same options,
 * and a change here reaches all four. The route name is what can tell them apart.
 */
const lightDevice = {
  screen: lazyScreen(async () => (await import('./device/light-device-screen')).LocalLightDeviceScreen),
  options: lightDeviceScreenOptions,
}

/**
 * `satisfies` checks the table against AreaRoutes but keeps the exact route names in its type.
 */
export const lightRoutes = {
  LightDevice: lightDevice,
  LightColorControl: lightDevice,
  LightMusicControl: lightDevice,
  LightDoodleControl: lightDevice,
  LightDeviceSettings: {
    screen: lazyScreen(
      async () => (await import('./settings/light-settings-screen')).LocalLightSettingsScreen,
    ),
  },
  LightLengthCalibration: {
    screen: lazyScreen(
      async () => (await import('./calibration/length-calibration-screen')).LocalLightLengthCalibrationScreen,
    ),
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
  LightGroup: {
    screen: lazyScreen(async () => (await import('./groups/light-group-screen')).LocalLightGroupScreen),
  },
  LightGroupMembers: {
    screen: lazyScreen(
      async () => (await import('./groups/light-group-members-screen')).LocalLightGroupMembersScreen,
    ),
  },
  GroupEditor: {
    screen: lazyScreen(
      async () => (await import('./groups/light-group-editor-screen')).LocalLightGroupEditorScreen,
    ),
  },
  LightGroupEffectEditor: {
    screen: lazyScreen(
      async () => (await import('./groups/group-strip-effect-editor')).GroupStripEffectEditor,
    ),
    options: lightDeviceScreenOptions,
  },
} satisfies AreaRoutes
