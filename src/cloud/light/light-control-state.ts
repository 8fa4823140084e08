// The cloud's view of what one light strip can do now. A part that the answer lacks is missing here too.

import {
  lightStripPresetCatalog,
  lightStripPresetCatalogRevision,
  lightStripReferenceRevision,
  type Reader,
  type StripCompatibility,
} from '../../domain'
import {
  asBoolean,
  asCount,
  asRecord,
  asText,
  checked,
  distinctListOf,
  ifPresent,
  listOf,
  oneOf,
  orNothing,
  orNull,
  recordOf,
  wholeNumber,
} from '../requests/answer'
import { asColorMode, asRecipeReadState, stripReports } from './light-reports'

const asPositive = wholeNumber(1)

/**
 * An available control must tell how many segments are active, at least 1. Its reason may be null
 * or missing, and any other value is refused.
 */
const asAvailableSegments = recordOf({
  available: oneOf(true),
  activeSegmentCount: asPositive,
  unavailableReason: orNothing(oneOf(null)),
})

/**
 * Here the reason is required and the count isn't: a missing count becomes null, while a count of
 * 0 is still refused.
 */
const asUnavailableSegments = recordOf({
  available: oneOf(false),
  activeSegmentCount: orNothing(asPositive),
  unavailableReason: oneOf('feature_unavailable', 'reported_state_unavailable'),
})

/**
 * The branch is picked before either form is checked, so a bad answer is measured against one form
 * only. Anything but `true` goes to the second reader, which in turn insists on `false`; a missing
 * or misspelt flag therefore fails.
 */
const asSegmentControl = (answer: unknown) =>
  asRecord(answer).available === true ? asAvailableSegments(answer) : asUnavailableSegments(answer)

const asCompatibility: Reader<StripCompatibility> = recordOf({
  profileRevision: asText,
  activeSegmentCount: orNothing(asPositive),
})

/**
 * Keys must be distinct and in the app's own catalog, whatever revision the answer names.
 */
const asPresetControl = recordOf({
  catalogRevision: asText,
  availableKeys: checked(distinctListOf(asText), (keys) =>
    keys.every((key) => lightStripPresetCatalog.has(key)),
  ),
})

/** No keys are available in a catalog that the app doesn't know. */
function asKnownPresetControl(answer: unknown) {
  // The keys are checked before the revision is looked at. An unknown key therefore spoils the
  // answer even when the list would be emptied anyway.
  const { catalogRevision, availableKeys } = asPresetControl(answer)
  // Either of two revisions counts as known. With any other, such as `tomorrow`, the keys
  // `['fire']` become `[]` and the revision is returned as it came.
  const isKnown =
    catalogRevision === lightStripPresetCatalogRevision || catalogRevision === lightStripReferenceRevision
  return { catalogRevision, availableKeys: isKnown ? availableKeys : [] }
}

/**
 * Equal limits are allowed: 2,700 to 2,700 passes, 2 to 1 doesn't.
 */
const asKelvinRange = checked(
  recordOf({ minimumKelvin: asPositive, maximumKelvin: asPositive }),
  ({ minimumKelvin, maximumKelvin }) => minimumKelvin <= maximumKelvin,
)

/**
 * The wrappers differ in what they do with absence. `ifPresent` leaves a missing part out but
 * refuses null, `orNothing` turns a missing member into null, and `orNull` accepts null but
 * demands that the member is there. One bad part makes the whole read fail.
 */
export const asLightControlState = recordOf({
  reportedPower: recordOf({
    on: orNothing(asBoolean),
    stateVersion: orNothing(asCount),
    observedAt: orNothing(asText),
  }),
  segmentControl: asSegmentControl,
  // The default applies to undefined only. A null goes on to the list reader and is refused, so
  // the result is a list in every accepted answer.
  supportedColorModes: (modes = []) => listOf(asColorMode)(modes),
  deviceInformation: ifPresent(
    recordOf({
      firmwareVersion: orNothing(asText),
      serialNumber: orNothing(asText),
      thingId: asText,
    }),
  ),
  debugMode: ifPresent(asBoolean),
  /** What segment paints are checked against. */
  segmentCompatibility: ifPresent(asCompatibility),
  recipeState: ifPresent(asRecipeReadState),
  recipeControl: ifPresent(
    recordOf({
      compatibility: orNull(asCompatibility),
      canExecute: asBoolean,
      canReadRecipe: asBoolean,
      doodleAvailable: asBoolean,
      abiRevision: orNothing(asText),
    }),
  ),
  sceneQueryControl: ifPresent(
    recordOf({
      available: asBoolean,
      /** The scene groups that the strip can be asked about. */
      groups: distinctListOf(wholeNumber(0, 65_279)),
    }),
  ),
  musicControl: ifPresent(recordOf({ available: asBoolean, abiRevision: orNothing(asText) })),
  presetControl: ifPresent(asKnownPresetControl),
  standardControl: ifPresent(
    recordOf({
      brightness: asBoolean,
      hueSaturation: asBoolean,
      colorTemperature: orNull(asKelvinRange),
    }),
  ),
  ...stripReports,
})
export type LightControlState = ReturnType<typeof asLightControlState>
