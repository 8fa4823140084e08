// A built-in recipe is a colour show that a strip runs by itself, from the effects in its firmware.

export const BUILTIN_RECIPE_SCHEMA_VERSION = 1
export const MAX_RECIPE_UNITS = 100
export const MAX_RECIPE_RANGES = 100
/** Unit references, summed over all ranges. */
export const MAX_RECIPE_RANGE_REFERENCES = 128
/** Colours in one unit. */
export const MAX_RECIPE_COLORS = 8

/** Editors list the effects in this order. */
export const BUILTIN_EFFECT_PROTOCOL = {
  fade: { value: 1, maximumVariant: 3 },
  jump: { value: 2, maximumVariant: 3 },
  blink: { value: 3, maximumVariant: 4 },
  breath: { value: 4, maximumVariant: 4 },
  flow: { value: 5, maximumVariant: 5 },
  marquee: { value: 6, maximumVariant: 7 },
  wipe: { value: 7, maximumVariant: 5 },
  wave: { value: 8, maximumVariant: 4 },
  twinkle: { value: 9, maximumVariant: 4 },
  flicker: { value: 10, maximumVariant: 3 },
  cloud: { value: 11, maximumVariant: 3 },
  particle: { value: 12, maximumVariant: 5 },
  fire: { value: 13, maximumVariant: 3 },
  music: { value: 14, maximumVariant: 3 },
  doodle: { value: 15, maximumVariant: 3 },
} as const

export const RECIPE_LOOP_TYPE_CODES = { once: 0, loop: 1, shuffle: 2 } as const
export const RECIPE_SCOPE_CODES = { wholeEndpoint: 0, segmentRanges: 1 } as const
export const RECIPE_DIRECTION_CODES = {
  forward: 0,
  reverse: 1,
  pingPong: 2,
  fromCenter: 3,
  toCenter: 4,
  bidirectional: 5,
} as const
export const RECIPE_COLOR_SOURCE_CODES = { hsb: 1, cct: 2, xy: 3 } as const
export const DOODLE_ROLE_CODES = { fill: 0, background: 1 } as const

export type BuiltInEffect = keyof typeof BUILTIN_EFFECT_PROTOCOL
export type RecipeLoopType = keyof typeof RECIPE_LOOP_TYPE_CODES
export type RecipeScope = keyof typeof RECIPE_SCOPE_CODES
export type RecipeDirection = keyof typeof RECIPE_DIRECTION_CODES
export type RecipeColorSource = keyof typeof RECIPE_COLOR_SOURCE_CODES
export type DoodleRole = keyof typeof DOODLE_ROLE_CODES
export type MusicInputSource = 'device' | 'phone'

export type BuiltInRecipe = {
  loopType: RecipeLoopType
  scope: RecipeScope
  units: readonly RecipeUnit[]
  /** Empty exactly when the recipe plays on the whole light. */
  ranges: readonly RecipeRange[]
}

export type RecipeUnit = {
  effect: BuiltInEffect
  variant: number
  /** Percent, as are intensity and sensitivity. */
  speed: number
  intensity: number
  direction: RecipeDirection
  /** On music units, always. */
  sensitivity?: number
  /** On music units, perhaps. */
  inputSource?: MusicInputSource
  /** On doodle units, always. */
  doodleRole?: DoodleRole
  paletteId: number
  colors: readonly RecipeColor[]
}

/**
 * The source says how the two values read: `hsb` hue (65535 for 360 degrees) and saturation (0 to 254),
 * `cct` mireds and 0, `xy` the two chromaticity coordinates.
 */
export type RecipeColor = {
  source: RecipeColorSource
  value1: number
  value2: number
  /** 254 is full brightness. */
  brightness: number
}

/** Logical segments on which some of the recipe's units play, in one frame of the show. */
export type RecipeRange = {
  startIndex: number
  segmentCount: number
  frameIndex: number
  /** Indexes into the recipe's units. */
  unitRefs: readonly number[]
}

/** The highest variant that a light supports of each effect; an effect that it lacks has no entry. */
export type EffectCapabilities = { maximumVariants: Partial<Record<BuiltInEffect, number>> }

export const loopTypeToProtocol = (loopType: RecipeLoopType): number => RECIPE_LOOP_TYPE_CODES[loopType]
export const scopeToProtocol = (scope: RecipeScope): number => RECIPE_SCOPE_CODES[scope]
export const directionToProtocol = (direction: RecipeDirection): number => RECIPE_DIRECTION_CODES[direction]
export const colorSourceToProtocol = (source: RecipeColorSource): number => RECIPE_COLOR_SOURCE_CODES[source]

export function builtInEffectFromProtocol(code: number): BuiltInEffect {
  for (const effect of Object.keys(BUILTIN_EFFECT_PROTOCOL)) {
    if (isBuiltInEffect(effect) && BUILTIN_EFFECT_PROTOCOL[effect].value === code) return effect
  }
  throw new RangeError(`Unknown BuiltInEffect: ${code}`)
}

export function isBuiltInEffect(effect: string): effect is BuiltInEffect {
  return Object.hasOwn(BUILTIN_EFFECT_PROTOCOL, effect)
}
