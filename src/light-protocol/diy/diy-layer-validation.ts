// The app doesn't use this yet.

import { isNumberWithin, isWholeNumberWithin } from '../../domain'
import type { Rgbw8Color } from '../light/colors'
import {
  type DiyLayer,
  type DiyLayerProgram,
  LIGHT_DIY_MAX_COLORS_PER_LAYER,
  LIGHT_DIY_MAX_LAYERS,
  LIGHT_DIY_SCHEMA_VERSION,
} from './diy-layer-program'

/** Names every broken rule, program first, then layer by layer. */
export function validateDiyProgram(program: DiyLayerProgram): { valid: boolean; errors: string[] } {
  const { layers, segmentCount } = program
  // The list starts with the program's own errors, and the loop below appends to it. A bad layer
  // count doesn't stop the layers from being checked.
  const errors = brokenRules([
    [program.schemaVersion === LIGHT_DIY_SCHEMA_VERSION, 'diy_schema_version_unsupported'],
    [program.id.trim() !== '', 'diy_program_id_required'],
    [program.name.trim() !== '', 'diy_program_name_required'],
    [Number.isInteger(segmentCount) && segmentCount >= 1, 'diy_segment_count_invalid'],
    [layers.length >= 1 && layers.length <= LIGHT_DIY_MAX_LAYERS, 'diy_layer_count_invalid'],
  ])

  const seenIds = new Set<string>()
  for (const layer of layers) {
    // The first layer with an id passes and each repeat is reported. Ids are compared untrimmed,
    // so "a" and "a " count as different. This code carries no id, since a blank or repeated one
    // wouldn't tell the layers apart.
    if (!layer.id.trim() || seenIds.has(layer.id)) errors.push('diy_layer_id_invalid')
    seenIds.add(layer.id)
    errors.push(...layerErrors(layer, segmentCount))
  }
  return { valid: errors.length === 0, errors }
}

/**
 * Puts all codes into one message, separated by commas, for callers that want to stop rather than
 * show a list.
 */
export function assertValidDiyProgram(program: DiyLayerProgram): void {
  const { valid, errors } = validateDiyProgram(program)
  if (!valid) throw new Error(errors.join(','))
}

function layerErrors(layer: DiyLayer, segmentCount: number): string[] {
  const { id, palette, selectedSegments, color, brightness, motion } = layer
  // The keys end up in the error codes and their order sets the order of those codes, so renaming
  // or moving one changes what callers see.
  const percentages = {
    colorChangeSpeed: color.changeSpeed,
    colorHold: color.hold,
    brightnessMin: brightness.minimum,
    brightnessMax: brightness.maximum,
    brightnessChangeSpeed: brightness.changeSpeed,
    brightnessHold: brightness.hold,
    motionSpeed: motion.speed,
    motionInterval: motion.interval,
  }
  // An empty palette breaks only the count rule, since `every` holds for an empty list. For the
  // same reason a layer without segments is valid. The brightness rule is written as "not greater"
  // so that NaN, which compares false, isn't reported a second time there.
  return brokenRules([
    [
      palette.length >= 1 && palette.length <= LIGHT_DIY_MAX_COLORS_PER_LAYER,
      `diy_palette_count_invalid:${id}`,
    ],
    [palette.every(isColor), `diy_color_invalid:${id}`],
    [new Set(selectedSegments).size === selectedSegments.length, `diy_segments_duplicate:${id}`],
    [
      selectedSegments.every((segment) => isWholeNumberWithin(segment, 0, segmentCount - 1)),
      `diy_segment_out_of_range:${id}`,
    ],
    ...Object.entries(percentages).map(
      ([field, value]) => [isNumberWithin(value, 0, 100), `diy_percent_invalid:${id}:${field}`] as const,
    ),
    [!(brightness.minimum > brightness.maximum), `diy_brightness_range_invalid:${id}`],
  ])
}

function isColor({ red, green, blue, white }: Rgbw8Color): boolean {
  return [red, green, blue, white].every((channel) => isWholeNumberWithin(channel, 0, 255))
}

/**
 * The conditions are already worked out when they arrive, so none can rely on an earlier one
 * having held. The codes keep the order of the rules.
 */
function brokenRules(rules: readonly (readonly [holds: boolean, code: string])[]): string[] {
  return rules.filter(([holds]) => !holds).map(([, code]) => code)
}
