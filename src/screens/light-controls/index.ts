// What every light screen is made of: colours, sliders, the wheel, segments, and the panels built from them.

export { snakeVisualIndexes } from '../../light-protocol'
export { Segments as CapabilityTabs } from '../../ui'
export { ColorWheel, type ColorWheelProps } from './color-wheel'
export {
  atFullValue,
  brightnessOfNumbers,
  type HsvColor,
  hsvToRgb,
  isSameRgb,
  LIGHT_COLOR_PRESETS,
  type RgbColor,
  rgbToHex,
  rgbToHsv,
} from './colors'
export type { LightControlMode } from './control-modes'
export { DeviceConnectionBadge, type DeviceConnectionState } from './device-connection-badge'
export {
  buildDoodleRecipe,
  clearDoodleCanvas,
  createDoodleCanvas,
  type DoodleCanvas,
  type DoodleCanvasCell,
  type DoodleDesign,
  type DoodleEffect,
  type DoodleTool,
  doodleBackgroundSegments,
  doodleCanvasColors,
  fillDoodleBackground,
  paintDoodleSegment,
} from './doodle-canvas'
export { EffectPreview, type EffectPreviewProps } from './effect-preview'
export { lightDiyPreviewCellAppearance, previewColor } from './effect-preview-cells'
export {
  CloudStripSourcePicker,
  type CloudStripSourcePickerProps,
  type StripSourceSelection,
} from './effects/cloud-strip-source-picker'
export { CloudStripSources, type CloudStripSourcesProps } from './effects/cloud-strip-sources'
export type { StripEffectApplication, StripEffectContext, StripEffectKind } from './effects/contract'
export { LightEffectTools, type LightEffectToolsProps } from './effects/light-effect-tools'
export { StripEffectEditorBody, type StripEffectEditorBodyProps } from './effects/strip-effect-editor'
export {
  CloudStripLibrary,
  type CloudStripLibraryProps,
  StripEffectLibrary,
  type StripEffectLibraryProps,
} from './effects/strip-effect-library'
export {
  StripEffectSelectionLibrary,
  type StripEffectSelectionLibraryProps,
} from './effects/strip-effect-selection-library'
export { useCloudStrip } from './effects/use-cloud-strip'
export { type LocalLightEditor, useLocalLightEditor } from './effects/use-local-light-editor'
export { useStripEffectApplication } from './effects/use-strip-effect-application'
export { InlineNotice, type InlineNoticeProps } from './inline-notice'
export { LateSpinner, useIsLate } from './late-spinner'
export {
  LightColorControlPanel,
  type LightColorControlPanelProps,
  type LightColorMode,
  type LightColorScope,
} from './light-color-control-panel'
export { LightColorPicker, type LightColorPickerProps } from './light-color-picker'
export { LightDoodlePanel, type LightDoodlePanelProps } from './light-doodle-panel'
export {
  type LightMusicEffect,
  LightMusicPanel,
  type LightMusicPanelProps,
  type LightMusicSource,
} from './light-music-panel'
export { RUDIDEV_LIGHT_SCENE_IMAGES } from './light-scene-images'
export { type LightSceneFilter, lightSceneFilters, lightSceneNameKey, scenesForFilter } from './light-scenes'
export { LightScenesPanel, type LightScenesPanelProps } from './light-scenes-panel'
export { lightControlModes } from './mode-tabs'
export { OperationProgress, type OperationProgressProps, type OperationState } from './operation-progress'
export { ColorCard, type ColorCardProps } from './palette/color-card'
export { asFullColor, nextControllerColor, nextUniqueEffectColor } from './palette/effect-colors'
export { LampColorControls, LampModeTabs } from './palette/lamp-color-controls'
export { TemperatureCard, type TemperatureCardProps } from './palette/temperature-card'
export { PercentSlider, type PercentSliderProps } from './percent-slider'
export { PictureChoice, PictureChoices } from './picture-choice'
export { SegmentCanvas, type SegmentCanvasProps } from './segment-canvas'
export { type SegmentPattern, segmentPatterns, segmentsOfPattern } from './segment-patterns'
export {
  segmentIndexesBetween,
  shouldCapturePaintSwipe,
  shouldCaptureSegmentSwipe,
} from './serpentine'
export { SliderCard } from './slider-card'
export { SnakeSegmentSelector, type SnakeSegmentSelectorProps } from './snake-segment-selector'
export { type StripLightingTab, StripLightingTabs } from './strip-lighting-tabs'
export { Swatch, type SwatchProps } from './swatch'
export {
  type EmitterControl,
  type EmitterLevels,
  lightEmitterColorChannels,
  lightEmitterControls,
  whiteColorChannels,
} from './white-emitters'
