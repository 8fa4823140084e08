import type { Catalog } from '../message-key'

export const lightScenes: Catalog['lightScenes'] = {
  aurora: '⟦⟧',
  ocean_waves: '⟦⟧',
  sunrise: '⟦⟧',
  sunset: '⟦⟧',
  fire: '⟦⟧',
  candle: '⟦⟧',
  snowfall: '⟦⟧',
  spring_flow: '⟦⟧',
  dream_breathe: '⟦⟧',
  dream_crossfade: '⟦⟧',
  starlight_twinkle: '⟦⟧',
  firefly: '⟦⟧',
  warm_white_breathe: '⟦⟧',
  moonlight_wave: '⟦⟧',
  romance_pulse: '⟦⟧',
  pastel_cloud: '⟦⟧',
  rainbow_cycle: '⟦⟧',
  rainbow_chase: '⟦⟧',
  starlight_comet: '⟦⟧',
  neon_dual_comet: '⟦⟧',
  neon_scanner: '⟦⟧',
  dream_wipe: '⟦⟧',
  rainbow_marquee: '⟦⟧',
  new_year_fireworks: '⟦⟧',
  christmas_marquee: '⟦⟧',
  halloween_twinkle: '⟦⟧',
  new_year_fireworks_plus: '⟦⟧',
  romance_breathe: '⟦⟧',
  celebration_confetti: '⟦⟧',
  ice_snowfall: '⟦⟧',
  autumn_flow: '⟦⟧',
  neon_multi_chase: '⟦⟧',
  music_rhythm: '⟦⟧',
  music_energetic: '⟦⟧',
  music_spectrum: '⟦⟧',
  music_rolling: '⟦⟧',
  system_default: '⟦⟧',
  unknown: '⟦⟧',
}

export const lightSceneFilters: Catalog['lightSceneFilters'] = {
  recommended: 'Recomendadas',
  natural: 'Naturaleza',
  ambient: 'Ambiente',
  dynamic: 'Dinámicas',
  festival: 'Fiestas',
  all: 'Todas',
}

export const lightSceneCategories: Catalog['lightSceneCategories'] = {
  natural: 'Naturaleza',
  ambient: 'Ambiente',
  dynamic: 'Dinámicas',
  festival: 'Fiestas',
}

export const lightScenesEmpty: Catalog['lightScenesEmpty'] = {
  title: '⟦⟧',
  body: '⟦⟧',
}

export const lightScenesRunning: Catalog['lightScenesRunning'] = '⟦⟧'

export const lightSceneApplying: Catalog['lightSceneApplying'] = 'Aplicando'
