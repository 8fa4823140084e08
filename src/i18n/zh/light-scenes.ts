/*
 * Supplies the Chinese texts for choosing light scenes: scene names by key, filter and category
 * labels, the empty list and two states of a scene. Each export is typed by its own entry of the
 * catalog.
 */
import type { Catalog } from '../message-key'

export const lightScenes: Catalog['lightScenes'] = {
  aurora: '极光',
  ocean_waves: '海浪',
  sunrise: '日出',
  sunset: '日落',
  fire: '火焰',
  candle: '烛光',
  snowfall: '飘雪',
  spring_flow: '春日流光',
  dream_breathe: '梦幻呼吸',
  dream_crossfade: '梦幻渐变',
  starlight_twinkle: '星光闪烁',
  firefly: '萤火虫',
  warm_white_breathe: '暖白呼吸',
  moonlight_wave: '月光波浪',
  romance_pulse: '浪漫双脉冲',
  pastel_cloud: '柔彩云雾',
  rainbow_cycle: '彩虹循环',
  rainbow_chase: '彩虹追逐',
  starlight_comet: '星光彗星',
  neon_dual_comet: '霓虹双彗星',
  neon_scanner: '霓虹扫描',
  dream_wipe: '梦幻刷色',
  rainbow_marquee: '彩虹跑马灯',
  new_year_fireworks: '新年烟花',
  christmas_marquee: '圣诞跑马灯',
  halloween_twinkle: '万圣节星光',
  new_year_fireworks_plus: '新年烟花加强版',
  romance_breathe: '浪漫呼吸',
  celebration_confetti: '庆典彩纸',
  ice_snowfall: '冰雪飘落',
  autumn_flow: '秋日流光',
  neon_multi_chase: '霓虹多重追逐',
  music_rhythm: '节奏',
  music_energetic: '动感',
  music_spectrum: '频谱',
  music_rolling: '滚动',
  system_default: '系统默认',
  unknown: '未知场景',
}

/**
 * Holds the four categories plus "recommended" and "all", which exist as filters and not as
 * categories.
 */
export const lightSceneFilters: Catalog['lightSceneFilters'] = {
  recommended: '推荐',
  natural: '自然',
  ambient: '氛围',
  dynamic: '动感',
  festival: '节日',
  all: '全部',
}

/**
 * Repeats the four category words of the filters; a changed word has to be changed in both places
 * to stay alike.
 */
export const lightSceneCategories: Catalog['lightSceneCategories'] = {
  natural: '自然',
  ambient: '氛围',
  dynamic: '动感',
  festival: '节日',
}

export const lightScenesEmpty: Catalog['lightScenesEmpty'] = {
  title: '没有场景',
  body: '此设备在该分类下没有场景。',
}

export const lightScenesRunning: Catalog['lightScenesRunning'] = '运行中'

export const lightSceneApplying: Catalog['lightSceneApplying'] = '正在应用'
