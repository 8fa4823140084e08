// What the user can do to the whole light. Each action works with what the screen showed when it was asked for, and one
// that a newer choice has overtaken ends without a word.

import type { RoutePreference } from '../../../device-control'
import { type MessageKey, tx } from '../../../i18n'
import type { BuiltInRecipe, LightSceneCatalogEntry } from '../../../light-protocol'
import { demandConfirmed } from '../../../state/receipt-failure'
import {
  brightnessOfNumbers,
  type HsvColor,
  hsvToRgb,
  type RgbColor,
  rgbToHsv,
} from '../../light-controls/colors'
import { lightEmitterColorChannels } from '../../light-controls/white-emitters'
import { submitBrightnessPreservingColor } from '../brightness-draft-guard'
import type { DailyLightPreset } from '../daily-presets'
import { type LightEffectSelection, noEffect } from '../effect-selection-guard'
import { wholeStripPaintParameters } from '../segment-control'
import { isStayingOn, type LightDesk, type LightDeskState, type LightOrder } from './light-desk'
import { isShownOn } from './shown-effect'

const brightnessPauseMs = 120

/** False once a newer choice was made. */
type IsWanted = () => boolean

export function createLightActions(desk: LightDesk) {
  const { get, set, choices, brightnessDrafts, send, sendConfirmed, ensureLightPowerOn, attempt } = desk
  /** The light follows a finger on the brightness slider once it rests. */
  let brightnessPause: ReturnType<typeof setTimeout> | undefined
  let waitingBrightness: { percent: number; asked: LightDeskState } | null = null
  let isSendingBrightness = false
  let newestChoice = 0
  let lastSwitch: Promise<void> = Promise.resolve()

  /** One after the other. Of several presses in a row, only the last one is sent. */
  function togglePower() {
    const on = !isShownOn(get())
    const press = desk.hub.getState().askPower(desk.lightId, on)
    lastSwitch = lastSwitch
      .then(() =>
        press.isLast() ? attempt('errors.generic', () => switchPower(on, press.isLast)) : undefined,
      )
      .then(press.settle)
    return lastSwitch
  }

  async function switchPower(on: boolean, isWanted: IsWanted) {
    const { isReady, isBound } = get().light
    if (isReady || !isBound) {
      if (on) await powerOnWithColor(isWanted)
      else await sendConfirmed('light.unconfirmedPower', 'light.power.set', { on })
      return
    }
    const receipt = await send('light.power.set', { on })
    if (receipt.status === 'accepted') return desk.notify(tx('light.cloudPowerPending'))
    demandConfirmed(receipt, tx('light.unconfirmedPower'))
    const { basicState } = get()
    if (basicState) set({ basicState: { ...basicState, power: on } })
  }

  /**
   * Some strips forget their colour while they are off. One that comes back with an effect or with white light keeps it,
   * and nobody is given a colour that neither the light nor the user ever named.
   */
  async function powerOnWithColor(isWanted: IsWanted) {
    const choice = newestChoice
    const { brightness } = get()
    await sendConfirmed('light.unconfirmedPower', 'light.power.set', { on: true })
    const { capabilities, basicState, light } = get()
    const { mode, colorMode } = light.session?.snapshot?.basicState ?? basicState ?? {}
    const known = desk.known()
    const isColored = mode !== 'recipe' && colorMode !== 'cw' && desk.isKnownColored()
    if (!capabilities || !isColored || choice !== newestChoice || !isWanted()) return
    const parameters = { color: known.color, brightnessPercent: brightness }
    await sendConfirmed('light.unconfirmedColor', 'light.color.setGlobal', parameters)
  }

  /** Somebody has asked for the light's power: nothing that was chosen before counts any more. */
  function giveWay() {
    newestChoice += 1
    set({ isComingOn: false })
    if (!choices.applying) return
    choices.reset(noEffect)
    desk.publish(noEffect)
    desk.showKnownLook()
  }

  /** As part of a choice, it counts only as long as that does. */
  async function applyLightBrightness(percent: number, asked = get(), isWanted: IsWanted = () => true) {
    const assertWanted = () => {
      if (!isWanted()) throw new Error('light_effect_superseded')
    }
    const value = Math.round(percent)
    const draft = brightnessDrafts.begin(value, desk.known().brightness)
    set({ brightness: value })
    try {
      await submitBrightnessPreservingColor(isStayingOn(asked), value, {
        async setBrightness(brightness) {
          assertWanted()
          await sendConfirmed('light.unconfirmedBrightness', 'light.brightness.set', { brightness })
        },
        async setPowerOn() {
          assertWanted()
          await ensureLightPowerOn(asked)
          assertWanted()
        },
      })
      if (brightnessDrafts.confirm(draft, value) !== null) desk.learnBrightness(value)
    } catch (error) {
      if (brightnessDrafts.fail(draft) === null) return
      // It may have changed on the way, and only the power failed.
      set({ brightness: desk.known().brightness })
      throw error
    }
  }

  /**
   * Shows the choice at once. The work tells whether it was carried out, or overtaken by a newer one. It goes on when the
   * user leaves the screen: half a choice would leave the light dark, or too bright.
   */
  async function choose(target: LightEffectSelection, work: (isWanted: IsWanted) => Promise<boolean>) {
    newestChoice += 1
    const choice = newestChoice
    const asked = get()
    const isWanted = () => choice === newestChoice && !desk.isOvertaken(asked)
    const token = choices.begin(target)
    desk.publish(target)
    set({ isComingOn: true })
    try {
      if (!(await work(isWanted))) return
      desk.publish(choices.confirm(token))
      set({ isColored: desk.isKnownColored() })
    } catch (error) {
      if (!isWanted()) return
      desk.publish(choices.fail(token))
      desk.showKnownLook()
      throw error
    } finally {
      if (isWanted()) set({ isComingOn: false })
    }
  }

  /** False when a newer choice has overtaken this one. */
  async function sendWhileWanted(isWanted: IsWanted, unconfirmed: MessageKey, ...order: LightOrder) {
    const receipt = await send(...order)
    if (!isWanted()) return false
    demandConfirmed(receipt, tx(unconfirmed))
    return true
  }

  async function applyWholeStripColor(color: RgbColor, isWanted: IsWanted, asked: LightDeskState) {
    if (!asked.capabilities) return false
    const hsv = rgbToHsv(color)
    set({ color, hsv, colorMode: 'rgb', isColored: true })
    const parameters = { color, brightnessPercent: asked.brightness }
    const command = ['light.color.setGlobal', parameters] as const
    if (!(await sendWhileWanted(isWanted, 'light.unconfirmedColor', ...command))) return false
    desk.learnLook({ color, hsv, colorMode: 'rgb' })
    await ensureLightPowerOn(asked)
    return isWanted()
  }

  const pickWholeColor = (color: RgbColor) =>
    attempt('light.colorSyncFailed', () => {
      const asked = get()
      return choose(noEffect, (isWanted) => applyWholeStripColor(color, isWanted, asked))
    })

  const chooseColor = (target: LightEffectSelection, color: RgbColor, brightness: number) =>
    attempt('light.colorSyncFailed', () => {
      const asked = get()
      // The colour has a brightness of its own, which takes the place of one that still waits.
      waitingBrightness = null
      const draft = brightnessDrafts.begin(brightness, desk.known().brightness)
      return choose(target, async (isWanted) => {
        if (!(await applyWholeStripColor(color, isWanted, asked))) return false
        await applyLightBrightness(brightness, asked, isWanted)
        return isWanted()
      }).finally(() => {
        // The light never heard of it.
        if (brightnessDrafts.fail(draft) !== null) set({ brightness: desk.known().brightness })
      })
    })

  async function applyColorTemperature(kelvin: number) {
    const asked = get()
    const source: RoutePreference | undefined = asked.can.temperature?.source
    await choose(noEffect, async (isWanted) => {
      set({ kelvin })
      if (!source) throw new Error('light_color_temperature_unsupported')
      const parameters = { kelvin: Math.round(kelvin), brightnessPercent: Math.round(asked.brightness) }
      const command = ['light.color.setTemperature', parameters, source] as const
      if (!(await sendWhileWanted(isWanted, 'light.unconfirmedWhite', ...command))) return false
      desk.learnLook({ kelvin, colorMode: 'cct' })
      await ensureLightPowerOn(asked, source)
      return isWanted()
    })
  }

  /** Gives the colour that the segments got one by one, where the strip has no common emitter for it. */
  async function applyWholeEmitterLevel(asked: LightDeskState): Promise<RgbColor | null> {
    const { color, whites, can, capabilities } = asked
    const { globalEmitters, segmentEmitters } = can.whites
    const colorWith = (emitters: typeof globalEmitters) => lightEmitterColorChannels(whites, emitters, color)
    const sendWhite = async (...order: LightOrder) => {
      if (desk.isOvertaken(asked)) throw new Error('light_effect_superseded')
      await sendConfirmed('light.unconfirmedWhite', ...order)
    }

    await ensureLightPowerOn(asked)
    if (globalEmitters.length > 0)
      await sendWhite('light.color.setGlobal', { color: colorWith(globalEmitters) })
    if (segmentEmitters.length === 0) return null
    if (!capabilities) throw new Error('light_capabilities_unavailable')
    const revision = capabilities.topology?.topologyRevision
    if (revision === undefined) throw new Error('light_topology_unavailable')
    const segmentColor = colorWith(segmentEmitters)
    const paint = wholeStripPaintParameters(can.segmentCount, revision, segmentColor)
    await sendWhite('light.color.paintSegments', paint)
    return segmentColor
  }

  return {
    togglePower,
    giveWay,

    slideBrightness(percent: number) {
      clearTimeout(brightnessPause)
      // From the first touch on, reports leave the slider alone.
      brightnessDrafts.begin(percent, desk.known().brightness)
      set({ brightness: percent })
      brightnessPause = setTimeout(() => sendBrightness(percent), brightnessPauseMs)
    },
    releaseBrightness(percent: number) {
      clearTimeout(brightnessPause)
      return sendBrightness(percent)
    },

    /** The whole strip has a brightness of its own. */
    moveWheel(hsv: HsvColor): RgbColor {
      const moved = get().scope === 'whole' ? { ...hsv, value: 1 } : hsv
      const color = hsvToRgb(moved)
      set({ hsv: moved, color })
      return color
    },
    pickWholeColor,
    /** Dark numbers dim the light, and black switches it off. */
    async pickWholeNumbers(color: RgbColor) {
      const { color: shown, brightness } = get()
      const wanted = brightnessOfNumbers(color, shown, brightness)
      if (wanted === brightness) await pickWholeColor(color)
      else if (wanted > 0) await chooseColor(noEffect, color, wanted)
      else if (isShownOn(get())) await togglePower()
    },

    moveTemperature: (kelvin: number) => set({ kelvin }),
    releaseTemperature: (kelvin: number) =>
      attempt('light.emitterSyncFailed', () => applyColorTemperature(kelvin)),

    moveEmitter: (id: 'white' | 'yellow', percent: number) =>
      set({ whites: { ...get().whites, [id]: percent } }),
    /** Tells what was painted on the segments. */
    applyWholeEmitters: (onPainted: (color: RgbColor) => void) =>
      attempt('light.emitterSyncFailed', async () => {
        const asked = get()
        try {
          const painted = await applyWholeEmitterLevel(asked)
          desk.learnLook({ whites: asked.whites })
          if (painted) onPainted(painted)
        } catch (error) {
          desk.showKnownLook()
          if (!desk.isOvertaken(asked)) throw error
        }
      }),

    applyScene: ({ descriptor: { sceneId } }: LightSceneCatalogEntry) =>
      attempt('light.sceneApplyFailed', () =>
        choose({ sceneId, dailyPresetId: null }, (isWanted) =>
          sendWhileWanted(isWanted, 'light.unconfirmed', 'light.scene.apply', { sceneId }),
        ),
      ),

    applyDailyPreset: ({ id, color, brightness }: DailyLightPreset) =>
      chooseColor({ sceneId: null, dailyPresetId: id }, color, brightness),

    /** A drawing is too large for a command: it goes straight to the strip. */
    async applyDoodle(recipe: BuiltInRecipe) {
      const session = desk.hub.getState().getLightSession(desk.lightId)
      if (!session?.transport.isCurrent()) throw new Error('light_doodle_connection_required')
      await session.applyRecipe(desk.lightId, recipe)
    },

    stop: () => clearTimeout(brightnessPause),
  }

  /** A finger is faster than a light far away: of all that it chooses meanwhile, the light gets the last. */
  async function sendBrightness(percent: number) {
    waitingBrightness = { percent, asked: get() }
    if (isSendingBrightness) return
    isSendingBrightness = true
    while (waitingBrightness) {
      const { percent, asked } = waitingBrightness
      waitingBrightness = null
      await attempt('light.brightnessFailed', () => applyLightBrightness(percent, asked))
    }
    isSendingBrightness = false
  }
}
