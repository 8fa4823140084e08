// Over Bluetooth a light tells what it has taken. Through the cloud nobody does: whoever shows the light hears it here, also
// what was overtaken by something newer, and what an earlier visit had still on its way.

import { callListeners } from '../../../platform/listeners'
import { rgbToHsv } from '../../light-controls/colors'
import { type LightEffectSelection, noEffect } from '../effect-selection-guard'
import type { LightLook, LightOrder } from './light-desk'

export type TakenLook = {
  look?: Partial<LightLook>
  /** Percent. */
  brightness?: number
  selection?: LightEffectSelection
}

type Listener = (lightId: string, taken: TakenLook) => void

const listeners = new Set<Listener>()

/** Gives the function that ends it. */
export function onTakenLook(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** To be called with each command that the light has confirmed through the cloud. */
export function tellTakenLook(lightId: string, order: LightOrder) {
  const taken = takenLook(order)
  if (taken) callListeners(listeners, lightId, taken)
}

function takenLook([action, parameters]: LightOrder): TakenLook | null {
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
    case 'light.power.set':
    case 'light.color.paintSegments':
    case 'light.scene.parameters.set':
    case 'light.effect.stop':
    case 'light.music.configure':
      return null
  }
}
