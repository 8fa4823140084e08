// Everything about the light strip's formats and catalogs that other rooms may use.

export {
  type LightStripDirection,
  lightStripBuiltInEffects,
  lightStripDirections,
  type StripAbiEffect,
  stripAbiDirections,
  stripAbiEffects,
} from './built-in/built-in-effects'
export {
  type DoodleRole,
  type LightStripBuiltIn,
  type StripAbiUnit,
  validateLightStripBuiltIn,
  validateStripAbiUnit,
} from './built-in/built-in-parameters'
export {
  type DecodedLightStripBuiltIn,
  decodeLightStripBuiltIn,
  decodeStripAbiUnit,
  LightStripDecodeError,
} from './built-in/built-in-payload'
export { type StripManualEffect, stripManualEffects } from './built-in/manual-effects'
export {
  defaultStripMusicConfig,
  musicBuiltIn,
  type StripMusicConfig,
  stripMusicDefaultColors,
  stripMusicEffects,
  validateStripMusicConfig,
} from './built-in/music-config'
export { stripCloudEffectIssue } from './cloud-effect-issue'
export {
  type ColorShowIssue,
  type ColorShowRange,
  type ColorShowTarget,
  type ColorShowTargetContext,
  validateColorShowTarget,
} from './color-show/color-show-target'
export {
  analyzeColorShowTiming,
  type ColorShowTiming,
  type ColorShowTimingOptions,
  type ColorShowTimingUnit,
} from './color-show/color-show-timing'
export { lightStripBuiltInFingerprint, stripRecipeFingerprint } from './color-show/fingerprints'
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
} from './color-show/recipe-builders'
export { normalizeStripReportedTarget } from './color-show/reported-target'
export {
  holdsEffect,
  type LightStripRecipe,
  type StripBuiltInUnit,
  type StripRecipeDefaults,
  type StripRecipeUnit,
  type StripStandardUnit,
  type StripUnitOptions,
  type TransitionMode,
  validateLightStripRecipe,
  validateLightStripRecipeStructure,
} from './color-show/strip-recipe'
export {
  isUnpainted,
  type StripDoodleCell,
  type StripDoodleDesign,
  type StripEffectDesign,
  type StripRecipeDesign,
  type StripSegmentAssignment,
  type StripSegmentDesign,
  validateStripEffectDesign,
  withDarkRest,
} from './effect-design'
export {
  lightCodeToHue,
  lightHueToCode,
  lightHueToLevel,
  lightKelvinToMireds,
  lightLevelToHue,
  lightLevelToPercent,
  lightLevelToShare,
  lightMiredsToKelvin,
  lightPercentToLevel,
  lightShareToLevel,
} from './level-units'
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
} from './presets/preset-catalog'
export {
  type LightStripPresetTheme,
  lightStripPresetThemes,
  lightStripThemeColors,
  presetColorsForRevision,
  resolveLightStripPresetColors,
} from './presets/preset-themes'
export { presetKeyOfFingerprint } from './presets/reported-preset'
export {
  lightStripAbiRevision,
  lightStripPaletteDraftRevision,
  lightStripPresetCatalogRevision,
  lightStripReferenceRevision,
  stripEffectCompilerRevision,
} from './revisions'
export {
  colorFromDeviceSteps,
  type HueSaturationColor,
  hsvToRgb,
  isLightStripColor,
  isRgb,
  type LightStripColor,
  type LightStripDeviceColor,
  rgbHueAndSaturation,
  sameSegmentPaintColor,
  toDeviceColor,
} from './strip-color'
export type { StripCloudIntent, StripCompatibility, StripSourceEffect } from './strip-intent'
