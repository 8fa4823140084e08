// The app doesn't use this yet.

// How a strip that can't run layer programs itself shows one: fixed colours, or one of its built-in scenes.

import type { Rgb8Color, Rgbw8Color } from '../light/colors'
import { SceneParameterFlags } from '../messages/scene-parameters'
import { BUILTIN_LIGHT_SCENE_IDS, LIGHT_SCENE_CATALOG, type LightSceneDescriptor } from '../recipes'
import type { DiyDirection, DiyEffect, DiyLayer, DiyLayerProgram } from './diy-layer-program'
import { renderStaticDiyColors } from './static-diy-colors'

export type LightDiyCompatibilityTarget = {
  /** The strip takes a colour for each segment. */
  segmentColorAvailable: boolean
  /**
   * Passed on unchanged in a plan of segment colours. It is the strip's own revision, not the one
   * stored in the program.
   */
  topologyRevision: number
  supportedSceneIds: ReadonlySet<number>
}

export type LightDiyCompatibilityPlan =
  | { kind: 'static-global'; color: Rgbw8Color; summary: string }
  | { kind: 'static-segments'; assignments: SegmentColor[]; topologyRevision: number; summary: string }
  | { kind: 'scene'; effect: DynamicEffect; sceneId: number; parameters: SceneParameters; summary: string }

/** From `start` to `end`, both included. */
export type SegmentColor = { start: number; end: number; color: Rgbw8Color }

/**
 * A field is left out when the scene doesn't let a user change it, so a missing field differs from
 * a value of 0.
 */
export type SceneParameters = {
  speed?: number
  intensity?: number
  direction?: DiyDirection
  colors?: Rgb8Color[]
}

type DynamicEffect = Exclude<DiyEffect, 'static'>
type DynamicLayer = DiyLayer & { effect: DynamicEffect }

/**
 * Typed as a record over the moving effects, so a new effect doesn't compile until it has a scene
 * here. The name goes into the texts for the user.
 */
const effectScenes: Record<DynamicEffect, { sceneId: number; name: string }> = {
  breathe: { sceneId: BUILTIN_LIGHT_SCENE_IDS.dream_breathe, name: '呼吸' },
  gradient: { sceneId: BUILTIN_LIGHT_SCENE_IDS.dream_crossfade, name: '渐变' },
  flow: { sceneId: BUILTIN_LIGHT_SCENE_IDS.rainbow_cycle, name: '流动' },
  chase: { sceneId: BUILTIN_LIGHT_SCENE_IDS.rainbow_chase, name: '追逐' },
}

/** Throws the user's text when the strip can't show the program. */
export function createLightDiyCompatibilityPlan(
  program: DiyLayerProgram,
  target: LightDiyCompatibilityTarget,
): LightDiyCompatibilityPlan {
  // Layers that are off or select nothing are dropped before counting, so they neither block a
  // scene nor make a program valid.
  const activeLayers = program.layers.filter((layer) => layer.enabled && layer.selectedSegments.length > 0)
  if (activeLayers.length === 0) throw new Error('请至少启用一个已选择分段的图层')

  // The order of the checks decides the message: no moving layer means a static plan, several
  // moving layers are reported next, and only then a moving layer beside static ones.
  const [dynamicLayer, ...furtherLayers] = activeLayers.filter(isDynamic)
  if (!dynamicLayer) return staticPlan(program, target)
  if (furtherLayers.length > 0) throw new Error('设备一次只能运行一个动态图层，请仅保留一个动态图层')
  if (activeLayers.length > 1) throw new Error('当前协议无法同时下发动态图层与其他图层')
  return scenePlan(dynamicLayer, target)
}

const isDynamic = (layer: DiyLayer): layer is DynamicLayer => layer.effect !== 'static'

function staticPlan(
  program: DiyLayerProgram,
  target: LightDiyCompatibilityTarget,
): LightDiyCompatibilityPlan {
  const colors = renderStaticDiyColors(program)
  if (target.segmentColorAvailable) {
    return {
      kind: 'static-segments',
      assignments: assignColors(colors),
      topologyRevision: target.topologyRevision,
      summary: `静态 DIY 已应用到 ${program.segmentCount} 个分段`,
    }
  }
  // The number of segments decides here; their colours aren't compared. Only a program of exactly
  // one segment gets past.
  const [color, ...others] = colors
  if (!color || others.length > 0) throw new Error('当前灯带不支持逐段配色，无法应用多色静态 DIY')
  return { kind: 'static-global', color, summary: '静态 DIY 已应用到整条灯带' }
}

/**
 * Joins neighbours of equal colour into runs. Red, red, blue becomes 0 to 1 red and 2 to 2 blue.
 * The runs ascend without gaps or overlaps, and no colours give an empty list.
 */
function assignColors(colors: readonly Rgbw8Color[]): SegmentColor[] {
  const assignments: SegmentColor[] = []
  for (const [segment, color] of colors.entries()) {
    const previous = assignments.at(-1)
    // `previous` is the record already in the list, so moving its end lengthens that run in place.
    if (previous && isSameColor(previous.color, color)) previous.end = segment
    else assignments.push({ start: segment, end: segment, color })
  }
  return assignments
}

function isSameColor(a: Rgbw8Color, b: Rgbw8Color): boolean {
  return a.red === b.red && a.green === b.green && a.blue === b.blue && a.white === b.white
}

function scenePlan(layer: DynamicLayer, target: LightDiyCompatibilityTarget): LightDiyCompatibilityPlan {
  const { effect } = layer
  const { sceneId, name } = effectScenes[effect]
  // What the strip reports is checked before the app's own catalog, so a strip without the scene
  // gets the message that names the effect.
  if (!target.supportedSceneIds.has(sceneId)) throw new Error(`当前设备没有声明“${name}”对应的场景`)
  const scene = LIGHT_SCENE_CATALOG.find((entry) => entry.descriptor.sceneId === sceneId)
  if (!scene) throw new Error('DIY 对应场景不存在')
  return {
    kind: 'scene',
    effect,
    sceneId,
    parameters: sceneParameters(layer, scene.descriptor),
    summary: `已启动整条灯带的${name}效果`,
  }
}

/** What the layer says about the parameters that the scene lets a user change. */
function sceneParameters(layer: DynamicLayer, descriptor: LightSceneDescriptor): SceneParameters {
  const { effect, color, brightness, motion, palette } = layer
  const allows = (flag: number) => (descriptor.parameterFlags & flag) !== 0
  const parameters: SceneParameters = {}

  if (allows(SceneParameterFlags.speed)) {
    // Flow and chase travel along the strip and take the speed of motion; breathe and gradient
    // take the speed of the colour change.
    parameters.speed = effect === 'flow' || effect === 'chase' ? motion.speed : color.changeSpeed
  }
  // Only the upper brightness is carried over; a scene plan has no place for the minimum or the
  // ramp.
  if (allows(SceneParameterFlags.intensity)) parameters.intensity = brightness.maximum
  if (allows(SceneParameterFlags.direction)) {
    // With motion switched off, the direction of the colours stands in for it.
    parameters.direction = motion.enabled ? motion.direction : color.direction
  }
  // Cut to the slots the scene offers, in palette order: three colours and two slots keep the
  // first two. With no slots the list is empty and `colors` is left out.
  const colors = palette.slice(0, descriptor.customColorSlots)
  if (allows(SceneParameterFlags.color) && colors.length > 0) {
    parameters.colors = colors.map(({ red, green, blue }) => ({ red, green, blue }))
  }
  return parameters
}
