// How a scheduled look of a tunable or coloured lamp changes under the user's hands. Colours are "#RRGGBB".

import type { LampState } from '../editor/contract'

export type RgbLampState = Extract<LampState, { mode: 'rgbtw-rgb' }>

const white = '#FFFFFF'
/** The second colour of a moving effect. */
const companion = '#48A7D1'

/** Gives the same state for the mode that it has. */
export function inLampMode(state: LampState, mode: 'cct' | 'rgb'): LampState {
  const { brightness } = state
  if (mode === 'cct') {
    return state.mode === 'rgbtw-rgb' ? { mode: 'rgbtw-cct', brightness, temperature: 4000 } : state
  }
  if (state.mode === 'rgbtw-rgb') return state
  return { mode: 'rgbtw-rgb', brightness, effect: 'static', colors: [white], speed: 50 }
}

/** The last colour stands in for a chosen one that is gone. */
export const chosenPosition = ({ colors }: RgbLampState, index: number) =>
  Math.max(0, Math.min(index, colors.length - 1))

export const chosenColor = (state: RgbLampState, index: number) =>
  state.colors[chosenPosition(state, index)] ?? white

/** A light that stays has one colour. The earlier palette comes back with the next effect that moves. */
export function withRgbEffect(
  state: RgbLampState,
  effect: RgbLampState['effect'],
  index: number,
  earlierColors: readonly string[] = [],
): RgbLampState {
  const { colors } = state
  if (effect === 'static') return { ...state, effect, colors: [chosenColor(state, index)] }
  if (colors.length >= 2) return { ...state, effect }
  const [color = white] = colors
  if (earlierColors.includes(color)) return { ...state, effect, colors: [...earlierColors] }
  const [, ...others] = earlierColors.length >= 2 ? earlierColors : [white, companion]
  return { ...state, effect, colors: [color, ...others] }
}

export const withColorAdded = (state: RgbLampState, color = white): RgbLampState => ({
  ...state,
  colors: [...state.colors, color],
})

export const withColorRemoved = (state: RgbLampState, index: number): RgbLampState => ({
  ...state,
  colors: state.colors.filter((_, place) => place !== index),
})

export const withColorChanged = (state: RgbLampState, index: number, color: string): RgbLampState => ({
  ...state,
  colors: state.colors.map((old, place) => (place === chosenPosition(state, index) ? color : old)),
})
