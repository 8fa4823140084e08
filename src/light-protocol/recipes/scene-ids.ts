// A light names what it shows by one byte: 0 for no scene, 1 to 199 the user's scenes, 200 to 231 the built-in
// ones, 244 to 247 the music scenes, 254 the default. The rest is reserved.

import { isWholeNumberWithin } from '../../domain'

export const USER_LIGHT_SCENE_ID_MIN = 1
export const USER_LIGHT_SCENE_ID_MAX = 199
export const SYSTEM_DEFAULT_LIGHT_SCENE_ID = 254

export const BUILTIN_LIGHT_SCENE_IDS = {
  aurora: 200,
  ocean_waves: 201,
  sunrise: 202,
  sunset: 203,
  fire: 204,
  candle: 205,
  snowfall: 206,
  spring_flow: 207,
  dream_breathe: 208,
  dream_crossfade: 209,
  starlight_twinkle: 210,
  firefly: 211,
  warm_white_breathe: 212,
  moonlight_wave: 213,
  romance_pulse: 214,
  pastel_cloud: 215,
  rainbow_cycle: 216,
  rainbow_chase: 217,
  starlight_comet: 218,
  neon_dual_comet: 219,
  neon_scanner: 220,
  dream_wipe: 221,
  rainbow_marquee: 222,
  new_year_fireworks: 223,
  christmas_marquee: 224,
  halloween_twinkle: 225,
  new_year_fireworks_plus: 226,
  romance_breathe: 227,
  celebration_confetti: 228,
  ice_snowfall: 229,
  autumn_flow: 230,
  neon_multi_chase: 231,
} as const

export const MUSIC_LIGHT_SCENE_IDS = {
  music_rhythm: 244,
  music_energetic: 245,
  music_spectrum: 246,
  music_rolling: 247,
} as const

export type BuiltinLightSceneKey = keyof typeof BUILTIN_LIGHT_SCENE_IDS

export const isUserLightSceneId = (id: number) =>
  isWholeNumberWithin(id, USER_LIGHT_SCENE_ID_MIN, USER_LIGHT_SCENE_ID_MAX)
export const isBuiltinLightSceneId = (id: number) => isWholeNumberWithin(id, 200, 231)
export const isMusicLightSceneId = (id: number) => isWholeNumberWithin(id, 244, 247)

/** Scenes that can be applied. */
export const isCallableLightSceneId = (id: number) =>
  isBuiltinLightSceneId(id) || id === SYSTEM_DEFAULT_LIGHT_SCENE_ID

/** Scenes that a light may report as its current one. */
export const isLightSceneStateId = (id: number) =>
  id === 0 || isUserLightSceneId(id) || isMusicLightSceneId(id) || isCallableLightSceneId(id)

export const isReservedLightSceneId = (id: number) =>
  isWholeNumberWithin(id, 0, 255) && !isLightSceneStateId(id)

const keysById = new Map<number, string>([
  ...Object.entries({ ...BUILTIN_LIGHT_SCENE_IDS, ...MUSIC_LIGHT_SCENE_IDS }).map(
    ([key, id]) => [id, key] as const,
  ),
  [SYSTEM_DEFAULT_LIGHT_SCENE_ID, 'system_default'],
])

export function lightSceneKeyForId(id: number): string | null {
  return keysById.get(id) ?? null
}
