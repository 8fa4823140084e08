// How a schedule's action leaves the lamps of a multi-channel controller when it switches them on.

import {
  type MultiChannelScheduledLightState,
  roundWithin,
  type ScheduleAction,
  type ScheduleEndpointType,
} from '../../domain'
import { MAX_EFFECT_COLORS, type MultiChannelLamp } from './lamp'

type LightState = MultiChannelScheduledLightState

/** Null for a state that such a lamp can't take. */
export function normalizeMultiChannelLightState(
  endpointType: ScheduleEndpointType,
  state: LightState | null | undefined,
): LightState | null {
  // "restore" has no values to put in range and fits either type, so it passes as it is.
  if (!state || state.mode === 'restore') return state ?? null
  const brightness = percent(state.brightness)
  if (state.mode === 'rgbtw-rgb') {
    if (endpointType !== 'rgbtw') return null
    return { ...state, brightness, colors: validColors(state.colors), speed: percent(state.speed) }
  }
  // A white state has to match its type exactly: "tw" isn't carried over to an rgbtw lamp, nor the
  // other way round.
  const isFitting = state.mode === 'tw' ? endpointType === 'tw' : endpointType === 'rgbtw'
  return isFitting ? { ...state, brightness, temperature: kelvin(state.temperature) } : null
}

/** What the editor starts from: the lamp as it is, or a plain white. */
export function defaultMultiChannelLightState(
  endpointType: ScheduleEndpointType,
  lamp?: MultiChannelLamp,
): LightState {
  // The defaults stand in just for a missing lamp. A lamp at brightness 0 keeps its 0 here, which
  // `percent` then raises to 1.
  const brightness = percent(lamp?.brightness ?? 70)
  const temperature = kelvin(lamp?.temperature ?? 4000)
  if (endpointType === 'tw') return { mode: 'tw', brightness, temperature }
  // Without a lamp the mode is undefined, so this branch takes that case too, and below it `lamp`
  // is certain to exist.
  if (lamp?.colorMode !== 'rgb') return { mode: 'rgbtw-cct', brightness, temperature }
  return {
    mode: 'rgbtw-rgb',
    brightness,
    effect: lamp.rgbEffect,
    colors: validColors(lamp.colors.map(({ hex }) => hex)),
    speed: percent(lamp.speed),
  }
}

/** Gives the same action when its state fits the lamps that it is for now. */
export function reconcileMultiChannelActionForTarget(
  action: ScheduleAction,
  target: { multiChannel?: { endpointType?: ScheduleEndpointType } | null },
): ScheduleAction {
  const endpointType = target.multiChannel?.endpointType
  if (action.kind !== 'power-on' || (endpointType !== 'tw' && endpointType !== 'rgbtw')) return action

  // A missing state is compared as "restore", so such an action comes back unchanged, without a
  // state added.
  const state = action.multiChannelLightState ?? { mode: 'restore' }
  const fitting = normalizeMultiChannelLightState(endpointType, state)
  if (fitting && isSameState(fitting, state)) return action
  // For a tw lamp, 6500 K becomes 5700 K; a tw state on an rgbtw lamp fits nowhere and turns into
  // "restore".
  return { ...action, multiChannelLightState: fitting ?? { mode: 'restore' } }
}

function isSameState(one: LightState, other: LightState): boolean {
  const valuesOf = (state: LightState) => {
    switch (state.mode) {
      case 'restore':
        return []
      case 'rgbtw-rgb':
        return [state.brightness, state.effect, state.speed, ...state.colors]
      default:
        return [state.brightness, state.temperature]
    }
  }
  // Modes are compared first, so both lists have the same layout; the colours come last because
  // their number varies.
  return one.mode === other.mode && valuesOf(one).join() === valuesOf(other).join()
}

function validColors(colors: readonly string[]): string[] {
  // Filtered before it's cut, so invalid entries don't use up any of the twelve places. The result
  // is never empty.
  const valid = colors.filter((color) => /^#[\da-f]{6}$/i.test(color)).slice(0, MAX_EFFECT_COLORS)
  return valid.length > 0 ? valid : ['#FFFFFF']
}

const percent = (value: number) => roundWithin(value, 1, 100)
const kelvin = (value: number) => roundWithin(value, 2700, 5700)
