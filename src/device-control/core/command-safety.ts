// What the parameters of a command must fulfil on every way.

import {
  isNumberWithin,
  isWholeNumber,
  isWholeNumberWithin,
  type PlainRecord,
  parseControllerAction,
  parseControllerPreview,
} from '../../domain'
import type { CommandAction } from './commands'
import type { CommandTarget } from './device-command'

/** The texts of all broken rules, in a fixed order. As the last look before the device, it trusts no types. */
export function validateCommandSafety({
  action,
  target: { endpointId },
  parameters,
}: {
  /**
   * Any text, not just a known action: one without rules is looked up like the others.
   */
  action: string
  target: CommandTarget
  parameters: PlainRecord
}): string[] {
  // An action without an entry gives an empty list. Empty therefore means that no rule was broken,
  // not that the action is known.
  const rules = safetyRules.get(action) ?? []
  // Goes on after the first broken rule, so each check must cope with parameters that an earlier
  // one has already refused.
  return rules.filter(([isKept]) => !isKept(parameters, endpointId)).map(([, problem]) => problem)
}

/**
 * True when the rule is kept. The values are unknown, so a check has to establish the type before
 * it compares.
 */
type Check = (parameters: PlainRecord, endpointId: string | undefined) => boolean
type SafetyRule = readonly [isKept: Check, problem: string]

const switchesOnOrOff: Check = ({ on }) => typeof on === 'boolean'
/**
 * The anchors keep out "output:10", which begins like a valid output. A missing endpoint counts as
 * empty and fails.
 */
const targetsOutput: Check = (_, endpointId = '') => /^output:[123]$/.test(endpointId)
/**
 * Something must follow the colon: "child:" has 6 characters, which is not more than 5 + 1, while
 * "child:x" has 7.
 */
const targetsSome =
  (kind: string): Check =>
  (_, endpointId = '') =>
    endpointId.startsWith(`${kind}:`) && endpointId.length > kind.length + 1

const hasZone: Check = ({ zone }) => isWholeNumber(zone) && zone >= 1
/**
 * Compares texts, so zone 2 is matched by "zone:2" but not by "zone:02". Without a zone the text
 * ends in "undefined", which a missing endpoint doesn't equal either.
 */
const targetsItsZone: Check = ({ zone }, endpointId) => endpointId === `zone:${zone}`

const hasPreview: Check = ({ settings }) => isAccepted(() => parseControllerPreview(settings))
/**
 * The range isn't written here: the percentage is wrapped as a brightness action and the domain's
 * parser decides.
 */
const hasGroupBrightness: Check = ({ percent }) =>
  isAccepted(() => parseControllerAction({ kind: 'brightness', percent }))
const hasGroupEffect: Check = ({ recipe }) =>
  isAccepted(() => parseControllerAction({ kind: 'effect', recipe }))

// Whatever else isn't a percentage is refused by the adapters, with codes of their own.
const hasBrightness: Check = ({ brightness }) =>
  brightness != null && !(typeof brightness === 'number' && brightness < 0)

/**
 * Spread ahead of a group command's own rule, so problems with the target and the revision are
 * reported first.
 */
const groupRules: readonly SafetyRule[] = [
  [targetsSome('group'), 'Controller group command requires a non-empty group target.'],
  [
    ({ expectedRevision }) => isWholeNumber(expectedRevision) && expectedRevision >= 1,
    'Controller group command requires a positive revision.',
  ],
]

/**
 * A Map finds only what was put in, whereas a plain object would also answer to inherited names
 * such as "constructor". The `satisfies` clause rejects a misspelt action at compile time, though
 * the lookup takes any text. The table is filled while the module loads, so the checks and
 * groupRules have to stand above it.
 */
const safetyRules: ReadonlyMap<string, readonly SafetyRule[]> = new Map(
  Object.entries({
    'controller.power.set': [
      [
        (_, endpointId) => endpointId === undefined,
        'Controller master power must target the controller root.',
      ],
      [switchesOnOrOff, 'Controller master power requires an explicit boolean state.'],
    ],
    'controller.output.power.set': [
      [targetsOutput, 'Controller output power requires output:1, output:2 or output:3.'],
      [switchesOnOrOff, 'Controller output power requires an explicit boolean state.'],
    ],
    'controller.child.power.set': [
      [targetsSome('child'), 'Controller child power requires a non-empty child device target.'],
      [switchesOnOrOff, 'Controller child power requires an explicit boolean state.'],
    ],
    'controller.child.preview.set': [
      [targetsSome('child'), 'Controller child preview requires a non-empty child device target.'],
      [hasPreview, 'Controller child preview requires complete valid settings.'],
    ],
    'controller.group.power.set': [
      ...groupRules,
      [switchesOnOrOff, 'Controller group power requires an explicit boolean state.'],
    ],
    'controller.group.brightness.set': [
      ...groupRules,
      [hasGroupBrightness, 'Controller group brightness must be from 1 to 100.'],
    ],
    'controller.group.preview.set': [
      ...groupRules,
      [hasPreview, 'Controller group preview requires complete valid settings.'],
    ],
    'controller.group.effect.set': [
      ...groupRules,
      [hasGroupEffect, 'Controller group effect requires a complete valid recipe.'],
    ],
    'irrigation.zone.open': [
      [hasZone, 'Valve start requires a positive integer zone.'],
      [targetsItsZone, 'Valve start endpoint must match its explicit zone.'],
      [
        ({ durationSeconds }) => isWholeNumberWithin(durationSeconds, 5, 35_999),
        'Valve start duration must be an integer from 5 to 35999 seconds.',
      ],
    ],
    'irrigation.zone.close': [
      [hasZone, 'Valve close requires a positive integer zone.'],
      [targetsItsZone, 'Valve close endpoint must match its explicit zone.'],
    ],
    'light.brightness.set': [[hasBrightness, 'Brightness must be an absolute non-negative value.']],
    'light.color.setTemperature': [
      [
        ({ kelvin }) => isNumberWithin(kelvin, 1000, 10_000),
        'Color temperature must be between 1000K and 10000K.',
      ],
      [
        ({ brightnessPercent }) => isNumberWithin(brightnessPercent, 0, 100),
        'Color temperature brightness must be from 0 to 100.',
      ],
    ],
  } satisfies { [Action in CommandAction]?: readonly SafetyRule[] }),
)

/**
 * Takes a function, not a parsed value, so that the parser runs inside the try. Whatever it throws
 * counts as a refusal, and its own message gives way to the rule's text.
 */
function isAccepted(parse: () => unknown): boolean {
  try {
    parse()
    return true
  } catch {
    return false
  }
}
