// Colour shows: a recipe, one of the built-in scenes, or music.

import type { DeviceObservation } from '../../../domain'
import {
  BUILTIN_EFFECT_PROTOCOL,
  type BuiltInRecipe,
  decodeQelRecipe,
  type MusicFeatureFrame,
  Qel,
  QelStatusError,
  qelColorShowStart,
  qelColorShowStop,
  type RecipeDirection,
  type RecipeUnit,
  type Rgbw8Color,
  recipeTemplateForBuiltinSceneId,
  SceneDirection,
  SceneParameterFlags,
  uint,
  validateRecipeForActiveSegments,
  validateRecipeForEffectCapabilities,
} from '../../../light-protocol'
import { rgbw8ToRecipeColor } from '../color-conversions'
import type { BeforeWrite } from '../command-queue'
import { readBasicState, readObservation } from './basic-state'
import { requireMusicCapability, requireRecipeCapability, requireSnapshot } from './capability-guards'
import type { LightStripSession } from './light-strip-session'
import { inactiveMusicState, manualMusicColors, musicRecipeFromConfig } from './music-state'
import { emit, learn } from './observations'
import { invokeQel, readQelAttributes } from './qel-requests'
import { clearRecipe, recipeStateOf, showStates } from './show-state'
import type { LightBasicState, LightMusicConfig, LightMusicState, LightRecipeState } from './snapshot'

/**
 * A request for a scene needs all of these. In `setSceneParameters` the mask decides which ones
 * are looked at, so the others may hold anything that fits the type.
 */
export type SceneParameters = {
  speed: number
  intensity: number
  /** A code of `SceneDirection`. */
  direction: number
  /** The scene's own colours when empty or left out. */
  customColors?: readonly Rgbw8Color[]
}

export type SceneApplyRequest = SceneParameters & { sceneId: number }

