// The lighting of a child lamp or a lamp group, and the colour show that plays it.

import { lightHueToCode, lightKelvinToMireds, lightPercentToLevel } from '../light/level-units'
import { asRecord, checked, exactRecordOf, listOf, numberWithin, oneOf, refusingWith } from './fields'

/**
 * Applies to cycle and pulse. A single preview takes exactly one colour, and none of the modes
 * accepts an empty list.
 */
export const CONTROLLER_PREVIEW_MAX_COLORS = 8

/** Brightness never goes down to 0: that would be switching off. */
export const asPercent = numberWithin(1, 100)
export const asSpeed = numberWithin(0, 100)
/**
 * The lower bound keeps zero out of the reciprocal that turns kelvins into mireds. At the upper
 * bound of 1,000,000 K the result is 1 mired.
 */
export const asKelvin = numberWithin(1, 1_000_000)

export const asColor = exactRecordOf({ hue: numberWithin(0, 360), saturation: numberWithin(0, 100) })
export type ControllerColor = ReturnType<typeof asColor>

const asWhiteSettings = exactRecordOf({
  mode: oneOf('cct'),
  brightness: asPercent,
  speed: asSpeed,
  kelvin: asKelvin,
})

const asColorSettings = checked(
  exactRecordOf({
    mode: oneOf('single', 'cycle', 'pulse'),
    brightness: asPercent,
    speed: asSpeed,
    colors: listOf(asColor),
  }),
  ({ mode, colors }) =>
    colors.length >= 1 && colors.length <= (mode === 'single' ? 1 : CONTROLLER_PREVIEW_MAX_COLORS),
)

export type ControllerPreviewSettings = ReturnType<typeof asWhiteSettings | typeof asColorSettings>

/**
 * Only the mode picks the reader. An unknown mode goes to the colour reader, whose own list of
 * modes refuses it.
 */
export const asPreviewSettings = (value: unknown): ControllerPreviewSettings =>
  asRecord(value).mode === 'cct' ? asWhiteSettings(value) : asColorSettings(value)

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
    () => asPreviewSettings(value),
  )
}

/**
 * Indexed by mode, so a mode added to the settings without an entry here fails to compile.
 */
const transitionModes = { cct: 'Linear', single: 'Linear', cycle: 'Jump', pulse: 'DipToBlack' } as const

/**
 * Parses its typed argument again because the timing relies on the range of speed: 110 would give
 * a step of -45 ticks. Speed 0 gives 1000 ticks per step, split into 800 of transition and 200 of
 * hold. Speed 100 gives 50, split into 40 and 10.
 */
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

/**
 * White light is one step, while colours give one step each in the order given, all at the same
 * brightness. Very low kelvins would exceed the mired range, so they are capped: 1 K is 1,000,000
 * mireds and becomes 65,279.
 */
function colorShowSteps(settings: ControllerPreviewSettings): ControllerColorShowStep[] {
  const TargetBri = lightPercentToLevel(settings.brightness)
  if (settings.mode === 'cct') {
    return [{ TargetBri, TargetTemp: Math.min(65_279, lightKelvinToMireds(settings.kelvin)) }]
  }
  return settings.colors.map(({ hue, saturation }) => ({
    TargetHue: lightHueToCode(hue),
    TargetSat: lightPercentToLevel(saturation),
    TargetBri,
  }))
}
