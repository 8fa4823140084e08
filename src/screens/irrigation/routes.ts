/*
 * Maps the irrigation routes to their screens, each loaded by a dynamic import when it is needed.
 * An import gives a whole module, so each loader picks the one component it wants from it.
 */
import { lazyScreen } from '../lazy-screen'
import type { AreaRoutes } from '../navigation'

/**
 * Three routes share this module. The import is evaluated once, so opening a second of these
 * screens reuses it.
 */
const deviceScreens = () => import('./device/device-screens')

/**
 * satisfies checks the shape against AreaRoutes but keeps the exact route names in the type.
 */
export const irrigationRoutes = {
  IrrigationDevice: { screen: lazyScreen(async () => (await deviceScreens()).TidroDeviceScreen) },
  IrrigationSeasonSettings: {
    screen: lazyScreen(async () => (await deviceScreens()).TidroSeasonSettingsScreen),
  },
  IrrigationDeviceSettings: {
    screen: lazyScreen(async () => (await deviceScreens()).TidroDeviceSettingsScreen),
  },
  IrrigationSiteDetail: {
    screen: lazyScreen(async () => (await import('./sites/site-detail-screen')).TidroSiteDetailScreen),
  },
  IrrigationProgramEditor: {
    screen: lazyScreen(
      async () => (await import('./programs/program-editor-screen')).TidroProgramEditorScreen,
    ),
  },
  IrrigationProgramPreview: {
    screen: lazyScreen(
      async () => (await import('./programs/program-preview-screen')).TidroProgramPreviewScreen,
    ),
  },
  IrrigationProgramBackups: {
    screen: lazyScreen(
      async () => (await import('./programs/program-backups-screen')).TidroProgramBackupsScreen,
    ),
  },
} satisfies AreaRoutes
