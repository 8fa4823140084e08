/*
 * Turns one controller action into the state change that each chosen lamp gets. `changeOf`
 * translates the action once into a partial light state, and `lampChanges` pairs that same state
 * with every lamp's device id. Fields an action doesn't mention are left out of the change.
 * Nothing is stored here, so the caller has to deliver the result.
 */
import {
  type ControllerAction,
  type ControllerColor,
  lightHueToLevel,
  lightKelvinToMireds,
  lightPercentToLevel,
} from '../../../src/domain'
import { Refusal } from '../refusal'
import type { BoundDevice, DeviceChange, LightState } from './devices'

/** What the lamps are after the action; one without colours refuses them. */
export function lampChanges(lamps: BoundDevice[], action: ControllerAction): DeviceChange[] {
  const state = changeOf(action)
  // Checked before any change is built, so one lamp without colours refuses the action for the
  // whole selection.
  if (state.colorMode === 'rgb' && lamps.some(({ kind }) => kind !== 'rgbtw-light')) {
    throw new Refusal(400, 'bad_request', 'This lamp has no colours')
  }
  return lamps.map(({ binding }) => ({ deviceId: binding.deviceId, state }))
}

function changeOf(action: ControllerAction): Partial<LightState> {
  switch (action.kind) {
    case 'power':
      return { on: action.on }
    case 'brightness':
      return { level: lightPercentToLevel(action.percent) }
    case 'temperature':
      return { colorMode: 'cct', mireds: miredsOf(action.kelvin) }
    case 'color':
      return colorOf(action)
    case 'effect':
      // An effect is reduced to its brightness and first colour; the other colours of the recipe
      // are dropped.
      return {
        on: true,
        level: lightPercentToLevel(action.recipe.brightness),
        ...colorOf(action.recipe.colors[0]),
      }
    case 'preview': {
      const { settings } = action
      const color =
        settings.mode === 'cct'
          ? { colorMode: 'cct' as const, mireds: miredsOf(settings.kelvin) }
          : colorOf(settings.colors[0])
      return { on: true, level: lightPercentToLevel(settings.brightness), ...color }
    }
    case 'stop-effect':
      // No field changes, but each lamp still gets a change, with an empty state.
      return {}
  }
}

/**
 * The default applies when a recipe's colour list is empty and its first entry is undefined. The
 * result is still `rgb`, so lamps without colours refuse it too.
 */
function colorOf({ hue, saturation }: ControllerColor = { hue: 0, saturation: 0 }): Partial<LightState> {
  return { colorMode: 'rgb', hue: lightHueToLevel(hue), saturation: lightPercentToLevel(saturation) }
}

/**
 * Keeps the result between 1 and 65,279 mireds, so a conversion that gave 0 would be sent as 1.
 */
const miredsOf = (kelvin: number) => Math.min(65_279, Math.max(1, lightKelvinToMireds(kelvin)))
