// Fingerprints say what a strip shows, in the strip's own units. The cloud reports the light's and the app
// computes the one that it asked for; they are compared as texts, so the order of the members is fixed.

import type { LightStripDirection, StripAbiEffect } from '../built-in/built-in-effects'
import { type LightStripDeviceColor, toDeviceColor } from '../strip-color'
import type { ColorShowTarget } from './color-show-target'
import type { LightStripRecipe, StripRecipeDefaults, StripRecipeUnit } from './strip-recipe'

/** The settings of a built-in effect with colours in the strip's units. */
export type DeviceBuiltInParameters = {
  payloadVersion: 1
  effect: StripAbiEffect
  speed: number
  intensity: number
  direction: LightStripDirection
  variant: number
  paletteId: 0
  colors: LightStripDeviceColor[]
  sensitivity?: number
}

export function lightStripBuiltInFingerprint(parameters: DeviceBuiltInParameters): string {
  const { payloadVersion, effect, speed, intensity, direction, variant, paletteId, colors } = parameters
  const sensitivity = effect === 'Music' ? parameters.sensitivity : undefined
  return JSON.stringify({
    payloadVersion,
    effect,
    speed,
    intensity,
    direction,
    variant,
    paletteId,
    colors,
    sensitivity,
  })
}

export function stripRecipeFingerprint(recipe: LightStripRecipe): string {
  return JSON.stringify({
    abiRevision: recipe.abiRevision,
    loopType: recipe.loopType,
    units: recipe.units.map((unit) => deviceUnit(unit, recipe.defaults)),
    target: orderedTarget(recipe.target),
  })
}

// Members that are undefined don't appear in the text.
function deviceUnit(unit: StripRecipeUnit, defaults: StripRecipeDefaults = {}) {
  if (unit.kind === 'builtIn') {
    const { parameters } = unit
    return {
      kind: unit.kind,
      effect: parameters.effect,
      variant: parameters.variant,
      speed: parameters.speed,
      intensity: parameters.intensity,
      direction: parameters.direction,
      paletteId: 0,
      colors: parameters.colors.map(toDeviceColor),
      sensitivity: parameters.effect === 'Music' ? parameters.sensitivity : undefined,
      role: parameters.effect === 'Doodle' ? parameters.role : undefined,
    }
  }
  return {
    kind: unit.kind,
    transitionMode: unit.transitionMode,
    color: toDeviceColor(unit.color),
    options: {
      easing: unit.options?.easing ?? defaults.options?.easing ?? 0,
      colorPath: unit.options?.colorPath ?? defaults.options?.colorPath ?? 0,
    },
    transitionTime:
      unit.transitionMode === 'Jump' ? undefined : (unit.transitionTime ?? defaults.transitionTime),
    holdTime: unit.holdTime ?? defaults.holdTime,
    fadeOutTime: unit.fadeOutTime,
  }
}

function orderedTarget(target: ColorShowTarget) {
  if (target.scope === 'wholeEndpoint') return { scope: target.scope }
  const ranges = target.ranges.map(({ startIndex, segmentCount, frameIndex, colorShowSequenceIndex }) => ({
    startIndex,
    segmentCount,
    frameIndex,
    colorShowSequenceIndex,
  }))
  return { scope: target.scope, ranges }
}
