// A strip, a saved effect and the cloud name the tables that they follow by these texts. They are compared
// whole: a change here means a new agreement with the cloud.

/** The parameters of the built-in effects. */
export const lightStripAbiRevision = 'qel-strip-builtin-9a732a0.1'

/** The way in which saved designs become recipes. */
export const stripEffectCompilerRevision = 'garden-strip-recipe-1'

/** The 32 presets with colours of their own. */
export const lightStripReferenceRevision = 'garden-strip-dedicated-9a732a0.1'

/** The app's 36 presets, coloured by themes. */
export const lightStripPresetCatalogRevision = 'garden-preset-reference-2026-09-08.1'

/** The colours of the themes. */
export const lightStripPaletteDraftRevision = 'garden-theme-2026-09-08.1'
