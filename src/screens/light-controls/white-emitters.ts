// A light can have emitters for white and for yellow light beside its coloured ones.

import { tx } from '../../i18n'
import type { WhiteEmitterKind } from '../../light-protocol'
import { clamp, type RgbColor } from './colors'

/** In percent. */
export type EmitterLevels = { white: number; yellow?: number }

/** A slider for the emitters that share one level. */
export type EmitterControl = {
  id: 'white' | 'yellow'
  label: string
  emitters: WhiteEmitterKind[]
  value: number
}

const black: RgbColor = { red: 0, green: 0, blue: 0 }

/** The colour with a byte for each of the emitters. */
export function lightEmitterColorChannels(
  { white, yellow = 0 }: EmitterLevels,
  emitters: readonly WhiteEmitterKind[],
  color: RgbColor = black,
): RgbColor {
  const channels = { ...color }
  for (const emitter of emitters) {
    const percent = emitter === 'yellow' ? yellow : white
    channels[emitter] = Math.round((clamp(percent, 0, 100) / 100) * 255)
  }
  return channels
}

/** The same with one level for all emitters, the yellow one too. */
export const whiteColorChannels = (
  percent: number,
  emitters: readonly WhiteEmitterKind[],
  color: RgbColor = black,
): RgbColor => lightEmitterColorChannels({ white: percent, yellow: percent }, emitters, color)

export function lightEmitterControls(
  emitters: readonly WhiteEmitterKind[],
  { white, yellow = 0 }: EmitterLevels,
): EmitterControl[] {
  const controls: EmitterControl[] = []
  const whites = emitters.filter((emitter) => emitter !== 'yellow')
  const hasYellow = emitters.includes('yellow')
  if (whites.length > 0) {
    const label = tx(hasYellow ? 'light.whiteW' : 'light.whiteOnly')
    controls.push({ id: 'white', label, emitters: whites, value: white })
  }
  if (hasYellow) {
    controls.push({ id: 'yellow', label: tx('light.yellowY'), emitters: ['yellow'], value: yellow })
  }
  return controls
}
