// Screens edit a lamp in kelvin, percent and hex colours. Controllers take and tell its lighting in hues and saturations,
// and what they don't tell is known from the commands that were carried out.

import {
  type ControllerEndpoint,
  controllerPreviewSelection,
  controllerTargetKey,
} from '../../../cloud-control'
import {
  CONTROLLER_PREVIEW_MAX_COLORS,
  type ControllerEffectRecipe,
  type ControllerLightingTarget,
  type ControllerOperation,
  type ControllerPreviewSettings,
  parseControllerAction,
  parseControllerPreview,
} from '../../../domain'
import { type LampColor, type LampPatch, type MultiChannelLamp, rgbFromLampColor } from '../../../state/lamps'
import { rgbToHsv } from '../../light-controls/colors'
import { asFullColor } from '../../light-controls/palette/effect-colors'

/** What the lamp with these changes looks like. Fails for values that no lamp can show. */
export function controllerPreviewForPatch(
  lamp: MultiChannelLamp,
  patch: LampPatch,
): ControllerPreviewSettings {
  // The patch is spread last, so its fields win over the lamp's. The rest is kept in `wanted`
  // because storedColors needs `colors` and `color` from the merged lamp, not from the patch
  // alone.
  const { colorMode, temperature, rgbEffect, brightness, speed, ...wanted } = { ...lamp, ...patch }
  if (lamp.type === 'tw' || colorMode === 'cct') {
    // A lamp without a known range gets bounds wide enough to leave usual values alone. With a
    // range of 2700 to 6500, a wish for 8000 passes the lower bound as 8000 and is cut to 6500 by
    // the upper one. NaN stays NaN through both calls, so it is left to the parser.
    const { minimum = 1, maximum = 1_000_000 } = lamp.temperatureRange ?? {}
    const kelvin = Math.min(maximum, Math.max(minimum, temperature))
    return parseControllerPreview({ mode: 'cct', brightness, speed, kelvin })
  }
  const colors = storedColors(wanted)
  // A still colour is called 'static' on the lamp and 'single' in a preview, and takes just the
  // first colour. The other effects keep their name as the mode and take the whole list.
  return parseControllerPreview(
    rgbEffect === 'static'
      ? { mode: 'single', brightness, speed, colors: colors.slice(0, 1) }
      : { mode: rgbEffect, brightness, speed, colors },
  )
}

export type ControllerAppearanceAction =
  | { kind: 'preview'; settings: ControllerPreviewSettings }
  | { kind: 'effect'; recipe: ControllerEffectRecipe }

/** Colours that move are an effect, everything else a preview. */
export function controllerAppearanceActionForPatch(
  lamp: MultiChannelLamp,
  patch: LampPatch,
): ControllerAppearanceAction {
  const wanted = { ...lamp, ...patch }
  const { colorMode, rgbEffect: mode, brightness, speed } = wanted
  // Past this check `mode` can't be 'static' any more, which the recipe relies on. The preview
  // gets the lamp and the patch separately because controllerPreviewForPatch merges them itself.
  if (lamp.type !== 'rgbtw' || colorMode !== 'rgb' || mode === 'static') {
    return { kind: 'preview', settings: controllerPreviewForPatch(lamp, patch) }
  }
  const action = {
    kind: 'effect',
    recipe: { mode, speed, brightness, colors: storedColors(wanted) },
  } as const
  // The parsed result isn't used: the call can only matter by failing before the action is handed
  // out. What the caller gets is the object built above.
  parseControllerAction(action)
  return action
}

export function applyControllerPreviewSelection(
  lamp: MultiChannelLamp,
  settings: ControllerPreviewSettings,
): MultiChannelLamp {
  const { brightness, speed } = settings
  if (settings.mode === 'cct') {
    // The colours and the effect stay on the lamp as they were, so they are still there when its
    // mode goes back to 'rgb'.
    return { ...lamp, brightness, speed, temperature: settings.kelvin, colorMode: 'cct' }
  }
  const colors = settings.colors.map(shownColor)
  // This undoes the naming of controllerPreviewForPatch: 'single' becomes 'static' again. An empty
  // list of colours leaves the lamp's own, so that `color` and `colors` don't end up without a
  // value.
  return {
    ...lamp,
    brightness,
    speed,
    colorMode: 'rgb',
    rgbEffect: settings.mode === 'single' ? 'static' : settings.mode,
    colors: colors.length > 0 ? colors : lamp.colors,
    color: colors[0] ?? lamp.color,
  }
}

