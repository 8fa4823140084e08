// What a light runs for each built-in scene and for each kind of music show.

import type { Rgbw8Color } from '../light/colors'
import { encodeBuiltInRecipe } from './recipe-bytes'
import { rgbwToHsb } from './recipe-color'
import type { BuiltInEffect, BuiltInRecipe, RecipeColor } from './recipe-model'
import { LIGHT_SCENE_CATALOG, type LightSceneCatalogEntry, type LightSceneCategory } from './scene-catalog'
import type { BuiltinLightSceneKey } from './scene-ids'

/**
 * A ready-made recipe with what a picker needs to show it. Scene templates stand at the same
 * positions as their catalog entries, and the lookups below depend on that.
 */
export type LightRecipeTemplate = {
  /** 1 to 32 for the scenes, in catalog order; then the music templates. */
  id: number
  name: string
  category: LightSceneCategory | 'music'
  recommended: boolean
  /** First and last colour of the template. */
  thumbnailPalette: readonly [Rgbw8Color, Rgbw8Color]
  recipe: BuiltInRecipe
}

/**
 * The part of a scene that the catalog doesn't supply; speed and intensity come from the catalog's
 * descriptor. The variant must suit the effect and support `forward`, or encoding the scene throws
 * while this module loads.
 */
type SceneLook = { name: string; effect: BuiltInEffect; variant: number; theme: keyof typeof themes }

/**
 * The order here has no effect, since templates follow the catalog. Some looks are the same, such
 * as `romance_pulse` and `romance_breathe`, so only the speed or intensity in their descriptors
 * can tell their recipes apart.
 */
const sceneLooks: Record<BuiltinLightSceneKey, SceneLook> = {
  aurora: { name: '极光', effect: 'cloud', variant: 1, theme: 'aurora' },
  ocean_waves: { name: '深海', effect: 'wave', variant: 4, theme: 'ocean' },
  sunrise: { name: '日出', effect: 'fade', variant: 2, theme: 'sunrise' },
  sunset: { name: '日落余晖', effect: 'fade', variant: 1, theme: 'sunset' },
  fire: { name: '炉火', effect: 'fire', variant: 0, theme: 'fire' },
  candle: { name: '烛光', effect: 'flicker', variant: 0, theme: 'candle' },
  snowfall: { name: '飘雪', effect: 'particle', variant: 0, theme: 'snow' },
  spring_flow: { name: '春日微风', effect: 'flow', variant: 0, theme: 'spring' },
  dream_breathe: { name: '柔和呼吸', effect: 'breath', variant: 0, theme: 'dream' },
  dream_crossfade: { name: '梦幻渐变', effect: 'fade', variant: 1, theme: 'dream' },
  starlight_twinkle: { name: '星光', effect: 'twinkle', variant: 0, theme: 'starlight' },
  firefly: { name: '萤火', effect: 'particle', variant: 1, theme: 'firefly' },
  warm_white_breathe: { name: '暖白静谧', effect: 'breath', variant: 0, theme: 'warmWhite' },
  moonlight_wave: { name: '月光', effect: 'wave', variant: 0, theme: 'moonlight' },
  romance_pulse: { name: '浪漫', effect: 'breath', variant: 2, theme: 'romance' },
  pastel_cloud: { name: '柔彩流云', effect: 'cloud', variant: 0, theme: 'pastelCloud' },
  rainbow_cycle: { name: '彩虹流动', effect: 'flow', variant: 1, theme: 'rainbow' },
  rainbow_chase: { name: '彩虹追逐', effect: 'marquee', variant: 1, theme: 'rainbow' },
  starlight_comet: { name: '流星', effect: 'marquee', variant: 4, theme: 'starlight' },
  neon_dual_comet: { name: '双向流星', effect: 'marquee', variant: 6, theme: 'neonParty' },
  neon_scanner: { name: '扫描', effect: 'marquee', variant: 5, theme: 'neonParty' },
  dream_wipe: { name: '色彩擦除', effect: 'wipe', variant: 0, theme: 'dream' },
  rainbow_marquee: { name: '跑马灯', effect: 'marquee', variant: 0, theme: 'rainbow' },
  new_year_fireworks: { name: '烟花', effect: 'particle', variant: 3, theme: 'newYear' },
  christmas_marquee: { name: '圣诞欢庆', effect: 'marquee', variant: 0, theme: 'christmas' },
  halloween_twinkle: { name: '万圣之夜', effect: 'twinkle', variant: 0, theme: 'halloween' },
  new_year_fireworks_plus: { name: '新年烟花', effect: 'particle', variant: 3, theme: 'newYear' },
  romance_breathe: { name: '浪漫心动', effect: 'breath', variant: 2, theme: 'romance' },
  celebration_confetti: { name: '庆典彩带', effect: 'particle', variant: 4, theme: 'celebration' },
  ice_snowfall: { name: '冰雪世界', effect: 'particle', variant: 0, theme: 'ice' },
  autumn_flow: { name: '金秋丰收', effect: 'flow', variant: 0, theme: 'autumn' },
  neon_multi_chase: { name: '霓虹派对', effect: 'marquee', variant: 3, theme: 'neonParty' },
}

