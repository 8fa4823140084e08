// The app doesn't use this yet.

// Does to a controller's record what a schedule does to the controller.

import {
  type ExplicitLightState,
  GardenError,
  type MultiChannelSelectionRef,
  type ScheduleAction,
  type ScheduledLightEffect,
} from '../../domain'
import {
  allGroups,
  allLamps,
  type LampPatch,
  lampColorFromRgb,
  type MultiChannelPreviewDevice,
  normalizeMultiChannelLightState,
} from '../lamps'
import { patchDeviceLamp, patchLamp, setChannelPower } from './device-changes'

type Selection = Extract<MultiChannelSelectionRef, { scope: 'selection' }>

/** The effect that a strip plays unless told otherwise. */
const defaultRecipeSceneId = 254

/** Null when the selection no longer fits the controller: one target that doesn't spoils the whole. */
export function resolveTargetLampIds(
  device: MultiChannelPreviewDevice,
  { parentDeviceId, channelId, endpointType, targets }: Selection,
): string[] | null {
  // An empty selection is refused, and so is a mixed one: a lone lamp together with a group gives
  // null.
  const isOneKind = targets.length > 0 && targets.every(({ kind }) => kind === targets[0]?.kind)
  // Naming a channel narrows the search to its own lamps and groups, so a lamp on another channel
  // of the same controller doesn't fit. An unknown channel id finds nothing, which ends in null
  // below.
  const place =
    channelId === undefined ? wholeDevice(device) : device.channels.find(({ id }) => id === channelId)
  if (parentDeviceId !== device.id || !isOneKind || !place) return null

  const { lamps, groups } = place
  const grouped = new Set(groups.flatMap(({ memberIds }) => memberIds))
  const hasLamp = (lampId: string) => lamps.some(({ id, type }) => id === lampId && type === endpointType)
  // Each target becomes a list of lamp ids, or null if it doesn't fit. A lamp that belongs to a
  // group can't be chosen on its own, and a group fits only if its type and all its members match
  // the endpoint type.
  const lampIds = targets.map(({ kind, id }) => {
    if (kind === 'ungrouped-device') return hasLamp(id) && !grouped.has(id) ? [id] : null
    const group = groups.find((candidate) => candidate.id === id && candidate.type === endpointType)
    return group?.memberIds.every(hasLamp) ? group.memberIds : null
  })
  // Groups may share lamps, yet each is listed once: members [a, b] and [b, c] give [a, b, c].
  return lampIds.includes(null) ? null : [...new Set(lampIds.flatMap((ids) => ids ?? []))]
}

const wholeDevice = (device: MultiChannelPreviewDevice) => ({
  lamps: allLamps(device),
  groups: allGroups(device),
})

/** Fails with "cloud_schedule_source_requires_cloud" when a strip should play an effect that only the cloud has. */
export function applyMultiChannelScheduleAction(
  device: MultiChannelPreviewDevice,
  target: MultiChannelSelectionRef,
  action: Pick<ScheduleAction, 'kind' | 'lightState' | 'multiChannelLightState'>,
): MultiChannelPreviewDevice {
  const { parentDeviceId, channelId } = target
  const isPower = action.kind === 'power-on' || action.kind === 'power-off'
  // An action of another kind, or one for another controller, gives back the very same object.
  if (parentDeviceId !== device.id || !isPower) return device
  const on = action.kind === 'power-on'
  // A whole channel is only switched: the light state that comes with the action isn't looked at.
  if (target.scope === 'channel')
    return channelId === undefined ? device : setChannelPower(device, channelId, on)

  // A selection that doesn't fit is treated like one without lamps: nothing changes and nothing is
  // thrown.
  const lampIds = resolveTargetLampIds(device, target) ?? []
  if (lampIds.length === 0) return device
  // Switching off patches nothing but the power and doesn't read the look, so an effect from the
  // cloud can't make it fail. Switching on builds the look before the first lamp is patched, so a
  // failure leaves no half-changed result.
  const patch = on ? { ...scheduledLook(target, action), on } : { on }
  // Every step starts from the result of the one before. Starting from `device` each time would
  // keep only the last lamp's change.
  return lampIds.reduce(
    (changed, lampId) =>
      channelId === undefined
        ? patchDeviceLamp(changed, lampId, patch)
        : patchLamp(changed, channelId, lampId, patch),
    device,
  )
}

function scheduledLook(
  { endpointType }: Selection,
  { lightState, multiChannelLightState }: Pick<ScheduleAction, 'lightState' | 'multiChannelLightState'>,
): LampPatch {
  // Strips take their look from `lightState`, the other types from `multiChannelLightState`.
  if (endpointType === 'light-strip') return stripLook(lightState)
  const state = normalizeMultiChannelLightState(endpointType, multiChannelLightState)
  switch (state?.mode) {
    case 'tw':
      return { brightness: state.brightness, temperature: state.temperature }
    case 'rgbtw-cct':
      return { brightness: state.brightness, colorMode: 'cct', temperature: state.temperature }
    case 'rgbtw-rgb':
      return {
        brightness: state.brightness,
        colorMode: 'rgb',
        rgbEffect: state.effect,
        colors: state.colors.map((hex) => ({ hex, preset: 'color' })),
        speed: state.speed,
      }
    // Without a usable state the lamp is switched on with the look it already has.
    default:
      return {}
  }
}

function stripLook(state: ExplicitLightState | undefined): LampPatch {
  if (state?.mode !== 'explicit') return {}
  const { brightness, effect } = state
  // Compared with undefined so that a brightness of 0 is kept. What isn't given adds no key, and
  // so overwrites nothing in the lamp.
  return { ...(brightness !== undefined && { brightness }), ...(effect && stripEffect(effect)) }
}

function stripEffect(effect: ScheduledLightEffect): LampPatch {
  switch (effect.kind) {
    case 'library-effect':
    case 'device-scene':
      throw new GardenError('cloud_schedule_source_requires_cloud')
    case 'preset-scene':
    case 'saved-device-scene':
      return { stripFeature: 'scene', stripSceneId: effect.sceneId }
    case 'default-recipe':
      return { stripFeature: 'scene', stripSceneId: defaultRecipeSceneId }
    case 'static-color':
      return { stripFeature: 'color', stripSceneId: null, colors: [lampColorFromRgb(effect.color)] }
  }
}
