// The built-in scenes that screens offer. A scene's place in the catalog is also its bit in a light's
// supported-scene bitmap.

import type { Rgbw8Color } from '../light/colors'
import { SceneDirection, SceneParameterFlags } from '../messages/scene-parameters'
import { BUILTIN_LIGHT_SCENE_IDS, type BuiltinLightSceneKey } from './scene-ids'

export const LIGHT_SCENE_CATALOG_REVISION = 2

/**
 * The table holds eight rows of each category in this order, so natural scenes take bits 0 to 7
 * and festival ones bits 24 to 31.
 */
export type LightSceneCategory = 'natural' | 'ambient' | 'dynamic' | 'festival'

export type LightSceneCatalogEntry = {
  key: BuiltinLightSceneKey
  descriptor: LightSceneDescriptor
  /** Kept as data; screens show the translated name of the key. */
  name: string
  /** First and last colour of the scene's look. */
  thumbnailPalette: readonly [Rgbw8Color, Rgbw8Color]
  recommended: boolean
}

/** Effect, palette and variant count in the catalog's own numbering, not in that of the recipes. */
export type LightSceneDescriptor = {
  /**
   * Looked up from the key in BUILTIN_LIGHT_SCENE_IDS, so a table row does not carry it.
   */
  sceneId: number
  category: LightSceneCategory
  effectId: number
  paletteId: number
  /** What a user may change, as `SceneParameterFlags`. */
  parameterFlags: number
  defaultSpeed: number
  defaultIntensity: number
  /**
   * Forward for each entry, including scenes whose flags do not let a user change the direction.
   */
  defaultDirection: number
  effectVariant: number
  /** How many of the scene's colours a user may replace. */
  customColorSlots: number
}

/** First and last colour by palette id, as red, green, blue and white bytes. */
const thumbnailColors = {
  1: [0x00102008, 0xa020ff00],
  2: [0x00082000, 0x80d0ff40],
  3: [0x08000000, 0xffd08080],
  4: [0x40100000, 0x5020a000],
  5: [0x00000000, 0xffff8050],
  6: [0x10000000, 0xffffc080],
  7: [0x00104000, 0xffffffd0],
  8: [0x00301000, 0xfff08020],
  9: [0x4010a000, 0x2080ff00],
  10: [0x00001000, 0xffffffc0],
  11: [0x00100000, 0xffff4080],
  12: [0x00000010, 0x000000ff],
  13: [0x00104000, 0xffffffa0],
  14: [0x30001000, 0xff808020],
  15: [0xff809000, 0xfff08010],
  16: [0xff000000, 0xff00ff00],
  17: [0xff000000, 0x00ff0000],
  18: [0xff600000, 0x8000ff00],
  19: [0xff000000, 0xffffffd0],
  20: [0xff000000, 0x00c0ff00],
  21: [0x0080ff00, 0xffffffe0],
  22: [0x30100000, 0xffd06060],
  23: [0xff006000, 0x00ffff00],
} as const

/**
 * Short names for the flags that the rows combine with a bitwise or. In the table, rows with the
 * color flag have one or two custom colour slots, and rows without it have none.
 */
const { speed, intensity, direction, color } = SceneParameterFlags

/**
 * Columns are matched by position alone. Several neighbours are plain numbers, so the compiler
 * does not notice when two of them, such as speed and intensity, are swapped. The palette id is
 * stricter: it has to be a key of thumbnailColors.
 */
type SceneRow = readonly [
  key: BuiltinLightSceneKey,
  category: LightSceneCategory,
  effectId: number,
  paletteId: keyof typeof thumbnailColors,
  parameterFlags: number,
  defaultSpeed: number,
  defaultIntensity: number,
  effectVariant: number,
  customColorSlots: number,
  recommended: boolean,
  name: string,
]