/** Colours as red, green and blue bytes. */
const themes = {
  aurora: [0x081828, 0x18b878, 0x3060ff, 0xa020ff],
  ocean: [0x000820, 0x003080, 0x00a0c0, 0xc0ffff],
  sunrise: [0x080000, 0x802000, 0xff7000, 0xffffff],
  sunset: [0x401000, 0xff5000, 0xff2070, 0x5020a0],
  fire: [0x000000, 0x800000, 0xff3000, 0xffffd0],
  candle: [0x100000, 0xff6010, 0xffff90, 0xffffff],
  snow: [0x001040, 0x4070c0, 0xffffff, 0xffffff],
  spring: [0x003010, 0x10b050, 0x80d020, 0xffffa0],
  dream: [0x4010a0, 0xa020ff, 0xff60a0, 0x2080ff],
  starlight: [0x000010, 0x001050, 0x4060c0, 0xffffff],
  firefly: [0x001000, 0x307010, 0xd0ff50, 0xffffc0],
  warmWhite: [0x101010, 0x505050, 0xa0a0a0, 0xffffff],
  moonlight: [0x001040, 0x4060a0, 0xffffff, 0xffffff],
  romance: [0x300010, 0xa00040, 0xff2060, 0xffa0a0],
  pastelCloud: [0xff8090, 0x8060ff, 0x60c0ff, 0xffff90],
  rainbow: [0xff0000, 0xffff00, 0x00ff00, 0x00ffff, 0x0000ff, 0x8000ff, 0xff00ff],
  christmas: [0x000000, 0xff0000, 0x00ff00, 0xb0b0b0],
  halloween: [0x100008, 0xff6000, 0x8000ff, 0x20a000],
  newYear: [0x200000, 0xff0000, 0xffff40, 0xffffff],
  celebration: [0xff0000, 0xfff020, 0x00c0ff, 0xc000ff, 0xffffff],
  ice: [0x001040, 0x0080ff, 0xe0ffff, 0xffffff],
  autumn: [0x301000, 0xb04000, 0xffb020, 0xffffc0],
  neonParty: [0xff0060, 0x00ffff, 0x7000ff, 0xff8000],
} as const

/**
 * The position is the variant of the music effect, from 0 to 3, and also sets the template id.
 * Reordering the names would attach them to other shows.
 */
const musicNames = ['节奏', '能量', '频谱', '滚动']

/** What a music show plays as long as the user picks no colours. */
export const DEFAULT_MUSIC_RECIPE_COLORS: readonly RecipeColor[] = [
  0, 5461, 10923, 21845, 32768, 43690, 49151,
].map((hue) => ({ source: 'hsb', value1: hue, value2: 254, brightness: 254 }))

/**
 * Built while the module loads, so `sceneLooks` and `themes` have to stand above this line; the
 * functions further down are hoisted.
 */
export const LIGHT_RECIPE_SCENE_TEMPLATES: readonly LightRecipeTemplate[] =
  LIGHT_SCENE_CATALOG.map(sceneTemplate)
/**
 * `map` passes the index as the second argument, which musicTemplate takes as the variant.
 */
export const LIGHT_RECIPE_MUSIC_TEMPLATES: readonly LightRecipeTemplate[] = musicNames.map(musicTemplate)
/**
 * Scenes come first so that the ids run on without a gap: after 32 scenes, the four music
 * templates get 33 to 36.
 */
export const LIGHT_RECIPE_TEMPLATES: readonly LightRecipeTemplate[] = [
  ...LIGHT_RECIPE_SCENE_TEMPLATES,
  ...LIGHT_RECIPE_MUSIC_TEMPLATES,
]

