/**
 * English names for light scenes, looked up by scene key, followed by the filters, categories and
 * short states that go with them. The keys are identifiers and can differ from the label:
 * `music_rhythm` shows as “Rhythm” and `romance_pulse` as “Romance Double Pulse”. Change the label
 * freely, but not the key. `unknown` supplies a neutral name for a scene that has no better one.
 */
export const lightScenes = {
  aurora: 'Aurora',
  ocean_waves: 'Ocean Waves',
  sunrise: 'Sunrise',
  sunset: 'Sunset',
  fire: 'Fire',
  candle: 'Candle',
  snowfall: 'Snowfall',
  spring_flow: 'Spring Flow',
  dream_breathe: 'Dream Breathe',
  dream_crossfade: 'Dream Crossfade',
  starlight_twinkle: 'Starlight Twinkle',
  firefly: 'Firefly',
  warm_white_breathe: 'Warm White Breathe',
  moonlight_wave: 'Moonlight Wave',
  romance_pulse: 'Romance Double Pulse',
  pastel_cloud: 'Pastel Cloud',
  rainbow_cycle: 'Rainbow Cycle',
  rainbow_chase: 'Rainbow Chase',
  starlight_comet: 'Starlight Comet',
  neon_dual_comet: 'Neon Dual Comet',
  neon_scanner: 'Neon Scanner',
  dream_wipe: 'Dream Wipe',
  rainbow_marquee: 'Rainbow Marquee',
  new_year_fireworks: 'New Year Fireworks',
  christmas_marquee: 'Christmas Marquee',
  halloween_twinkle: 'Halloween Twinkle',
  new_year_fireworks_plus: 'New Year Fireworks Plus',
  romance_breathe: 'Romance Breathe',
  celebration_confetti: 'Celebration Confetti',
  ice_snowfall: 'Ice Snowfall',
  autumn_flow: 'Autumn Flow',
  neon_multi_chase: 'Neon Multi Chase',
  music_rhythm: 'Rhythm',
  music_energetic: 'Energetic',
  music_spectrum: 'Spectrum',
  music_rolling: 'Rolling',
  system_default: 'System Default',
  unknown: 'Unknown Scene',
}

/**
 * Four of these keys and words also stand in `lightSceneCategories`. `recommended` and `all` are
 * here alone, because they select scenes without being a category.
 */
export const lightSceneFilters = {
  recommended: 'Recommended',
  natural: 'Natural',
  ambient: 'Ambient',
  dynamic: 'Dynamic',
  festival: 'Festival',
  all: 'All',
}

/**
 * Keep these words the same as the matching filters, or one category would show under two names.
 */
export const lightSceneCategories = {
  natural: 'Natural',
  ambient: 'Ambient',
  dynamic: 'Dynamic',
  festival: 'Festival',
}

/**
 * The text speaks of a category, so it fits a filtered list that came out empty.
 */
export const lightScenesEmpty = {
  title: 'No scenes',
  body: 'This device has no scenes in this category.',
}

/**
 * The cast widens the type from the literal 'Running' to `string`. Without it, a type derived from
 * this constant would accept no other word, and a translation could not satisfy it.
 */
export const lightScenesRunning = 'Running' as string

/**
 * Widened to `string` for the same reason; properties of the object literals above need no cast,
 * as TypeScript widens them itself.
 */
export const lightSceneApplying = 'Applying' as string