// biome-ignore format: a table is read by its columns
const scenes: readonly SceneRow[] = [
  ['aurora',                  'natural',   4,  1, speed | intensity,                        35, 65, 0, 0, true,  '极光'],
  ['ocean_waves',             'natural',   5,  2, speed | intensity,                        30, 55, 0, 0, false, '海洋波浪'],
  ['sunrise',                 'natural',   6,  3, speed,                                    20, 50, 0, 0, false, '日出'],
  ['sunset',                  'natural',   2,  4, speed,                                    25, 50, 0, 0, false, '日落'],
  ['fire',                    'natural',   7,  5, speed | intensity,                        55, 70, 0, 0, true,  '火焰'],
  ['candle',                  'natural',   8,  6, speed | intensity,                        25, 45, 0, 0, false, '烛光'],
  ['snowfall',                'natural',   9,  7, speed | intensity | direction,            35, 55, 0, 0, false, '飘雪'],
  ['spring_flow',             'natural',   3,  8, speed | intensity | direction,            25, 40, 0, 0, false, '春日流光'],
  ['dream_breathe',           'ambient',   1,  9, speed | intensity | color,                30, 60, 0, 1, true,  '梦幻呼吸'],
  ['dream_crossfade',         'ambient',   2,  9, speed,                                    20, 50, 0, 0, false, '梦幻渐变'],
  ['starlight_twinkle',       'ambient',  10, 10, speed | intensity,                        30, 45, 0, 0, true,  '星光闪烁'],
  ['firefly',                 'ambient',  11, 11, speed | intensity,                        25, 40, 0, 0, false, '萤火虫'],
  ['warm_white_breathe',      'ambient',   1, 12, speed | intensity,                        20, 25, 0, 0, false, '暖白呼吸'],
  ['moonlight_wave',          'ambient',  12, 13, speed | intensity,                        25, 45, 0, 0, false, '月光波浪'],
  ['romance_pulse',           'ambient',   1, 14, speed | intensity | color,                35, 65, 1, 2, false, '浪漫双脉冲'],
  ['pastel_cloud',            'ambient',  13, 15, speed | intensity,                        25, 50, 0, 0, false, '粉彩云流'],
  ['rainbow_cycle',           'dynamic',  14, 16, speed | intensity | direction,            55, 65, 0, 0, true,  '彩虹循环'],
  ['rainbow_chase',           'dynamic',  15, 16, speed | intensity | direction | color,    65, 65, 0, 2, false, '彩虹追逐'],
  ['starlight_comet',         'dynamic',  16, 10, speed | intensity | direction,            65, 70, 0, 0, true,  '星光彗星'],
  ['neon_dual_comet',         'dynamic',  16, 23, speed | intensity | direction,            60, 65, 2, 0, false, '霓虹双彗星'],
  ['neon_scanner',            'dynamic',  17, 23, speed | intensity | direction,            70, 60, 0, 0, false, '霓虹扫描'],
  ['dream_wipe',              'dynamic',  18,  9, speed | intensity | direction | color,    55, 60, 0, 2, false, '梦幻擦除'],
  ['rainbow_marquee',         'dynamic',  19, 16, speed | intensity | direction | color,    60, 60, 0, 2, false, '彩虹跑马灯'],
  ['new_year_fireworks',      'dynamic',  20, 19, speed | intensity,                        60, 75, 3, 0, false, '新年烟花'],
  ['christmas_marquee',       'festival', 19, 17, speed | intensity | direction,            55, 60, 0, 0, true,  '圣诞跑马灯'],
  ['halloween_twinkle',       'festival', 10, 18, speed | intensity,                        40, 65, 0, 0, false, '万圣闪烁'],
  ['new_year_fireworks_plus', 'festival', 20, 19, speed | intensity,                        65, 85, 3, 0, false, '新年烟花·强烈'],
  ['romance_breathe',         'festival',  1, 14, speed | intensity,                        40, 70, 1, 0, false, '浪漫呼吸'],
  ['celebration_confetti',    'festival', 20, 20, speed | intensity,                        65, 75, 4, 0, false, '庆典彩纸'],
  ['ice_snowfall',            'festival',  9, 21, speed | intensity | direction,            35, 60, 0, 0, false, '冰雪飘落'],
  ['autumn_flow',             'festival',  3, 22, speed | intensity | direction,            25, 45, 0, 0, true,  '秋日流光'],
  ['neon_multi_chase',        'festival', 15, 23, speed | intensity | direction,            75, 75, 5, 0, false, '霓虹多重追逐'],
]

