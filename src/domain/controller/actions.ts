// What a controller command does.

import { asBoolean, checked, exactRecordOf, listOf, numberWithin, oneOf, variantOf } from './fields'
import { asColor, asKelvin, asPercent, asPreviewSettings, asSpeed } from './preview'

/**
 * Upper bound for the colours of one effect recipe, in either mode; the preview has a limit of its
 * own.
 */
export const CONTROLLER_EFFECT_MAX_COLORS = 12

/**
 * A cycle needs 2 colours and a pulse 1, so a single colour passes with 'pulse' and is refused
 * with 'cycle'. Twelve colours pass in both modes, thirteen in neither.
 */
const asEffectRecipe = checked(
  exactRecordOf({
    mode: oneOf('cycle', 'pulse'),
    speed: asSpeed,
    brightness: asPercent,
    colors: listOf(asColor),
  }),
  ({ mode, colors }) =>
    colors.length >= (mode === 'cycle' ? 2 : 1) && colors.length <= CONTROLLER_EFFECT_MAX_COLORS,
)
export type ControllerEffectRecipe = ReturnType<typeof asEffectRecipe>

/**
 * The kind picks which fields are read, and 'stop-effect' has none besides it. Whether the target
 * can take the action is checked later, in parseControllerControlRequest.
 */
export const parseControllerAction = variantOf('kind', {
  power: { on: asBoolean },
  brightness: { percent: asPercent },
  temperature: { kelvin: asKelvin },
  color: { hue: numberWithin(0, 360), saturation: numberWithin(0, 100) },
  effect: { recipe: asEffectRecipe },
  preview: { settings: asPreviewSettings },
  'stop-effect': {},
})
export type ControllerAction = ReturnType<typeof parseControllerAction>