export function presentControllerChildLamp(
  endpoint: ControllerEndpoint,
  operations: readonly ControllerOperation[] | undefined,
): MultiChannelLamp {
  const { id, name, type, on, cloud, temperatureRange: range } = endpoint
  const known = controllerPreviewSelection(operations, id, cloud?.reported?.light)
  const color = shownColor(known)
  // Power that isn't known (null) counts as off in `on`, and only `reportedPower` keeps the two
  // apart. The temperature is the first one set among the known kelvin, the range's minimum, the
  // endpoint's temperature and 4000.
  const lamp: MultiChannelLamp = {
    id,
    name,
    type,
    on: on === true,
    reportedPower: on === null ? 'unknown' : on ? 'on' : 'off',
    ...(cloud && { online: cloud.online }),
    brightness: known.brightness,
    speed: known.speed,
    temperature: known.kelvin ?? range?.min ?? endpoint.temperature ?? 4000,
    ...(range && { temperatureRange: { minimum: range.min, maximum: range.max } }),
    colorMode: type === 'tw' ? 'cct' : (endpoint.colorMode ?? 'rgb'),
    rgbEffect: endpoint.rgbEffect ?? 'static',
    color,
    colors: [color],
    ...withoutStripLooks,
  }
  return withLastPreview(lamp, operations, { kind: 'child', childDeviceId: id })
}

/** `lamp` is the group's first member. It is given back as it is when the group was never lit as one. */
export const presentControllerGroupLamp = (
  lamp: MultiChannelLamp,
  operations: readonly ControllerOperation[] | undefined,
  groupId: string,
): MultiChannelLamp => withLastPreview(lamp, operations, { kind: 'group', groupId })

/**
 * Fields that a lamp must have but that an endpoint says nothing about. `as const` keeps the
 * literal types, without which 'none' or 'forward' would widen to string.
 */
const withoutStripLooks = {
  stripScene: 'none',
  stripSceneId: null,
  sceneIntensity: 50,
  sceneDirection: 'forward',
  stripFeature: 'color',
  musicActive: false,
  musicSensitivity: 50,
  effect: 'static',
} as const

function withLastPreview(
  lamp: MultiChannelLamp,
  operations: readonly ControllerOperation[] = [],
  target: ControllerLightingTarget,
): MultiChannelLamp {
  const key = controllerTargetKey(target)
  let latest: { claimedAt: string; settings: ControllerPreviewSettings } | null = null
  for (const { action, claimedAt, executionStatus, terminal, target: itsTarget } of operations) {
    // Commands that are still running or have failed are passed over, so the lamp never shows a
    // look from them. Targets are compared by key because equal targets are separate objects.
    const isPlayed = terminal && executionStatus === 'succeeded' && controllerTargetKey(itsTarget) === key
    if (!isPlayed || action.kind !== 'preview') continue
    // The times are compared as text, which follows the clock only while they share one sortable
    // format. The list may be in any order; of two equal times the first one met stays.
    if (!latest || claimedAt > latest.claimedAt) latest = { claimedAt, settings: action.settings }
  }
  return latest ? applyControllerPreviewSelection(lamp, latest.settings) : lamp
}

/** A colour's own brightness is left out: the lamp has one for all of them. */
function storedColors({ colors, color }: Pick<MultiChannelLamp, 'colors' | 'color'>) {
  // The list wins over the single colour, which only steps in when the list is empty.
  const wanted = colors.length > 0 ? colors : [color]
  return wanted.slice(0, CONTROLLER_PREVIEW_MAX_COLORS).map((each: LampColor) => {
    const { hue, saturation } = rgbToHsv(rgbFromLampColor(each))
    // Saturation goes from a fraction to percent here and back in shownColor: 0.8 is stored as 80
    // and shown as 0.8 again. Both places have to change together.
    return { hue, saturation: saturation * 100 }
  })
}

const shownColor = ({ hue, saturation }: { hue: number; saturation: number }): LampColor =>
  asFullColor({ hue, saturation: saturation / 100 })