/**
 * Row order is part of the contract with the bitmap: aurora, id 200, is bit 0 and
 * neon_multi_chase, id 231, is bit 31. Inserting or moving a row would shift the bits of the rows
 * behind it. The mapping runs while the module loads, so thumbnailColors has to be defined above
 * this line, whereas catalogEntry and rgbwColor are hoisted function declarations and may stand
 * below.
 */
export const LIGHT_SCENE_CATALOG: readonly LightSceneCatalogEntry[] = scenes.map(catalogEntry)

/** The entries whose bits are set, in catalog order. */
export function supportedLightScenes(bitmap: number): LightSceneCatalogEntry[] {
  // A bitmap of 3 has bits 0 and 1 set and gives aurora and ocean_waves; 0 gives an empty list.
  return LIGHT_SCENE_CATALOG.filter((_, index) => hasBit(bitmap, index))
}

export function isLightSceneSupported(sceneId: number, bitmap: number): boolean {
  const index = LIGHT_SCENE_CATALOG.findIndex((entry) => entry.descriptor.sceneId === sceneId)
  // The index test must come first. An id outside the catalog gives -1, and a shift by -1 acts as
  // a shift by 31, so the lookup would answer with the bit of the last scene.
  return index >= 0 && hasBit(bitmap, index)
}

/**
 * Moves the wanted bit to the lowest place and masks off the rest: for bitmap 5 and index 2, 5 >>>
 * 2 is 1, so the bit is set. The shift works on 32 bits, so a bitmap that arrives as a negative
 * signed number reads the same as its unsigned form. Shift counts wrap at 32, so index 32 would
 * read bit 0 again; the 32 rows use up the bits there are.
 */
const hasBit = (bitmap: number, index: number) => ((bitmap >>> index) & 1) === 1

/**
 * Turns one row into an entry by unpacking it in the column order of SceneRow, so a new column has
 * to be added in both places.
 */
function catalogEntry([
  key,
  category,
  effectId,
  paletteId,
  parameterFlags,
  defaultSpeed,
  defaultIntensity,
  effectVariant,
  customColorSlots,
  recommended,
  name,
]: SceneRow): LightSceneCatalogEntry {
  // The palette id goes into the descriptor and also picks the thumbnail, so scenes that share a
  // palette share a picture: rainbow_cycle, rainbow_chase and rainbow_marquee all use palette 16.
  const [first, last] = thumbnailColors[paletteId]
  const descriptor = {
    sceneId: BUILTIN_LIGHT_SCENE_IDS[key],
    category,
    effectId,
    paletteId,
    parameterFlags,
    defaultSpeed,
    defaultIntensity,
    defaultDirection: SceneDirection.forward,
    effectVariant,
    customColorSlots,
  }
  return { key, descriptor, name, thumbnailPalette: [rgbwColor(first), rgbwColor(last)], recommended }
}

/**
 * Unpacks four bytes, highest first: 0x00102008 becomes red 0, green 16, blue 32 and white 8. Red
 * needs the unsigned shift, because 0xffff8050 is negative as a signed 32-bit number and a plain
 * >> would give -1 instead of 255. It needs no mask, since only eight bits are left after the
 * shift.
 */
function rgbwColor(rgbw: number): Rgbw8Color {
  return { red: rgbw >>> 24, green: (rgbw >>> 16) & 0xff, blue: (rgbw >>> 8) & 0xff, white: rgbw & 0xff }
}
