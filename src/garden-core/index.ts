// The gardens of an account as a package of their own, without anything drawn. README.md shows how to use it.

export { LIGHT_DIY_HISTORY_LIMIT } from '../device-control'
export {
  cloneStrip,
  createStripDoodle,
  defaultStripRecipe,
  editableStripDiy,
  GardenError,
  hasDuplicateActionTimes,
  manualStripUnit,
  stripDoodleRecipe,
  stripRgbColor,
  stripSegmentRanges,
  stripSegmentRecipe,
  validateScheduleDraft,
  validNewPassword,
} from '../domain'
export {
  cloneProgram,
  createDefaultDiyLayer,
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
export { CloudGardenPort } from './cloud/cloud-garden-port'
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
