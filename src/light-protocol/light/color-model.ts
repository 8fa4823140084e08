// The app doesn't use this yet.

// Which channels a light mixes its colours from, told by the colour formats that it takes.

import { OrvoBleColorFormat } from '../constants'
import type { EffectCapabilities } from '../recipes/recipe-model'
import type { LightChannelKind } from './colors'

export type LightColorModel = 'rgb' | 'rgbw' | 'rgbww'
export type LightChannel = { kind: LightChannelKind; minimum: number; maximum: number }

/**
 * The order here is the order of the channels that deviceColorChannels returns.
 */
const channelKinds: Record<LightColorModel, readonly LightChannelKind[]> = {
  rgb: ['red', 'green', 'blue'],
  rgbw: ['red', 'green', 'blue', 'white'],
  rgbww: ['red', 'green', 'blue', 'warmWhite', 'coolWhite'],
}

type ColorFormats = { supportedColorFormats: number }

/**
 * Each colour format has its own bit, at the position of its code. The format with the most
 * channels is tested first because several bits may be set: with both the rgbww8 and the rgbw8 bit
 * the answer is 'rgbww'. If neither is set, as with 0, it is 'rgb'.
 */
export function deviceColorModel({ supportedColorFormats }: ColorFormats): LightColorModel {
  if (supportedColorFormats & (1 << OrvoBleColorFormat.rgbww8)) return 'rgbww'
  if (supportedColorFormats & (1 << OrvoBleColorFormat.rgbw8)) return 'rgbw'
  return 'rgb'
}

export function deviceColorChannels(record: ColorFormats): LightChannel[] {
  // Builds new objects on each call, so a caller may change them without touching the table.
  return channelKinds[deviceColorModel(record)].map((kind) => ({ kind, minimum: 0, maximum: 255 }))
}

/**
 * Model and channels come from the same format bits and so agree; the other values pass through
 * unchanged.
 */
export function negotiateLightCapabilities(
  summary: ColorFormats & { featureBits: number; maxSupportedSegments: number },
  effects: EffectCapabilities,
) {
  return {
    colorModel: deviceColorModel(summary),
    channels: deviceColorChannels(summary),
    supportedColorFormats: summary.supportedColorFormats,
    effects,
    featureBits: summary.featureBits,
    maxSupportedLogicalSegments: summary.maxSupportedSegments,
  }
}