/** The observation is "acknowledged": it tells the effect too, which the strip doesn't report. */
export const applyRecipe = (
  session: LightStripSession,
  deviceId: string,
  recipe: BuiltInRecipe,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> => play(session, deviceId, { recipe, beforeWrite })

/** Music settings count as given: the recipe doesn't hold all of them. */
async function play(
  session: LightStripSession,
  deviceId: string,
  {
    recipe,
    music,
    beforeWrite,
  }: { recipe: BuiltInRecipe; music?: LightMusicConfig; beforeWrite?: BeforeWrite },
): Promise<DeviceObservation> {
  // Set before the checks and the first request, so the session knows the device id even when this
  // call fails.
  session.deviceId = deviceId
  requireRecipeCapability(session)
  const { activeLogicalSegments, capabilities } = requireSnapshot(session)
  // Both checks throw before anything is written, so a recipe that doesn't fit leaves the running
  // show alone. The first one depends on the current length: what fits 50 segments may fail after
  // the strip was shortened.
  validateRecipeForActiveSegments(recipe, activeLogicalSegments)
  validateRecipeForEffectCapabilities(recipe, capabilities.effects)

  await invokeQel(session, qelColorShowStart(recipe), beforeWrite)
  // Read after the start, since power, brightness and mode come from the strip. A failure here
  // leaves the snapshot's recipe as it was, although the show may already run.
  const reported = await readBasicState(session, deviceId)
  // Only the first unit names the effect; a recipe without units gives null for effect and
  // variant.
  const [unit] = recipe.units
  const basicState: LightBasicState = {
    ...reported,
    effectId: unit ? BUILTIN_EFFECT_PROTOCOL[unit.effect].value : null,
    variant: unit?.variant ?? null,
  }
  // One update for all three states, so no listener sees the new recipe beside the old music. The
  // order counts: `showStates` works the music out from the recipe, and music settings given by
  // the caller replace that result.
  session.update({
    basicState,
    ...showStates(session, recipeStateOf(reported.mode === 'recipe', recipe)),
    ...(music && { musicState: { active: true, config: music } }),
  })
  return emit(session, deviceId, basicState, 'acknowledged')
}

export async function applyScene(
  session: LightStripSession,
  deviceId: string,
  { sceneId, speed, intensity, direction, customColors = [] }: SceneApplyRequest,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> {
  // The template serves as the base, and only its first unit is played. Scope and ranges stay
  // those of the template.
  const recipe = recipeTemplateForBuiltinSceneId(sceneId)?.recipe
  const unit = recipe?.units[0]
  if (!recipe || !unit) throw new Error('light_recipe_template_not_found')
  const colors = customColors.length > 0 ? customColors.map(rgbw8ToRecipeColor) : unit.colors
  const units = [{ ...unit, speed, intensity, direction: recipeDirection(direction), colors }]
  return applyRecipe(session, deviceId, { ...recipe, units }, beforeWrite)
}

/** Changes the running show of one unit: the mask of `SceneParameterFlags` says which parameters count. */
export async function setSceneParameters(
  session: LightStripSession,
  deviceId: string,
  parameters: SceneParameters,
  mask: number,
  colorIndex?: number,
): Promise<DeviceObservation> {
  // Changes build on the recipe in the snapshot, not on a fresh read. If another controller has
  // started a show since, the session's last known recipe is what gets changed and sent.
  session.deviceId = deviceId
  const recipe = session.snapshot?.recipeState?.recipe
  const unit = recipe?.units[0]
  // With several units it would be unclear which one the parameters mean, so only a recipe of
  // exactly one unit is accepted.
  if (!recipe || !unit || recipe.units.length !== 1) throw new Error('light_recipe_state_unavailable')

  // A bit that isn't set makes the expression 0, and spreading 0 adds nothing, so the old value
  // stays. With only the intensity bit set, speed 99 in the parameters is ignored and the running
  // 10 is sent again.
  const changed: RecipeUnit = {
    ...unit,
    ...(mask & SceneParameterFlags.speed && { speed: parameters.speed }),
    ...(mask & SceneParameterFlags.intensity && { intensity: parameters.intensity }),
    ...(mask & SceneParameterFlags.direction && { direction: recipeDirection(parameters.direction) }),
  }
  // The index serves twice: it picks the colour from `customColors` and names the place that it
  // takes in the unit. Without an index, or with no colour at that place, the colours stay and the
  // recipe is sent all the same.
  const color = colorIndex === undefined ? undefined : parameters.customColors?.[colorIndex]
  if (mask & SceneParameterFlags.color && colorIndex !== undefined && color) {
    // A copy, because this array belongs to the snapshot, whose records are never changed in
    // place.
    const colors = [...unit.colors]
    colors[colorIndex] = rgbw8ToRecipeColor(color)
    changed.colors = colors
  }
  return applyRecipe(session, deviceId, { ...recipe, units: [changed] })
}

/**
 * Codes that aren't listed, forward's own among them, give `forward`; nothing throws here.
 */
function recipeDirection(sceneDirection: number): RecipeDirection {
  switch (sceneDirection) {
    case SceneDirection.reverse:
      return 'reverse'
    case SceneDirection.bounce:
      return 'pingPong'
    case SceneDirection.center:
      return 'fromCenter'
    default:
      return 'forward'
  }
}

/** The direction as commands name it; anything else gives the fallback. */
export function sceneDirectionFromSemantic(
  direction: unknown,
  fallback: number = SceneDirection.forward,
): number {
  // A `switch` compares with the exact words, so undefined or `constructor` reaches the fallback
  // like any other value.
  switch (direction) {
    case 'forward':
      return SceneDirection.forward
    case 'reverse':
      return SceneDirection.reverse
    case 'ping-pong':
      return SceneDirection.bounce
    default:
      return fallback
  }
}

export async function stopEffect(
  session: LightStripSession,
  deviceId: string,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> {
  session.deviceId = deviceId
  // The stop goes first: if it fails, the snapshot still tells of the show. After it the recipe is
  // cleared before the strip is read, so the observation isn't built beside a show that has ended.
  await invokeQel(session, qelColorShowStop(), beforeWrite)
  clearRecipe(session)
  return readObservation(session, deviceId)
}

export async function configureMusic(
  session: LightStripSession,
  deviceId: string,
  config: LightMusicConfig,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> {
  session.deviceId = deviceId
  requireMusicCapability(session)
  // The colours are settled once, for the state. With `colors` empty and `color` blue, the list
  // becomes [blue] and `color` stays blue; with a list, its first entry also becomes `color`.
  // `config.color` is the default for an empty list.
  const colors = manualMusicColors(config)
  const [color = config.color] = colors
  const music = { ...config, colors, color }
  return play(session, deviceId, { recipe: musicRecipeFromConfig(config), music, beforeWrite })
}

/** A frame that got lost is out of date and no failure. The end of the session is one: nobody hears the music any more. */
export async function pushMusicFeatures(session: LightStripSession, frame: MusicFeatureFrame): Promise<void> {
  // Checked on each push, because the transport can belong to a newer connection while the caller
  // still holds this session. Without the check a player would go on without noticing.
  if (session.isClosed || !session.transport.isCurrent()) throw new Error('orvoble_session_closed')
  await session.musicDispatcher.push(frame)
}

export async function readRecipeState(session: LightStripSession): Promise<LightRecipeState> {
  requireRecipeCapability(session)
  // Asked for first and alone: the attributes of the recipe are read only when a show is active.
  const { [Qel.active]: active } = await readQelAttributes(session, Qel.color, [Qel.active])
  if (active.kind !== 'bool') throw new Error('qel_recipe_active_invalid')
  const state = recipeStateOf(active.value, active.value ? await readRunningRecipe(session) : null)
  // Recipe and music are learned together, so they can't contradict each other. Listeners hear of
  // it only when something has changed.
  learn(session, showStates(session, state))
  return state
}

/** Null for shows that are no built-in recipe. */
async function readRunningRecipe(session: LightStripSession): Promise<BuiltInRecipe | null> {
  // This request stands outside the `try`: when it fails, the caller gets the error, and the show
  // isn't mistaken for a foreign one.
  const { loop, sequence, defaults, target } = Qel
  const values = await readQelAttributes(session, Qel.color, [loop, sequence, defaults, target])
  try {
    return decodeQelRecipe(uint(values[loop]), values[sequence], values[defaults], values[target])
  } catch (error) {
    // Recognised by the text of the message, so that text must stay the same in `decodeQelRecipe`
    // and here. Together with a status in place of a value it means null; other decoding errors
    // are passed on.
    const isForeignShow = error instanceof Error && error.message === 'qel_recipe_builtin_required'
    if (isForeignShow || error instanceof QelStatusError) return null
    throw error
  }
}

export async function readMusicState(session: LightStripSession): Promise<LightMusicState> {
  requireMusicCapability(session)
  // Called for its effect on the snapshot: `showStates` works out the music state there, and the
  // next line picks it up. The recipe itself isn't needed.
  await readRecipeState(session)
  return requireSnapshot(session).musicState ?? inactiveMusicState()
}
