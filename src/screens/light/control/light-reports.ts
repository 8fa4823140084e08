// Everything that a light tells, by whichever road, and what becomes of it on the screen.

import type { LightControlState } from '../../../cloud'
import type {
  CommandReceipt,
  LightBasicState,
  LightStripSessionController,
  LightStripSessionSnapshot,
} from '../../../device-control'
import { type DeviceObservation, lightLevelToPercent, lightMiredsToKelvin } from '../../../domain'
import { builtinSceneIdForRecipe } from '../../../light-protocol'
import { type HsvColor, hsvToRgb, isSameTone } from '../../light-controls/colors'
import { type LightEffectSelection, noEffect } from '../effect-selection-guard'
import { reportedLook, toneOf } from '../reported-look'
import type { LightDesk } from './light-desk'
import type { TakenLook } from './taken-looks'

export type LightReports = ReturnType<typeof createLightReports>

/** `onNews` hears of everything that a connected strip tells. */
export function createLightReports(desk: LightDesk, onNews: () => void) {
  const { get, set, choices } = desk
  let followed: LightStripSessionController | null = null
  let unfollow = () => {}
  let showTimer: ReturnType<typeof setTimeout> | undefined
  /** Since the cloud was asked about the light. */
  let hasTaken = { look: false, brightness: false }
  let storedAt: number | null = null

  function takeBasicState(basicState: LightBasicState, sceneId: Scene) {
    set({ basicState })
    desk.learnBrightness(basicState.brightness)
    learnColor(basicState)
    if (sceneId !== 'untold') desk.publish(choices.reportScene(sceneId))
  }

  /** An effect's colours are no colour of the whole strip. */
  function learnColor({ mode, colorMode, colorTemperatureMireds, ...state }: LightBasicState) {
    if (mode === 'recipe') return
    if (colorMode === 'cw' && colorTemperatureMireds) {
      desk.learnLook({ colorMode: 'cct', kelvin: Math.round(lightMiredsToKelvin(colorTemperatureMireds)) })
    } else if (colorMode === 'rgb' && state.currentHue !== null && state.currentSaturation !== null) {
      learnTone(toneOf(state.currentHue, state.currentSaturation))
    }
  }

  function learnTone(hsv: HsvColor) {
    const known = desk.known()
    // It has what it was given. A light's own words for a colour are coarser than the user's choice.
    const isGiven = known.hasColor && isSameTone(known.hsv, hsv)
    desk.learnLook({ colorMode: 'rgb', ...(!isGiven && { hsv, color: hsvToRgb(hsv) }) })
  }

  function takeSnapshot(snapshot: LightStripSessionSnapshot) {
    takeBasicState(snapshot.basicState, sceneOf(snapshot))
    set({ isLookTold: true })
  }

  /** Follows the light's session, which is another one after each connection. */
  function follow(session: LightStripSessionController | null) {
    if (session === followed) return
    unfollow()
    unfollow = () => {}
    followed = session
    forgetShownEffect()
    takeNewest()
    if (!session) return
    unfollow = session.subscribe(({ state }) => {
      if (state.kind !== 'light-strip') return
      desk.refresh()
      if (session.snapshot) {
        takeBasicState(session.snapshot.basicState, sceneOf(session.snapshot, state.sceneId))
        learnShowSoon(session)
      }
      onNews()
    })
  }

  /**
   * A strip tells that an effect runs, but not which one, unless it is asked. Whoever has just started one knows it a
   * moment later; what changes unasked may be another one that somebody else has started.
   */
  function learnShowSoon(session: LightStripSessionController) {
    const isUnasked = !get().light.isBusy
    clearTimeout(showTimer)
    showTimer = setTimeout(() => {
      const { basicState, recipeState } = session.snapshot ?? {}
      const isUnknown = basicState?.mode === 'recipe' && (isUnasked || !recipeState?.running)
      // Where the answer fails, the next report asks again.
      if (isUnknown && session.transport.isCurrent()) session.readRecipeState().catch(() => {})
    })
  }

  function takeNewest() {
    const { snapshot } = get().light.session ?? {}
    if (snapshot) takeSnapshot(snapshot)
    else takeStored()
  }

  /** What was last heard of a light that isn't connected. The cloud may have told something newer since it was first taken. */
  function takeStored() {
    const { session, observation: stored } = get().light
    const observation = stored?.observation
    if (!observation || session?.snapshot || observation.observedAt === storedAt) return
    storedAt = observation.observedAt
    const basicState = basicStateOf(observation)
    if (basicState) takeBasicState(basicState, basicState.sourceSceneId || null)
  }

  function takeObservation({ observation }: CommandReceipt) {
    const { light, basicState: before } = get()
    const snapshot = light.session?.snapshot
    const basicState = observation && basicStateOf(observation, snapshot, before)
    if (!basicState) return
    const sceneId = basicState.sourceSceneId || null
    takeBasicState(basicState, sceneId ?? (snapshot ? sceneOf(snapshot) : null))
  }

  function takeLook({ look, brightness, selection }: TakenLook) {
    if (look) desk.learnLook(look)
    else if (look === null) desk.forgetColor()
    if (selection) takeSelection(selection)
    if (brightness !== undefined) desk.learnBrightness(brightness)
    hasTaken = {
      look: hasTaken.look || selection !== undefined,
      brightness: hasTaken.brightness || brightness !== undefined,
    }
  }

  /** Its answer won't know what the light takes from now on. */
  function awaitCloudReport() {
    hasTaken = { look: false, brightness: false }
  }

  /** Tells of a light that only the cloud reaches. */
  function takeCloudReport(state: LightControlState) {
    desk.judgePassedOn(state)
    const level = state.reportedLight?.level.value ?? null
    if (level !== null && !hasTaken.brightness) desk.learnBrightness(Math.round(lightLevelToPercent(level)))
    const look = hasTaken.look ? null : reportedLook(state)
    if (look) takeSelection({ ...noEffect, sceneId: look.kind === 'effect' ? look.sceneId : null })
    if (look?.kind === 'effect') desk.forgetColor()
    else if (look?.kind === 'white') desk.learnLook({ colorMode: 'cct', kelvin: look.kelvin })
    else if (look?.kind === 'color') learnTone(look.hsv)
    set({ isLookTold: true })
  }

  /** What it played while it was connected counts no more. */
  function takeSelection(selection: LightEffectSelection) {
    desk.publish(choices.learn(selection))
    const { basicState } = get()
    if (basicState?.mode === 'recipe') set({ basicState: { ...basicState, mode: 'static' } })
  }

  function stop() {
    clearTimeout(showTimer)
    unfollow()
    followed = null
    forgetSelection()
  }

  function forgetSelection() {
    choices.reset(noEffect)
    desk.publish(noEffect)
  }

  /** A choice under way goes on: it may be what has opened a new session, and it hears itself when a link breaks. */
  function forgetShownEffect() {
    if (!choices.applying) forgetSelection()
  }

  return {
    follow,
    takeNewest,
    takeStored,
    takeSnapshot,
    takeObservation,
    takeLook,
    awaitCloudReport,
    takeCloudReport,
    forgetShownEffect,
    stop,
  }
}

