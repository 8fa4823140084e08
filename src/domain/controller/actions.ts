// What a controller command does.

import { demand, readBoolean, readExactRecord, readList, readNumber, readOneOf, readRecord } from './fields'
import {
  type ControllerColor,
  type ControllerPreviewSettings,
  readColor,
  readKelvin,
  readPercent,
  readPreviewSettings,
  readSpeed,
} from './preview'

export const CONTROLLER_EFFECT_MAX_COLORS = 12

export type ControllerEffectRecipe = {
  mode: 'cycle' | 'pulse'
  speed: number
  brightness: number
  colors: ControllerColor[]
}

export type ControllerAction =
  | { kind: 'power'; on: boolean }
  | { kind: 'brightness'; percent: number }
  | { kind: 'temperature'; kelvin: number }
  | { kind: 'color'; hue: number; saturation: number }
  | { kind: 'effect'; recipe: ControllerEffectRecipe }
  | { kind: 'preview'; settings: ControllerPreviewSettings }
  | { kind: 'stop-effect' }

const actionKinds = [
  'power',
  'brightness',
  'temperature',
  'color',
  'effect',
  'preview',
  'stop-effect',
] as const

export function parseControllerAction(value: unknown): ControllerAction {
  const kind = readOneOf(readRecord(value).kind, actionKinds)
  switch (kind) {
    case 'power':
      return { kind, on: readBoolean(readExactRecord(value, ['kind', 'on']).on) }
    case 'brightness':
      return { kind, percent: readPercent(readExactRecord(value, ['kind', 'percent']).percent) }
    case 'temperature':
      return { kind, kelvin: readKelvin(readExactRecord(value, ['kind', 'kelvin']).kelvin) }
    case 'color': {
      const { hue, saturation } = readExactRecord(value, ['kind', 'hue', 'saturation'])
      return { kind, hue: readNumber(hue, 0, 360), saturation: readNumber(saturation, 0, 100) }
    }
    case 'effect':
      return { kind, recipe: readRecipe(readExactRecord(value, ['kind', 'recipe']).recipe) }
    case 'preview':
      return { kind, settings: readPreviewSettings(readExactRecord(value, ['kind', 'settings']).settings) }
    case 'stop-effect':
      readExactRecord(value, ['kind'])
      return { kind }
  }
}

function readRecipe(value: unknown): ControllerEffectRecipe {
  const recipe = readExactRecord(value, ['mode', 'speed', 'brightness', 'colors'])
  const mode = readOneOf(recipe.mode, ['cycle', 'pulse'])
  const speed = readSpeed(recipe.speed)
  const brightness = readPercent(recipe.brightness)
  const colors = readList(recipe.colors, readColor)
  demand(colors.length >= (mode === 'cycle' ? 2 : 1) && colors.length <= CONTROLLER_EFFECT_MAX_COLORS)
  return { mode, speed, brightness, colors }
}
