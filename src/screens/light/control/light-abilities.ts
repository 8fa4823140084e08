// What can be done with a light over the way by which it is reached now. While it is connected over Bluetooth, what the
// cloud offers doesn't count.

import type { LightControlState } from '../../../cloud'
import {
  type KelvinRange,
  LIGHT_CCT_MAX_KELVIN,
  LIGHT_CCT_MIN_KELVIN,
  supportedLightCctRange,
} from '../../../device-control'
import {
  activeSegmentCount,
  effectiveCloudLightControlState,
  effectiveWholeStripColorTemperatureRoute,
  hasLightFeature,
  LightCapabilityFeature,
  type LightSceneCatalogEntry,
  type LocalLightCapabilities,
  segmentWhiteEmitters,
  supportedScenesFor,
  supportsRgbColor,
  supportsSegmentControl,
  topologyRevision,
  type WhiteEmitterKind,
  wholeStripWhiteEmitterRouting,
} from '../../../light-protocol'
import { effectiveLightSegmentControl, type SegmentControl } from '../segment-control'
import type { LightFacts } from './light-facts'

export type LightAbilities = {
  segmentCount: number
  brightness: boolean
  /** Some colour can be set on the whole strip, also a white. */
  anyColor: boolean
  /** A colour of the wheel can be set now. */
  color: boolean
  /** The wheel is worth showing. */
  rgb: boolean
  temperature: ({ source: 'ble' | 'cloud' } & KelvinRange) | null
  whites: ReturnType<typeof wholeStripWhiteEmitterRouting>
  segmentWhites: WhiteEmitterKind[]
  segments: SegmentControl
  /** Segments can be designed, here or in the cloud's editor. */
  segmentDesigns: boolean
  segmentBrightness: boolean
  /** For whose segments colours are remembered; null where none are. */
  previewRevision: number | null
  recipes: boolean
  scene: (scene: LightSceneCatalogEntry) => boolean
  doodle: boolean
  /** The cloud offers to draw on the strip. */
  cloudDoodle: boolean
  music: boolean
  musicEffect: (effect: string) => boolean
  /** What runs can be stopped. */
  stopMusic: boolean
}

/** On longer strips a finger can't hit the segments any more. */
const longestDoodle = 100

export function lightAbilities(
  { isReady, isBound }: Pick<LightFacts, 'isReady' | 'isBound'>,
  capabilities: LocalLightCapabilities | null,
  cloudState: LightControlState | null,
): LightAbilities {
  const cloud = effectiveCloudLightControlState(isReady, cloudState)
  const standard = isBound ? cloud?.standardControl : undefined
  const presetKeys = new Set(cloud?.presetControl?.availableKeys)
  const cloudRange = supportedLightCctRange(standard?.colorTemperature)
  const segmentCount = capabilities ? activeSegmentCount(capabilities) : 1
  const hasSegments = Boolean(capabilities?.topology && supportsSegmentControl(capabilities))
  const hasRgb = capabilities !== null && supportsRgbColor(capabilities)
  const sceneIds = new Set(
    capabilities && supportedScenesFor(capabilities).map(({ descriptor }) => descriptor.sceneId),
  )
  const color = isReady ? hasRgb : standard?.hueSaturation === true
  const route = effectiveWholeStripColorTemperatureRoute(isReady, capabilities, cloudRange !== null)
  const whites = capabilities ? wholeStripWhiteEmitterRouting(capabilities) : noWhites
  const segments = effectiveLightSegmentControl({
    bleReady: isReady,
    bleAvailable: isReady && hasSegments,
    bleSegmentCount: segmentCount,
    cloudState: cloud,
  })

  return {
    segmentCount,
    brightness: isReady || standard?.brightness === true,
    anyColor: color || route !== null || (isReady && whites.emitters.length > 0),
    color,
    rgb: hasRgb || color,
    temperature: route && { ...route, ...((route.source === 'cloud' && cloudRange) || bluetoothRange) },
    whites,
    segmentWhites: capabilities ? segmentWhiteEmitters(capabilities) : [],
    segments,
    segmentDesigns: isReady ? hasSegments : isBound && cloud?.segmentControl.available === true,
    segmentBrightness: hasSegments || cloud?.segmentControl.available === true,
    previewRevision: segments.source === 'ble' && capabilities ? topologyRevision(capabilities) : null,
    recipes: capabilities !== null && hasLightFeature(capabilities, LightCapabilityFeature.builtinRecipe),
    scene: ({ key, descriptor }) => (isReady ? sceneIds.has(descriptor.sceneId) : presetKeys.has(key)),
    doodle: isReady && hasSegments && capabilities?.doodleMode === true && segmentCount <= longestDoodle,
    cloudDoodle: cloud?.recipeControl?.doodleAvailable === true,
    music: isReady ? capabilities?.musicMode === true : cloud?.musicControl?.available === true,
    musicEffect: (effect) => (isReady ? capabilities?.musicMode === true : presetKeys.has(`music_${effect}`)),
    stopMusic: isReady || cloud?.colorShow?.stopAvailable === true,
  }
}

const bluetoothRange = { minimumKelvin: LIGHT_CCT_MIN_KELVIN, maximumKelvin: LIGHT_CCT_MAX_KELVIN }
const noWhites = { emitters: [], globalEmitters: [], segmentEmitters: [] }