/** Null for none. "untold" while only the strip itself knows: it's off, and may go on with its effect later. */
type Scene = number | null | 'untold'

/** Over Bluetooth a strip doesn't name its scene: its recipe tells. */
function sceneOf({ basicState, recipeState }: LightStripSessionSnapshot, observed?: number): Scene {
  const { mode, sourceSceneId } = basicState
  const sceneId = observed || sourceSceneId || builtinSceneIdForRecipe(recipeState?.recipe ?? null)
  const isUntold = mode === 'off' || (mode === 'recipe' && !recipeState?.running)
  return sceneId ?? (isUntold ? 'untold' : null)
}

/** An observation says less than a connected strip: the rest stays as it was. */
function basicStateOf(
  { state, deviceRevision }: DeviceObservation,
  snapshot: LightStripSessionSnapshot | null = null,
  before: LightBasicState | null = null,
): LightBasicState | null {
  if (state.kind !== 'light-strip') return null
  const sceneId = state.sceneId ?? builtinSceneIdForRecipe(snapshot?.recipeState?.recipe ?? null)
  return {
    power: state.power,
    brightness: state.brightness,
    mode: sceneId ? 'recipe' : (before?.mode ?? 'static'),
    sourceSceneId: sceneId ?? 0,
    effectId: before?.effectId ?? 0,
    variant: before?.variant ?? 0,
    stateRevision: deviceRevision ?? before?.stateRevision ?? 0,
    colorMode: before?.colorMode ?? null,
    currentHue: before?.currentHue ?? null,
    currentSaturation: before?.currentSaturation ?? null,
    colorTemperatureMireds: before?.colorTemperatureMireds ?? null,
  }
}
