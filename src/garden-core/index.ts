// The gardens of an account as a package of their own, without anything drawn. README.md shows how to use it.

export type {
  CloudLightGroup,
  CloudLightGroupRun,
  CloudScene,
  CloudSceneRun,
  LightGroupIntent,
} from '../cloud'
// What a host needs to reach the cloud.
export {
  createCorvaneClient,
  createRequestId,
  createSupabaseClient,
  createSupabaseTransport,
} from '../cloud'
export type { MultiChannelController } from '../cloud-control'
export { LIGHT_DIY_HISTORY_LIMIT } from '../device-control'
export {
  type ControllerEffectRecipe,
  cloneStrip,
  createStripDoodle,
  type DeviceRemovalPreview,
  defaultStripRecipe,
  editableStripDiy,
  GardenError,
  hasDuplicateActionTimes,
  type LightStripColor,
  type LightStripRecipe,
  lightStripReferenceRevision,
  manualStripUnit,
  type ScheduleProblem,
  type ScheduleRules,
  type StripCompatibility,
  type StripMusicConfig,
  stripDoodleRecipe,
  stripRgbColor,
  stripSegmentRanges,
  stripSegmentRecipe,
  validateScheduleDraft,
  validNewPassword,
  type YardLocationSync,
  type YardRole,
} from '../domain'
export {
  cloneProgram,
  createDefaultDiyLayer,
  type DiyLayerProgram,
  type HsvColor,
  hsvToRgb,
  LIGHT_DIY_MAX_COLORS_PER_LAYER,
  LIGHT_DIY_MAX_LAYERS,
  LIGHT_DIY_SCHEMA_VERSION,
  type RgbColor,
  remapDiyProgramTopology,
  rgbToHex,
  rgbToHsv,
  selectionFor,
  snakeVisualIndexes,
  validateDiyProgram,
} from '../light-protocol'
export {
  type CloudGardenOptions,
  CloudGardenPort,
  type LightCommandOutcome,
} from './cloud/cloud-garden-port'
export type { GardenCloud } from './cloud/garden-cloud'
export {
  configuredMusicFingerprint,
  isNewStandardLightReport,
  presetIntentFingerprint,
  reportedGlobalColor,
} from './cloud/light-evidence'
export type { CommandJournal, LightCommandReceipt } from './cloud/light-receipts'
export { mapCloudLight } from './cloud/light-view'
export { activeProtection } from './cloud/yard-reading'
export * from './color-wheel'
export * from './common-capabilities'
export * from './controller-effect-editor'
export * from './diy-editor'
export type * from './garden-port'
export type * from './light-command'
export * from './light-presets'
export * from './segment-paint'
export * from './workspace'
export * from './workspace-controller'
export * from './yard-forms'
export * from './yard-targets'
