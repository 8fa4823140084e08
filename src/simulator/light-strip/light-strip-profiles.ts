// What simulated strips may be built as.

import type { ProfileBus, ProfileDetail } from '../../light-protocol'

/**
 * One bit takes 1250 ns, which makes 800,000 bits a second. The line is high for 300 ns of that
 * for a zero and 790 ns for a one. The PWM fields don't apply to this bus and are zero.
 */
const pixelBus: ProfileBus = {
  busId: 0,
  type: 'rzSingleWire',
  gpio: 18,
  pixelCodec: 'ws281xRgbw8',
  rzT0hNanoseconds: 300,
  rzT1hNanoseconds: 790,
  rzPeriodNanoseconds: 1250,
  rzResetMicroseconds: 280,
  pwmFrequencyHertz: 0,
  pwmResolutionBits: 0,
}

/**
 * The reverse of the pixel bus: pulse timings are zero and only the PWM fields count. Its 12 bits
 * match the nativeBits of the channels in CCT_PWM_PROFILE. That profile spreads
 * RGBW_PIXEL_PROFILE, so it also takes over the cut unit length and the limit of 100 cut units.
 */
const pwmBus: ProfileBus = {
  busId: 0,
  type: 'pwm',
  gpio: 19,
  pixelCodec: 'none',
  rzT0hNanoseconds: 0,
  rzT1hNanoseconds: 0,
  rzPeriodNanoseconds: 0,
  rzResetMicroseconds: 0,
  pwmFrequencyHertz: 20_000,
  pwmResolutionBits: 12,
}

/** Ten metres of addressable colour and white, cut every ten centimetres. */
export const RGBW_PIXEL_PROFILE: ProfileDetail = {
  id: 0x0001,
  name: 'WS2814A RGBW 100mm',
  profileTableRevision: 1,
  busCount: 1,
  channelCount: 4,
  featureFlags: 0,
  cutUnitLengthTenthMillimeter: 1000,
  maxCutUnits: 100,
  activeProfileId: 0x0001,
  allowedProfileIds: [0x0001],
  buses: [pixelBus],
  channels: (['red', 'green', 'blue', 'white'] as const).map((kind, busChannelIndex) => ({
    kind,
    domain: 'perSegment',
    nativeBits: 8,
    busId: 0,
    busChannelIndex,
  })),
}

/** Tunable white that lights up as one. */
export const CCT_PWM_PROFILE: ProfileDetail = {
  ...RGBW_PIXEL_PROFILE,
  id: 0x0302,
  name: 'PWM CCT',
  channelCount: 2,
  activeProfileId: 0x0302,
  allowedProfileIds: [0x0301, 0x0302],
  buses: [pwmBus],
  channels: (['coolWhite', 'warmWhite'] as const).map((kind, busChannelIndex) => ({
    kind,
    domain: 'global',
    nativeBits: 12,
    busId: 0,
    busChannelIndex,
  })),
}
