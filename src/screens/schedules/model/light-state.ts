// How a light looks when a schedule switches it on, brought within what the light can show.

import type {
  ExplicitLightState,
  ScheduleAction,
  ScheduledLightColor,
  ScheduledLightEffect,
} from '../../../domain'
import { BUILTIN_LIGHT_SCENE_IDS, SEMANTIC_COLOR_16_BLACK } from '../../../light-protocol'
import {
  type LightCapabilitySet,
  type ScheduledColorChannel,
  scheduledColorChannels,
} from './light-capabilities'
import type { ScheduleTargetOption } from './target-options'

export type ExplicitState = Extract<ExplicitLightState, { mode: 'explicit' }>

type StaticColorEffect = Extract<ScheduledLightEffect, { kind: 'static-color' }>

/**
 * One bit per channel, combined with OR into the mask of a static colour: red, green and blue give
 * 1 + 2 + 4 = 7.
 */
export const SCHEDULED_LIGHT_CHANNEL_BITS: Readonly<Record<ScheduledColorChannel, number>> = {
  red: 1,
  green: 2,
  blue: 4,
  white: 8,
  coolWhite: 16,
  warmWhite: 32,
  yellow: 64,
}

/**
 * Used as a base to spread from, so that a colour has a level for each channel even when few are
 * listed.
 */
export const EMPTY_SCHEDULED_COLOR: Readonly<ScheduledLightColor> = SEMANTIC_COLOR_16_BLACK

/**
 * Shared by everything that needs a starting look. Whoever puts it into an editable draft should
 * clone it, as new drafts do.
 */
export const DEFAULT_EXPLICIT_LIGHT_STATE = {
  mode: 'explicit',
  brightness: 70,
  effect: { kind: 'preset-scene', sceneId: BUILTIN_LIGHT_SCENE_IDS.aurora },
} as const satisfies ExplicitState

/** Without a colour to take the values from, the listed channels shine white. */
export function staticColorEffect(
  channels: readonly ScheduledColorChannel[],
  color?: ScheduledLightColor,
): StaticColorEffect {
  // Decides who makes white when no colour is given: red, green and blue together if all three are
  // listed, otherwise the white and yellow channels themselves.
  const isRgb = hasRgb(channels)
  const defaults = isRgb ? whiteFromRgb : whiteFromEmitters
  // Channels that are not listed get no entry here and so stay at zero below, even if the given
  // colour has a level for them.
  const levels = channels.map((channel) => [channel, color ? byteOf(color[channel]) : defaults[channel]])
  return {
    kind: 'static-color',
    colorChannelMask: channels.reduce((mask, channel) => mask | SCHEDULED_LIGHT_CHANNEL_BITS[channel], 0),
    color: { ...EMPTY_SCHEDULED_COLOR, ...Object.fromEntries(levels) },
  }
}

const whiteFromRgb: ScheduledLightColor = { ...EMPTY_SCHEDULED_COLOR, red: 255, green: 255, blue: 255 }

/**
 * Cool and warm white get 128 each, so the pair together comes to about one full channel.
 */
const whiteFromEmitters: ScheduledLightColor = {
  ...EMPTY_SCHEDULED_COLOR,
  white: 255,
  coolWhite: 128,
  warmWhite: 128,
  yellow: 255,
}

/**
 * Rounds first and then clamps to 0 to 255: 127.6 gives 128, 300 gives 255 and -4 gives 0.
 */
const byteOf = (level: number) => Math.min(255, Math.max(0, Math.round(level)))

export const hasRgb = (channels: readonly ScheduledColorChannel[]) =>
  (['red', 'green', 'blue'] as const).every((channel) => channels.includes(channel))

export function explicitLightStateForCapabilities(
  capabilities: LightCapabilitySet | null,
  state: ExplicitState,
): ExplicitState {
  // Without a capability set there is nothing to measure the look against.
  if (!capabilities) return state
  const { brightness, ...withoutBrightness } = state
  // The same object is passed on when no brightness has to go, which lets a fitting look come back
  // untouched.
  const base = capabilities.brightness || brightness === undefined ? state : withoutBrightness
  const { effect } = state
  // A look without an effect stays without one; the editable variant below fills the gap.
  if (!effect) return base
  // Has to come before the switch, which has no case for these kinds and would let them be
  // replaced.
  if (capabilities.cloudSources && isKeptByCloud(effect)) return state

  const { colorChannels, supportedSceneIds, defaultRecipe, savedDeviceScenes } = capabilities
  // Each case either returns a look that fits or breaks out to the replacement at the end.
  switch (effect.kind) {
    case 'preset-scene':
      if (supportedSceneIds.includes(effect.sceneId)) return base
      break
    case 'static-color':
      if (colorChannels.length === 0) break
      // The cloud colour survives just here, while the light can mix it; the rebuild on the next
      // line would lose it.
      if (effect.cloudColor && hasRgb(colorChannels)) return base
      // Rebuilt even if the colour already fits, because the mask must name the channels of this
      // light. An RGB colour with mask 7 on a light with white alone gets mask 8 and keeps just
      // its white level. Callers therefore have to compare by value to learn whether anything
      // changed.
      return { ...base, effect: staticColorEffect(colorChannels, effect.color) }
    case 'default-recipe':
      if (defaultRecipe) return base
      break
    case 'saved-device-scene':
      if (savedDeviceScenes) return base
      break
  }
  // Also reached by effects kept in the cloud when the light has no cloud sources.
  return { ...base, effect: replacementEffect(capabilities) }
}

