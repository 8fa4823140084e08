import type { LightControlState } from '../../../cloud'
import type { CloudStripAction, Command } from '../../../device-control'
import { lightPercentToLevel } from '../../../domain'
import { isSameTone, rgbToHsv } from '../../light-controls/colors'
import { type LightEffectSelection, noEffect } from '../effect-selection-guard'
import { reportedLook } from '../reported-look'
import type { LightLook } from './light-desk'

export type TakenLook = {
  /** Null for something else than one colour. */
  look?: Partial<LightLook> | null
  /** Percent. */
  brightness?: number
  selection?: LightEffectSelection
}

/** Whether the light looks like that, as far as the cloud knows. */
export function isTold({ look, brightness, selection }: TakenLook, state: LightControlState): boolean {
  const level = state.reportedLight?.level.value ?? null
  const isDimmed = brightness === undefined || level === null || lightPercentToLevel(brightness) === level
  const told = selection ? reportedLook(state) : null
  if (!told || !isDimmed) return isDimmed
  if (told.kind === 'effect') return told.sceneId === selection?.sceneId
  if (told.kind === 'white') return look?.colorMode === 'cct'
  // On its way to the light and back a colour is rounded several times.
  return look?.hsv !== undefined && isSameTone(look.hsv, told.hsv, 3)
}

/** How a light looks that has taken the command; null where it tells nothing of that. */
export function takenLook({ action, parameters }: Command<CloudStripAction>): TakenLook | null {
  switch (action) {
    case 'light.brightness.set':
      return { brightness: parameters.brightness }
    case 'light.color.setGlobal': {
      const { brightnessPercent: brightness } = parameters
      const { red, green, blue } = parameters.color
      const color = { red: red ?? 0, green: green ?? 0, blue: blue ?? 0 }
      return { look: { colorMode: 'rgb', color, hsv: rgbToHsv(color) }, brightness, selection: noEffect }
    }
    case 'light.color.setTemperature': {
      const { kelvin, brightnessPercent: brightness } = parameters
      return { look: { colorMode: 'cct', kelvin }, brightness, selection: noEffect }
    }
    case 'light.scene.apply':
      return { selection: { sceneId: parameters.sceneId, dailyPresetId: null } }
    case 'light.color.paintSegments':
    case 'light.strip.execute':
      return { look: null, selection: noEffect }
    case 'light.power.set':
    case 'light.scene.parameters.set':
    case 'light.effect.stop':
    case 'light.music.configure':
      return null
  }
}
