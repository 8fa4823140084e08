/*
 * Spanish text for light scenes: scene names, filter and category labels, the empty state and two
 * short status words. Scene names are keyed by snake_case identifiers, which stay as they are
 * while the values change. The six exports are separate top-level catalog sections, so the index
 * module imports each by name.
 */
import type { Catalog } from '../message-key'

/**
 * Scene names reuse the effect vocabulary: breathe is "Respiración", flow is "Flujo" and chase is
 * "Persecución", so a change to one of those effects should be carried over here. unknown supplies
 * a name for a scene without one of its own.
 */
export const lightScenes: Catalog['lightScenes'] = {
  aurora: 'Aurora',
  ocean_waves: 'Olas del mar',
  sunrise: 'Amanecer',
  sunset: 'Atardecer',
  fire: 'Fuego',
  candle: 'Vela',
  snowfall: 'Nevada',
  spring_flow: 'Flujo de primavera',
  dream_breathe: 'Respiración de ensueño',
  dream_crossfade: 'Fundido de ensueño',
  starlight_twinkle: 'Destellos de estrellas',
  firefly: 'Luciérnagas',
  warm_white_breathe: 'Respiración en blanco cálido',
  moonlight_wave: 'Olas a la luz de la luna',
  romance_pulse: 'Doble pulso romántico',
  pastel_cloud: 'Nubes pastel',
  rainbow_cycle: 'Ciclo arcoíris',
  rainbow_chase: 'Persecución arcoíris',
  starlight_comet: 'Cometa estelar',
  neon_dual_comet: 'Dos cometas de neón',
  neon_scanner: 'Escáner de neón',
  dream_wipe: 'Barrido de ensueño',
  rainbow_marquee: 'Marquesina arcoíris',
  new_year_fireworks: 'Pirotecnia de Año Nuevo',
  christmas_marquee: 'Marquesina de Navidad',
  halloween_twinkle: 'Destellos de Halloween',
  new_year_fireworks_plus: 'Pirotecnia de Año Nuevo Plus',
  romance_breathe: 'Respiración romántica',
  celebration_confetti: 'Confeti de celebración',
  ice_snowfall: 'Nevada helada',
  autumn_flow: 'Flujo de otoño',
  neon_multi_chase: 'Persecución de neón múltiple',
  music_rhythm: 'Ritmo',
  music_energetic: 'Energía',
  music_spectrum: 'Espectro',
  music_rolling: 'Recorrido',
  system_default: 'Predeterminada del sistema',
  unknown: 'Escena desconocida',
}

/**
 * Adds recommended and all to the four category labels. The shared four must read the same in both
 * maps, or a filter and its category would show different names.
 */
export const lightSceneFilters: Catalog['lightSceneFilters'] = {
  recommended: 'Sugerencias',
  natural: 'Naturaleza',
  ambient: 'Ambiente',
  dynamic: 'Movimiento',
  festival: 'Fiestas',
  all: 'Todo',
}

/**
 * Holds just the real categories, because recommended and all are ways to filter and not groups a
 * scene belongs to.
 */
export const lightSceneCategories: Catalog['lightSceneCategories'] = {
  natural: 'Naturaleza',
  ambient: 'Ambiente',
  dynamic: 'Movimiento',
  festival: 'Fiestas',
}

export const lightScenesEmpty: Catalog['lightScenesEmpty'] = {
  title: 'No hay escenas',
  body: 'Este dispositivo no tiene escenas en esta categoría.',
}

/**
 * A plain string and not an object, so the section name is the whole lookup key, with no member
 * below it.
 */
export const lightScenesRunning: Catalog['lightScenesRunning'] = 'En marcha'

/**
 * Also a bare string; it marks a scene still being applied, as distinct from one already running.
 */
export const lightSceneApplying: Catalog['lightSceneApplying'] = 'Aplicando'
