// The lighting of a child lamp or a lamp group, and the colour show that plays it.

import { lightKelvinToMireds, lightPercentToLevel } from '../light/level-units'
import { hueDegreesToCode } from '../light/strip-color'
import { demand, readExactRecord, readList, readNumber, readOneOf, readRecord, refusingWith } from './fields'

export const CONTROLLER_PREVIEW_MAX_COLORS = 8

export type ControllerColor = { hue: number; saturation: number }

export type ControllerPreviewSettings =
  | { mode: 'cct'; brightness: number; speed: number; kelvin: number }
  | { mode: 'single' | 'cycle' | 'pulse'; brightness: number; speed: number; colors: ControllerColor[] }

type ControllerColorShowStep =
  { TargetBri: number; TargetTemp: number } | { TargetHue: number; TargetSat: number; TargetBri: number }

export type ControllerColorShowPayload = {
  UpdateFlags: { UpdateControl: 1; UpdateLoop: 1; UpdateSequence: 1 }
  Action: 'Start'
  LoopType: 'Once' | 'Loop'
  ColorShowSequence: ControllerColorShowStep[]
  SequenceDefaults: {
    TransitionMode: 'Linear' | 'Jump' | 'DipToBlack'
    UnitOptions: 8 | 16
    TransitionTime?: number
    HoldTime: number
  }
}

export function parseControllerPreview(value: unknown): ControllerPreviewSettings {
  return refusingWith(
    () => new RangeError('Invalid child light preview'),
    () => readPreviewSettings(value),
  )
}

export function readPreviewSettings(value: unknown): ControllerPreviewSettings {
  if (readRecord(value).mode === 'cct') {
    const { brightness, speed, kelvin } = readExactRecord(value, ['mode', 'brightness', 'kelvin', 'speed'])
    return {
      mode: 'cct',
      brightness: readPercent(brightness),
      speed: readSpeed(speed),
      kelvin: readKelvin(kelvin),
    }
  }

  const settings = readExactRecord(value, ['mode', 'brightness', 'speed', 'colors'])
  const mode = readOneOf(settings.mode, ['single', 'cycle', 'pulse'])
  const brightness = readPercent(settings.brightness)
  const speed = readSpeed(settings.speed)
  const colors = readList(settings.colors, readColor)
  demand(colors.length >= 1 && colors.length <= (mode === 'single' ? 1 : CONTROLLER_PREVIEW_MAX_COLORS))
  return { mode, brightness, speed, colors }
}

export function readColor(value: unknown): ControllerColor {
  const { hue, saturation } = readExactRecord(value, ['hue', 'saturation'])
  return { hue: readNumber(hue, 0, 360), saturation: readNumber(saturation, 0, 100) }
}

/** Brightness never goes down to 0: that would be switching off. */
export const readPercent = (value: unknown) => readNumber(value, 1, 100)
export const readSpeed = (value: unknown) => readNumber(value, 0, 100)
export const readKelvin = (value: unknown) => readNumber(value, 1, 1_000_000)

const transitionModes = { cct: 'Linear', single: 'Linear', cycle: 'Jump', pulse: 'DipToBlack' } as const

export function controllerPreviewParameters(preview: ControllerPreviewSettings): ControllerColorShowPayload {
  const settings = parseControllerPreview(preview)
  const { mode, speed } = settings
  const stepTicks = Math.round(1000 - (950 * speed) / 100)
  const transitionTicks = Math.max(1, Math.round((stepTicks * 4) / 5))

  return {
    UpdateFlags: { UpdateControl: 1, UpdateLoop: 1, UpdateSequence: 1 },
    Action: 'Start',
    LoopType: mode === 'cycle' || mode === 'pulse' ? 'Loop' : 'Once',
    ColorShowSequence: colorShowSteps(settings),
    SequenceDefaults: {
      TransitionMode: transitionModes[mode],
      UnitOptions: mode === 'cct' ? 16 : 8,
      // A jump takes no time.
      ...(mode !== 'cycle' && { TransitionTime: transitionTicks }),
      HoldTime: Math.max(1, stepTicks - transitionTicks),
    },
  }
}

function colorShowSteps(settings: ControllerPreviewSettings): ControllerColorShowStep[] {
  const TargetBri = lightPercentToLevel(settings.brightness)
  if (settings.mode === 'cct') {
    return [{ TargetBri, TargetTemp: Math.min(65_279, lightKelvinToMireds(settings.kelvin)) }]
  }
  return settings.colors.map(({ hue, saturation }) => ({
    TargetHue: hueDegreesToCode(hue),
    TargetSat: lightPercentToLevel(saturation),
    TargetBri,
  }))
}