/**
 * An unknown scene gives index -1, which reads as undefined and so becomes null.
 */
export function recipeTemplateForBuiltinSceneId(sceneId: number): LightRecipeTemplate | null {
  const index = LIGHT_SCENE_CATALOG.findIndex((entry) => entry.descriptor.sceneId === sceneId)
  return LIGHT_RECIPE_SCENE_TEMPLATES[index] ?? null
}

/** The built-in scene that a recipe is, byte for byte. */
export function builtinSceneIdForRecipe(recipe: BuiltInRecipe | null): number | null {
  // Position 0 is a real scene, so a miss is told by undefined and not by a falsy value. A recipe
  // that breaks a rule throws in the encoder instead of returning null.
  const index = recipe ? scenePositions.get(recipeKey(recipe)) : undefined
  return index === undefined ? null : (LIGHT_SCENE_CATALOG[index]?.descriptor.sceneId ?? null)
}

/**
 * Encodes every scene once at load, which also validates them: a bad entry in the tables fails on
 * import. Should two scenes have equal bytes, the later position wins. Music templates aren't
 * entered.
 */
const scenePositions = new Map(
  LIGHT_RECIPE_SCENE_TEMPLATES.map(({ recipe }, index) => [recipeKey(recipe), index]),
)

/**
 * A Map compares byte arrays by identity, so the bytes become text such as "1,1,0,1,0". The commas
 * keep 1,11 apart from 11,1.
 */
function recipeKey(recipe: BuiltInRecipe): string {
  return encodeBuiltInRecipe(recipe).join()
}

/**
 * Joins a catalog entry with its look and colours into a looping recipe of one unit on the whole
 * light. Colours go from packed numbers through rgbwColor to rgbwToHsb: 0x800000 has maximum and
 * spread 128, so saturation is 254 and brightness 128 × 254 / 255, rounded to 127. A theme may
 * hold at most eight colours, the limit of a unit; the longest here has seven.
 */
function sceneTemplate(
  { key, descriptor, recommended }: LightSceneCatalogEntry,
  index: number,
): LightRecipeTemplate {
  const { name, effect, variant, theme } = sceneLooks[key]
  const colors: readonly number[] = themes[theme]
  // Taken from the literal tuple, so its type is a plain number. `colors` is widened to an array
  // of any length, where `at(-1)` may be undefined, and `first` fills that gap for the type.
  const [first] = themes[theme]
  const last = colors.at(-1) ?? first
  return {
    id: index + 1,
    name,
    category: descriptor.category,
    recommended,
    thumbnailPalette: [rgbwColor(first), rgbwColor(last)],
    recipe: {
      loopType: 'loop',
      scope: 'wholeEndpoint',
      units: [
        {
          effect,
          variant,
          speed: descriptor.defaultSpeed,
          intensity: descriptor.defaultIntensity,
          direction: 'forward',
          paletteId: 0,
          colors: colors.map(rgbwColor).map(rgbwToHsb),
        },
      ],
      ranges: [],
    },
  }
}

/**
 * Music is valid only as the single unit of a recipe that plays once on the whole light, and it
 * needs a sensitivity; `loop` would fail validation. The four shows differ in variant, name and
 * id, and share one colour array, so nobody may change that array in place.
 */
function musicTemplate(name: string, variant: number): LightRecipeTemplate {
  return {
    id: LIGHT_SCENE_CATALOG.length + variant + 1,
    name,
    category: 'music',
    recommended: false,
    thumbnailPalette: [
      { red: 255, green: 0, blue: 0, white: 0 },
      { red: 160, green: 0, blue: 255, white: 0 },
    ],
    recipe: {
      loopType: 'once',
      scope: 'wholeEndpoint',
      units: [
        {
          effect: 'music',
          variant,
          speed: 50,
          intensity: 85,
          direction: 'fromCenter',
          sensitivity: 70,
          paletteId: 0,
          colors: DEFAULT_MUSIC_RECIPE_COLORS,
        },
      ],
      ranges: [],
    },
  }
}

/**
 * Splits a packed colour: 0xff5000 gives red 255, green 80 and blue 0. Red needs no mask because
 * the themes stay within 24 bits.
 */
function rgbwColor(rgb: number): Rgbw8Color {
  return { red: rgb >>> 16, green: (rgb >>> 8) & 0xff, blue: rgb & 0xff, white: 0 }
}
