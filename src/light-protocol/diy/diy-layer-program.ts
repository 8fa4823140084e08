// The app doesn't use this yet.

// A strip's look as a stack of layers, bottom first. Each layer paints its own choice of segments.

import type { Rgbw8Color } from '../light/colors'

export const LIGHT_DIY_SCHEMA_VERSION = 1
export const LIGHT_DIY_MAX_LAYERS = 8
export const LIGHT_DIY_MAX_COLORS_PER_LAYER = 8

export type DiyLayerProgram = {
  schemaVersion: number
  id: string
  name: string
  segmentCount: number
  /** The strip's segments as they were when the program was laid out. */
  topologyRevision: number
  layers: DiyLayer[]
  updatedAt: number
}

export type DiyEffect = 'static' | 'breathe' | 'gradient' | 'flow' | 'chase'
export type DiyDirection = 'forward' | 'reverse'

/** Speeds, holds, intervals and brightness are percentages. */
export type DiyLayer = {
  id: string
  name: string
  enabled: boolean
  selectedSegments: number[]
  palette: Rgbw8Color[]
  effect: DiyEffect
  color: {
    distribution: 'segments' | 'uniform' | 'random'
    gradientEnabled: boolean
    direction: DiyDirection
    changeSpeed: number
    hold: number
  }
  brightness: {
    /** "ramp" rises from the minimum to the maximum along the layer's segments. */
    mode: 'uniform' | 'ramp'
    minimum: number
    maximum: number
    changeSpeed: number
    hold: number
  }
  motion: {
    enabled: boolean
    direction: DiyDirection
    speed: number
    interval: number
    enterExitEffect: boolean
  }
}

export function createDefaultDiyLayer(id: string, segmentCount: number): DiyLayer {
  return {
    id,
    name: '图层',
    enabled: true,
    selectedSegments: Array.from({ length: segmentCount }, (_, segment) => segment),
    palette: [
      { red: 121, green: 92, blue: 255, white: 0 },
      { red: 50, green: 140, blue: 255, white: 0 },
      { red: 67, green: 230, blue: 209, white: 0 },
    ],
    effect: 'flow',
    color: {
      distribution: 'segments',
      gradientEnabled: true,
      direction: 'forward',
      changeSpeed: 50,
      hold: 20,
    },
    brightness: { mode: 'uniform', minimum: 55, maximum: 100, changeSpeed: 50, hold: 20 },
    motion: { enabled: true, direction: 'forward', speed: 50, interval: 20, enterExitEffect: true },
  }
}

/** A copy that shares no list or record with the program. */
export function cloneProgram(program: DiyLayerProgram): DiyLayerProgram {
  return { ...program, layers: program.layers.map(cloneLayer) }
}

function cloneLayer(layer: DiyLayer): DiyLayer {
  return {
    ...layer,
    selectedSegments: [...layer.selectedSegments],
    palette: layer.palette.map((color) => ({ ...color })),
    color: { ...layer.color },
    brightness: { ...layer.brightness },
    motion: { ...layer.motion },
  }
}
