// What a light strip last reported about itself, as the cloud passes it on.

import { type Fields, type LightStripRecipe, type Reader, validateLightStripRecipe } from '../../domain'
import {
  asBoolean,
  asCount,
  asDateTime,
  asRecord,
  asText,
  checked,
  ifPresent,
  oneOf,
  orNothing,
  orNull,
  passing,
  recordOf,
  wholeNumber,
} from '../requests/answer'

/**
 * Null stands for a member that isn't known, so `on: null` must not be taken for off.
 */
export type ReportedPower = { on: boolean | null; stateVersion: number | null; observedAt: string | null }

export const asColorMode = oneOf('hueSaturation', 'colorTemperature')
export type CloudColorMode = ReturnType<typeof asColorMode>

/**
 * Each attribute carries its own time. `value` has to be there, though it may be null, while a
 * missing `observedAt` is read as null.
 */
const attributeOf = <Value>(read: Reader<Value>) =>
  recordOf({ value: orNull(read), observedAt: orNothing(asDateTime) })

/**
 * Both ends of a range are allowed: a level of 254 passes, and 255 fails the whole report, not
 * just that attribute.
 */
const asReportedLight = recordOf({
  stateVersion: orNothing(asCount),
  /** Level, hue and saturation run from 0 to 254. */
  level: attributeOf(wholeNumber(0, 254)),
  hue: attributeOf(wholeNumber(0, 254)),
  saturation: attributeOf(wholeNumber(0, 254)),
  colorTemperatureMireds: attributeOf(wholeNumber(1, 65_279)),
  colorMode: attributeOf(asColorMode),
})
export type ReportedLight = ReturnType<typeof asReportedLight>

/**
 * The check sees the members as read, where a missing endpoint has become null. So `stopAvailable:
 * true` without an endpoint is refused, and `false` without one passes.
 */
const asColorShowReport = checked(
  recordOf({
    /** Only a show with a known endpoint can be stopped. */
    stopAvailable: asBoolean,
    endpointId: orNothing(asText),
    active: orNothing(asBoolean),
    observedAt: orNothing(asDateTime),
    stateVersion: orNothing(asCount),
  }),
  ({ stopAvailable, endpointId }) => !stopAvailable || endpointId !== null,
)
export type ColorShowReport = ReturnType<typeof asColorShowReport>

/**
 * The `observedAt` record itself is required, but each of its four times may be missing.
 */
const asPresetReport = recordOf({
  endpointId: asText,
  profileRevision: asText,
  stateVersion: orNothing(asCount),
  active: orNothing(asBoolean),
  fingerprint: orNothing(checked(asText, (fingerprint) => fingerprint.length <= 4_096)),
  /** Where music is heard. */
  inputSource: ifPresent(orNull(oneOf('device', 'phone'))),
  observedAt: recordOf({
    active: orNothing(asDateTime),
    loop: orNothing(asDateTime),
    sequence: orNothing(asDateTime),
    target: orNothing(asDateTime),
  }),
})
export type PresetReport = ReturnType<typeof asPresetReport>

/**
 * Every member may be missing, so an empty record is valid and reads as nulls. `observedAt` is
 * plain text here, not a checked date.
 */
const asRecipeReport = recordOf({
  fingerprint: orNothing(asText),
  active: orNothing(asBoolean),
  profileRevision: orNothing(asText),
  endpointId: orNothing(asText),
  observedAt: orNothing(asText),
  stateVersion: orNothing(asCount),
})
export type RecipeReport = ReturnType<typeof asRecipeReport>

/** The reports that come both with a command's status and with the control state. */
export const stripReports = {
  recipeReport: ifPresent(asRecipeReport),
  presetReport: ifPresent(orNull(asPresetReport)),
  colorShow: ifPresent(asColorShowReport),
  reportedLight: ifPresent(asReportedLight),
}

export type StripReports = Fields<typeof stripReports>

/**
 * The validator gives null when it finds no problem, hence the comparison.
 */
const isRecipe = (value: unknown): value is LightStripRecipe => validateLightStripRecipe(value) === null

/**
 * `reason` may be left out, but `snapshot` must be present, if only as null. What stands inside
 * the snapshot isn't checked.
 */
const recipeDetails = { reason: orNothing(asText), snapshot: orNull(asRecord) }

const asEditableRecipe = recordOf({
  status: oneOf('editable'),
  recipe: passing(isRecipe),
  ...recipeDetails,
})

/**
 * A recipe that can't be edited must come as null.
 */
const asOtherRecipe = recordOf({
  status: oneOf('read-only', 'unavailable'),
  recipe: oneOf(null),
  ...recipeDetails,
})

/** A recipe read back from the strip. */
export type StripRecipeReadState = ReturnType<typeof asEditableRecipe | typeof asOtherRecipe>

/**
 * The status picks the reader. An unknown status falls to `asOtherRecipe`, whose `oneOf` then
 * refuses it.
 */
export const asRecipeReadState = (answer: unknown): StripRecipeReadState =>
  asRecord(answer).status === 'editable' ? asEditableRecipe(answer) : asOtherRecipe(answer)
