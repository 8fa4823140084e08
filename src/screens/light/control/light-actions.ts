// What the user can do to the whole light. Each action works with what the screen showed when it was asked for, and one
// that a newer choice has overtaken ends without a word.

import type { RoutePreference } from '../../../device-control'
import { outdatedWish, type Wish, type Wished } from '../../../device-hub'
import { tx } from '../../../i18n'
import type { BuiltInRecipe, LightSceneCatalogEntry } from '../../../light-protocol'
import { demandConfirmed } from '../../../state/receipt-failure'
import {
  atFullValue,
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

export function createLightActions(desk: LightDesk) {
  const { lightId, get, set, choices, brightnessDrafts, ask, send, sendSurely, ensureLightPowerOn, attempt } =
    desk
  /** The light follows a finger on the brightness slider once it rests. */
  let brightnessPause: ReturnType<typeof setTimeout> | undefined
  /** Counts what was asked for in place of an earlier choice. */
  let lastChoice = 0

  function togglePower() {
    const on = !isShownOn(get())
    return attempt('errors.generic', () => ask({ on }, (wish) => switchPower(on, wish)))
  }

  async function switchPower(on: boolean, wish: Wish) {
    desk.refresh()
    const { isReady, isBound } = get().light
    if (isReady || !isBound) {
      if (on) await powerOnWithColor(wish)
      else await sendSurely(wish, 'light.unconfirmedPower', 'light.power.set', { on })
      return
    }
    const receipt = await send(wish, 'light.power.set', { on })
    if (receipt.status === 'accepted') return desk.notify(tx('light.cloudPowerPending'))
    demandConfirmed(receipt, tx('light.unconfirmedPower'))
    const { basicState } = get()
    if (basicState) set({ basicState: { ...basicState, power: on } })
  }

  /**
   * Some strips forget their colour while they are off. One that comes back with an effect or with white light keeps it,
   * and nobody is given a colour that neither the light nor the user ever named.
   */
  async function powerOnWithColor(wish: Wish) {
    const { brightness } = get()
    await sendSurely(wish, 'light.unconfirmedPower', 'light.power.set', { on: true })
    const { capabilities, basicState, light } = get()
    const { mode, colorMode } = light.session?.snapshot?.basicState ?? basicState ?? {}
    const known = desk.known()
    const isColored = mode !== 'recipe' && colorMode !== 'cw' && desk.isKnownColored()
    if (!capabilities || !isColored || !wish.isWanted(lightId, 'look')) return
    const parameters = { color: known.color, brightnessPercent: brightness }
    await sendSurely(wish, 'light.unconfirmedColor', 'light.color.setGlobal', parameters)
  }

  /** The light is to go out: no choice under way counts any more. */
  function giveWay() {
    lastChoice += 1
    settle(choices.fail(choices.currentToken))
  }

  /** Shows the brightness until it's known how the change has ended. */
  function draftBrightness(percent: number) {
    const value = Math.round(percent)
    const draft = brightnessDrafts.begin(value, desk.known().brightness)
    set({ brightness: value })
    return {
      keep() {
        if (brightnessDrafts.confirm(draft, value) !== null) desk.learnBrightness(value)
      },
      /** False where a newer change is on its way. */
      drop(): boolean {
        const isNewest = brightnessDrafts.fail(draft) !== null
        // It may have changed on the way, and only the power failed.
        if (isNewest) set({ brightness: desk.known().brightness })
        return isNewest
      },
    }
  }

  const setBrightness = (brightness: number, wish: Wish) =>
    sendSurely(wish, 'light.unconfirmedBrightness', 'light.brightness.set', { brightness })

  /** Tells whether the light has taken the brightness. */
  async function dim(percent: number, wish: Wish): Promise<boolean> {
    let isTaken = false
    await submitBrightnessPreservingColor(desk.isCertainlyOn(wish), percent, {
      async setBrightness(brightness) {
        isTaken = await setBrightness(brightness, wish)
      },
      setPowerOn: () => ensureLightPowerOn(wish),
    })
    return isTaken
  }

  /** A finger is faster than a light far away: of all that it chooses meanwhile, the light gets the last. */
  async function applyBrightness(percent: number) {
    const draft = draftBrightness(percent)
    const wished = { brightness: Math.round(percent), ...(!isStayingOn(get()) && { on: true }) }
    await attempt('light.brightnessFailed', async () => {
      try {
        if (await ask(wished, (wish) => dim(percent, wish))) draft.keep()
        else draft.drop()
      } catch (error) {
        if (draft.drop()) throw error
      }
    })
  }

  /**
   * Shows the choice at once. The work tells whether the light has taken it. It goes on when the user leaves the screen: half a
   * choice would leave the light dark, or too bright.
   */
  async function choose(
    target: LightEffectSelection,
    work: (wish: Wish) => Promise<boolean>,
    wished: Pick<Wished, 'brightness'> = {},
  ) {
    const choice = ++lastChoice
    const token = choices.begin(target)
    desk.publish(target)
    try {
      const isTaken = await ask({ on: true, look: true, ...wished }, work)
      settle(isTaken ? choices.confirm(token) : choices.fail(token))
    } catch (error) {
      settle(choices.fail(token))
      // Also a page that was left has forgotten its choice, but the user hasn't.
      if (choice === lastChoice) throw error
    }
  }

  /** Null for a choice that was overtaken. */
  function settle(selection: LightEffectSelection | null) {
    if (!selection) return
    desk.publish(selection)
    desk.showKnownLook()
  }

  async function applyWholeStripColor(color: RgbColor, brightnessPercent: number, wish: Wish) {
    const parameters = { color, brightnessPercent }
    const isTaken = await sendSurely(wish, 'light.unconfirmedColor', 'light.color.setGlobal', parameters)
    if (isTaken) desk.learnLook({ color, hsv: rgbToHsv(color), colorMode: 'rgb' })
    await ensureLightPowerOn(wish)
    return isTaken
  }

  const showColor = (color: RgbColor) =>
    set({ color, hsv: rgbToHsv(color), colorMode: 'rgb', isColored: true })

  const pickWholeColor = (color: RgbColor) =>
    attempt('light.colorSyncFailed', async () => {
      const { capabilities, brightness } = get()
      if (!capabilities) return
      showColor(color)
      await choose(noEffect, (wish) => applyWholeStripColor(color, brightness, wish))
    })

  /** The brightness comes first: nobody is to see the colour, or a dark garden light up, brighter than they asked for. */
  const chooseColor = (target: LightEffectSelection, color: RgbColor, brightness: number) =>
    attempt('light.colorSyncFailed', async () => {
      if (!get().capabilities) return
      showColor(color)
      const draft = draftBrightness(brightness)
      async function work(wish: Wish) {
        if (await setBrightness(brightness, wish)) draft.keep()
        return applyWholeStripColor(color, brightness, wish)
      }
      try {
        await choose(target, work, { brightness })
      } finally {
        // It may have been overtaken before the light heard of it.
        draft.drop()
      }
    })

  async function applyColorTemperature(kelvin: number) {
    const asked = get()
    const source: RoutePreference | undefined = asked.can.temperature?.source
    set({ kelvin })
    await choose(noEffect, async (wish) => {
      if (!source) throw new Error('light_color_temperature_unsupported')
      const parameters = { kelvin: Math.round(kelvin), brightnessPercent: Math.round(asked.brightness) }
      const isTaken = await sendSurely(
        wish,
        'light.unconfirmedWhite',
        'light.color.setTemperature',
        parameters,
        source,
      )
      if (isTaken) desk.learnLook({ kelvin, colorMode: 'cct' })
      await ensureLightPowerOn(wish, source)
      return isTaken
    })
  }

  /** Gives the colour that the segments got one by one, where the strip has no common emitter for it. */
  async function applyWholeEmitterLevel(wish: Wish, asked: LightDeskState): Promise<RgbColor | null> {
    const { color, whites, can, capabilities } = asked
    const { globalEmitters, segmentEmitters } = can.whites
    const colorWith = (emitters: typeof globalEmitters) => lightEmitterColorChannels(whites, emitters, color)
    async function sendWhite(...order: LightOrder) {
      if (!(await sendSurely(wish, 'light.unconfirmedWhite', ...order))) throw outdatedWish()
    }

    await ensureLightPowerOn(wish)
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
      brightnessPause = setTimeout(() => applyBrightness(percent), brightnessPauseMs)
    },
    releaseBrightness(percent: number) {
      clearTimeout(brightnessPause)
      return applyBrightness(percent)
    },

    moveWheel(hsv: HsvColor): RgbColor {
      const moved = atFullValue(hsv)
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
          const painted = await ask({ on: true, look: true }, (wish) => applyWholeEmitterLevel(wish, asked))
          desk.learnLook({ whites: asked.whites })
          if (painted) onPainted(painted)
        } catch (error) {
          desk.showKnownLook()
          throw error
        }
      }),

    applyScene: ({ descriptor: { sceneId } }: LightSceneCatalogEntry) =>
      attempt('light.sceneApplyFailed', () =>
        choose({ sceneId, dailyPresetId: null }, (wish) =>
          sendSurely(wish, 'light.unconfirmed', 'light.scene.apply', { sceneId }),
        ),
      ),

    applyDailyPreset: ({ id, color, brightness }: DailyLightPreset) =>
      chooseColor({ sceneId: null, dailyPresetId: id }, color, brightness),

    /** A drawing is too large for a command: it goes straight to the strip. */
    async applyDoodle(recipe: BuiltInRecipe) {
      function currentSession() {
        const session = desk.hub.getState().getLightSession(lightId)
        if (!session?.transport.isCurrent()) throw new Error('light_doodle_connection_required')
        return session
      }
      currentSession()
      await ask({ on: true, look: true }, async () => currentSession().applyRecipe(lightId, recipe))
    },

    stop: () => clearTimeout(brightnessPause),
  }
}
