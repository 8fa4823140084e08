// How a light's hardware describes itself: its channels, the buses that carry them, the strip's length.

import { codeName } from '../messages/code-names'
import type { LightChannelKind } from './colors'

/**
 * The Record type makes a new channel kind fail to compile until it has a code here.
 */
export const CHANNEL_KIND_CODES: Record<LightChannelKind, number> = {
  red: 1,
  green: 2,
  blue: 3,
  white: 4,
  coolWhite: 5,
  warmWhite: 6,
  yellow: 7,
}
/**
 * The keys of this table and the next two are also the source of the name types below, so a new
 * entry widens its type as well.
 */
export const CONTROL_DOMAIN_CODES = { perSegment: 1, global: 2 } as const
export const OUTPUT_BUS_TYPE_CODES = { rzSingleWire: 1, pwm: 2 } as const
/**
 * Here 0 is a code with a name, so it must not be treated as absent.
 */
export const PIXEL_CODEC_CODES = { none: 0, ws281xRgbw8: 1, sm16703Rgb8: 2, sm15115e5ch16Gain: 3 } as const
/**
 * The codes have gaps: 1 and 3 have no name here.
 */
const RUNTIME_MODE_CODES = { off: 0, static: 2, recipe: 4 } as const

/** In the order of the bits that allow them. */
export const KNOWN_PROFILES: readonly { id: number; name: string }[] = [
  { id: 0x0001, name: 'WS2814A RGBW 100mm' },
  { id: 0x0101, name: 'SM15115E RGBWY sample' },
  { id: 0x0201, name: 'SM16703SP2 RGB + global CCT' },
  { id: 0x0301, name: 'PWM RGBW' },
  { id: 0x0302, name: 'PWM CCT' },
]

/** Whether a channel is set for each logical segment or once for the whole strip. */
export type LightControlDomain = keyof typeof CONTROL_DOMAIN_CODES
export type OutputBusType = keyof typeof OUTPUT_BUS_TYPE_CODES
export type PixelCodec = keyof typeof PIXEL_CODEC_CODES

/**
 * One shape serves both bus types, so the rz timings and the pwm values are required fields
 * whatever the type is.
 */
export type ProfileBus = {
  busId: number
  type: OutputBusType
  gpio: number
  pixelCodec: PixelCodec
  rzT0hNanoseconds: number
  rzT1hNanoseconds: number
  rzPeriodNanoseconds: number
  rzResetMicroseconds: number
  pwmFrequencyHertz: number
  pwmResolutionBits: number
}

/**
 * The busId is the number that a ProfileBus carries too, and busChannelIndex is the channel's
 * place on that bus.
 */
export type ProfileChannel = {
  kind: LightChannelKind
  domain: LightControlDomain
  nativeBits: number
  busId: number
  busChannelIndex: number
}

/**
 * Here busCount and channelCount are fields of their own; while the lists are still empty, their
 * lengths don't tell the counts.
 */
export type ProfileDetail = {
  id: number
  name: string
  profileTableRevision: number
  busCount: number
  channelCount: number
  featureFlags: number
  /** Length of one cut unit. */
  cutUnitLengthTenthMillimeter: number
  maxCutUnits: number
  activeProfileId: number
  allowedProfileIds: readonly number[]
  /** Empty until they have been read one by one. */
  buses: readonly ProfileBus[]
  channels: readonly ProfileChannel[]
}

/**
 * This and the four functions below turn a code into its name through codeName. The last argument
 * is the label for the error: pixel codec 4 throws a RangeError with "Unknown pixel codec: 4".
 */
export const lightChannelKindFromProtocol = (code: number) =>
  codeName(CHANNEL_KIND_CODES, code, 'light channel kind')
export const lightControlDomainFromProtocol = (code: number) =>
  codeName(CONTROL_DOMAIN_CODES, code, 'light control domain')
export const outputBusTypeFromProtocol = (code: number) =>
  codeName(OUTPUT_BUS_TYPE_CODES, code, 'output bus type')
export const pixelCodecFromProtocol = (code: number) => codeName(PIXEL_CODEC_CODES, code, 'pixel codec')
export const lightRuntimeModeFromProtocol = (code: number) =>
  codeName(RUNTIME_MODE_CODES, code, 'light runtime mode')

/**
 * The questions below need only kind and domain, so a caller can ask them without a full
 * ProfileDetail.
 */
type ProfileChannels = { channels: readonly Pick<ProfileChannel, 'kind' | 'domain'>[] }

/**
 * True when each kind has a channel in the given domain; the same kind in the other domain doesn't
 * count. An empty list of kinds gives true.
 */
export function profileSupportsChannels(
  profile: ProfileChannels,
  domain: LightControlDomain,
  kinds: readonly LightChannelKind[],
): boolean {
  return kinds.every((kind) =>
    profile.channels.some((channel) => channel.kind === kind && channel.domain === domain),
  )
}

/** Whether the whole strip can be mixed to a colour temperature. */
export function profileSupportsWholeStripCctMix(profile: ProfileChannels): boolean {
  // Both channels of a pair must lie in the same domain: coolWhite per segment with warmWhite
  // global gives false. Red, green and blue, like white with yellow, count only per segment.
  return (
    profileSupportsChannels(profile, 'perSegment', ['coolWhite', 'warmWhite']) ||
    profileSupportsChannels(profile, 'perSegment', ['white', 'yellow']) ||
    profileSupportsChannels(profile, 'perSegment', ['red', 'green', 'blue']) ||
    profileSupportsChannels(profile, 'global', ['coolWhite', 'warmWhite'])
  )
}