const isKeptByCloud = ({ kind }: ScheduledLightEffect) => kind === 'library-effect' || kind === 'device-scene'

/**
 * Tries the default recipe, then the first supported scene, then the first saved device scene, and
 * ends with a static colour. That last step needs no ability: with no channels at all it yields
 * mask 0 and zero levels.
 */
function replacementEffect(capabilities: LightCapabilitySet): ScheduledLightEffect {
  const { defaultRecipe, supportedSceneIds, savedDeviceScenes, deviceSceneIds = [] } = capabilities
  const [sceneId] = supportedSceneIds
  const [deviceSceneId] = deviceSceneIds
  if (defaultRecipe) return { kind: 'default-recipe' }
  if (sceneId !== undefined) return { kind: 'preset-scene', sceneId }
  // The ability alone is not enough, since the effect needs an id to point at.
  if (savedDeviceScenes && deviceSceneId !== undefined) {
    return { kind: 'saved-device-scene', sceneId: deviceSceneId }
  }
  return staticColorEffect(capabilities.colorChannels)
}

export const defaultExplicitLightStateForCapabilities = (capabilities: LightCapabilitySet | null) =>
  explicitLightStateForCapabilities(capabilities, DEFAULT_EXPLICIT_LIGHT_STATE)

/** Complete, so that the editor has something to show. */
export function editableExplicitLightStateForCapabilities(
  capabilities: LightCapabilitySet | null,
  state: ExplicitState,
): ExplicitState {
  const fitting = explicitLightStateForCapabilities(capabilities, state)
  // The default is fitted to the same light, so what is borrowed from it below can be shown too.
  const standard = defaultExplicitLightStateForCapabilities(capabilities)
  // For a cloud strip, a look with nothing but its mode becomes brightness 70 with the default
  // scene. Brightness is filled in just where the light can dim, so the key does not reappear on
  // one that cannot.
  return {
    ...fitting,
    ...(capabilities?.brightness && { brightness: fitting.brightness ?? standard.brightness }),
    effect: fitting.effect ?? standard.effect,
  }
}

/** Gives the same action when it fits the target as it is. */
export function reconcileLightActionForTarget(
  action: ScheduleAction,
  { actions, lightCapabilities }: Pick<ScheduleTargetOption, 'actions' | 'lightCapabilities'>,
): ScheduleAction {
  const { kind, lightState } = action
  // The other kinds of action do not carry a look that has to fit.
  if (kind !== 'power-on') return action
  // Both a missing look and one that restores the last state become null here; the branches below
  // tell them apart where it matters.
  const explicit = lightState?.mode === 'explicit' ? lightState : null
  // Comes before the check of what the target offers, so a look kept in the cloud is not set aside
  // by it.
  if (lightCapabilities?.cloudSources && explicit?.effect && isKeptByCloud(explicit.effect)) return action

  // The target does not offer an advanced look for switching on, so the action can do no more than
  // restore the last state.
  if (!actions.some((offered) => offered.kind === kind && offered.advancedLight)) {
    if (lightState?.mode === 'restore') return action
    // The explicit look moves to the draft field instead of being lost. That field lives as long
    // as the draft does and is left out when the schedule is stored.
    return { ...action, lightState: { mode: 'restore' }, ...(explicit && { lightStateDraft: explicit }) }
  }
  if (!explicit) {
    // Compares with false, so an unknown set or one without the field still leaves the action
    // alone.
    if (lightCapabilities?.restoreState !== false) return action
    return { ...action, lightState: defaultExplicitLightStateForCapabilities(lightCapabilities) }
  }
  const fitting = explicitLightStateForCapabilities(lightCapabilities, explicit)
  // Compared by value because fitting a static colour builds a new object even when nothing
  // changes. Returning the old action lets callers recognise by identity that there is no change.
  return isSameState(fitting, explicit) ? action : { ...action, lightState: fitting }
}

const isSameState = (one: ExplicitState, other: ExplicitState) =>
  one.brightness === other.brightness && isSameEffect(one.effect, other.effect)

function isSameEffect(one: ScheduledLightEffect | undefined, other: ScheduledLightEffect | undefined) {
  // Two missing effects are equal, while a missing one and a present one are not.
  if (!one || !other) return one === other
  return JSON.stringify(identityOf(one)) === JSON.stringify(identityOf(other))
}

/**
 * Lists what makes an effect the same one, in a fixed order, so that neither the order of keys nor
 * extra fields such as the cloud colour affect the comparison.
 */
function identityOf(effect: ScheduledLightEffect): unknown[] {
  switch (effect.kind) {
    case 'preset-scene':
      return [effect.kind, effect.sceneId]
    case 'static-color':
      // The levels follow the shared channel list, not the order of keys in the colour.
      return [
        effect.kind,
        effect.colorChannelMask,
        ...scheduledColorChannels.map((name) => effect.color[name]),
      ]
    case 'library-effect':
      return [effect.kind, effect.id, effect.revision]
    case 'device-scene':
      return [effect.kind, effect.source.commandExecutionId, effect.source.hash]
    case 'default-recipe':
      return [effect.kind]
    case 'saved-device-scene':
      // A missing group counts as group 0, so the two spellings compare equal.
      return [effect.kind, effect.sceneId, effect.groupId ?? 0]
  }
}
