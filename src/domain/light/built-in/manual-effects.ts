// Ready-made settings, one for every variant of every effect that a recipe can hold.

import { deepFreeze } from '../deep-freeze'
import { lightHueToCode } from '../level-units'
import { colorFromDeviceSteps } from '../strip-color'
import { type StripAbiEffect, stripAbiDirections, stripAbiEffects } from './built-in-effects'
import type { StripAbiUnit } from './built-in-parameters'

/**
 * The id is the effect's name in lower case, a hyphen and the variant, such as flow-2.
 */
export type StripManualEffect = { id: string; name: string; parameters: StripAbiUnit }

/** Names by variant. They are data, kept in Chinese only; screens take theirs from the translations. */
const variantNames: Record<StripAbiEffect, string[]> = {
  Fade: ['整体淡入淡出', '多色淡入淡出', '分组淡入淡出', '交替淡入淡出'],
  Jump: ['整体跳跃', '多色跳跃', '分组跳跃', '随机跳跃'],
  Blink: ['整体闪烁', '分组闪烁', '交替闪烁', '随机闪烁', '爆闪'],
  Breath: ['标准呼吸', '非对称呼吸', '双脉冲', '心跳', '分组呼吸'],
  Flow: ['渐变流水', '色块流水', '单色流水', '中心向外', '两端向内', '双向对流'],
  Marquee: ['标准跑马灯', '多色追逐', '移动光点', '多光点', '彗星', '扫描', '双向彗星', '中心扩散'],
  Wipe: ['填充', '擦除', '交替擦除', '换色覆盖', '中心展开', '向中心收拢'],
  Wave: ['单波', '多重波', '对向波', '中心波', '海浪'],
  Twinkle: ['柔和星光', '清晰星光', '稀疏星光', '密集星光', '分组星光'],
  Flicker: ['整体摇曳', '独立摇曳', '缓慢摇曳', '强烈摇曳'],
  Cloud: ['柔和流云', '极光', '云雾', '翻滚云层'],
  Particle: ['飘落', '漂浮', '粒子闪光', '爆发', '喷洒', '火花'],
  Fire: ['普通火焰', '炭火', '强烈火焰', '熔岩'],
  Music: ['音乐·节奏', '音乐·能量', '音乐·频谱', '音乐·滚动'],
  Doodle: ['涂鸦·移动', '涂鸦·渐变', '涂鸦·闪烁', '涂鸦·呼吸'],
}

/**
 * The position in the name list becomes the variant, so inserting or moving a name renumbers the
 * ids and settings after it. Effects keep the order of the effect list. The result is frozen in
 * depth and shared, so a caller that wants to change settings has to copy them first.
 */
export const stripManualEffects: readonly StripManualEffect[] = deepFreeze(
  stripAbiEffects.flatMap(({ name: effect }) =>
    variantNames[effect].map((name, variant) => ({
      id: `${effect.toLowerCase()}-${variant}`,
      name,
      parameters: parametersOf(effect, variant),
    })),
  ),
)

/**
 * Key order matters here: overriding the intensity after the spread keeps its place in the middle,
 * while sensitivity and role land at the end. Naming the effect again after each check gives the
 * type checker the narrowed name, which the shared part lacks.
 */
function parametersOf(effect: StripAbiEffect, variant: number): StripAbiUnit {
  const common = {
    payloadVersion: 1,
    effect,
    variant,
    speed: 50,
    intensity: 70,
    direction: directionOf(effect, variant),
    paletteId: 0,
    colors: huesOf(effect, variant).map((hue) => colorFromDeviceSteps(lightHueToCode(hue), 254, 254)),
  } as const
  if (effect === 'Music') return { ...common, effect, intensity: 85, sensitivity: 70 }
  if (effect === 'Doodle') return { ...common, effect, role: 'fill' }
  return { ...common, effect }
}

/**
 * The first direction listed for the variant is the default. Music and marquee-6 are settled
 * before that lookup, so the order of their listed directions has no effect on them.
 */
function directionOf(effect: StripAbiEffect, variant: number) {
  if (effect === 'Music') return 'from-center'
  if (effect === 'Marquee' && variant === 6) return 'bidirectional'
  return stripAbiDirections(effect, variant)[0]
}

/**
 * The order of the hues is the order of the colours in the settings. Music climbs from 0 to 270,
 * flow-2 gets a single red, and the rest have 240 ahead of 180.
 */
function huesOf(effect: StripAbiEffect, variant: number): number[] {
  if (effect === 'Music') return [0, 30, 60, 120, 180, 240, 270]
  const takesOneColor = effect === 'Flow' && variant === 2
  return takesOneColor ? [0] : [0, 30, 60, 120, 240, 180, 270]
}
