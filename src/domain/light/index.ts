// Everything about the light strip's formats and catalogs that other rooms may use.

export {
  type LightStripBuiltInEffect,
  type LightStripDirection,
  lightStripBuiltInEffects,
  lightStripDirections,
  type StripAbiEffect,
  stripAbiDirections,
  stripAbiEffects,
} from './built-in-effects'
export {
  type DoodleRole,
  type LightStripBuiltIn,
  type StripAbiUnit,
  validateLightStripBuiltIn,
  validateStripAbiUnit,
} from './built-in-parameters'
export {
  type DecodedLightStripBuiltIn,
  type DecodedStripAbiUnit,
  decodeLightStripBuiltIn,
  decodeStripAbiUnit,
  LightStripDecodeError,
} from './built-in-payload'
export { stripCloudEffectIssue } from './cloud-effect-issue'
export {
  type ColorShowIssue,
  type ColorShowRange,
  type ColorShowTarget,
  type ColorShowTargetContext,
  validateColorShowTarget,
} from './color-show-target'
export {
  analyzeColorShowTiming,
  type ColorShowTiming,
  type ColorShowTimingError,
  type ColorShowTimingOptions,
  type ColorShowTimingUnit,
  type TransitionMode,
} from './color-show-timing'
export {
  type StripDoodleCell,
  type StripDoodleDesign,
  type StripDoodleEffect,
  type StripEffectDesign,
  type StripRecipeDesign,
  type StripSegmentAssignment,
  type StripSegmentDesign,
  validateStripEffectDesign,
} from './effect-design'
export {
  type DeviceBuiltInParameters,
  lightStripBuiltInFingerprint,
  stripRecipeFingerprint,
} from './fingerprints'
export { lightHueToLevel, lightKelvinToMireds, lightPercentToLevel } from './level-units'
export { type StripManualEffect, stripManualEffects } from './manual-effects'
export {
  defaultStripMusicConfig,
  musicBuiltIn,
  type StripMusicConfig,
  type StripMusicEffect,
  stripMusicDefaultColors,
  stripMusicEffects,
  validateStripMusicConfig,
} from './music-config'
export {
  defaultLightStripPresetParameters,
  type LightStripPreset,
  type LightStripPresetParameters,
  type LightStripRecommendedColor,
  type LightStripReferencePreset,
  lightStripMusicPresetKeys,
  lightStripPresetCatalog,
  lightStripRecommendedColors,
  lightStripReferenceCatalog,
  presetDefinition,
  presetEditable,
  presetParametersForRevision,
} from './preset-catalog'
export {
  type LightStripPresetTheme,
  type LightStripTheme,
  lightStripPresetThemes,
  lightStripThemeColors,
  presetColorsForRevision,
  resolveLightStripPresetColors,
} from './preset-themes'
export {
  cloneStrip,
  createStripDoodle,
  defaultStripRecipe,
  editableStripDiy,
  manualStripUnit,
  type StripPaintRange,
  stripDoodleRecipe,
  stripRgbColor,
  stripSegmentRanges,
  stripSegmentRecipe,
} from './recipe-builders'
export { normalizeStripReportedTarget } from './reported-target'
export {
  lightStripAbiRevision,
  lightStripPaletteDraftRevision,
  lightStripPresetCatalogRevision,
  lightStripReferenceRevision,
  stripEffectCompilerRevision,
} from './revisions'
export {
  type HueSaturationColor,
  type LightStripColor,
  type LightStripDeviceColor,
  type Rgb,
  toDeviceColor,
} from './strip-color'
export {
  type LightStripRecipe,
  type StripBuiltInUnit,
  type StripRecipeDefaults,
  type StripRecipeUnit,
  type StripStandardUnit,
  type StripUnitOptions,
  validateLightStripRecipe,
  validateLightStripRecipeStructure,
} from './strip-recipe'
