// The controllers and child lamps of a yard, as the cloud lists them page by page.

import type { Reader } from '../readers'
import {
  asBoolean,
  asString,
  asUuid,
  checked,
  demand,
  dictionaryOf,
  distinctListOf,
  oneOf,
  orNothing,
  orNull,
  recordOf,
} from './fields'
import { asKelvin } from './preview'
import { type ControllerOutputId, controllerOutputIds, controllerProductKinds } from './products'
import { asReportedState, reportFits } from './reported-state'

/**
 * Does not throw, unlike the other readers: 'yes', 1 and a missing key all give false, so an
 * unclear answer switches the ability off and leaves the rest of the record readable.
 */
const isTrue = (value: unknown) => value === true

/**
 * Equal ends are allowed, so 2700 to 2700 passes and 3000 to 2700 is refused.
 */
const asTemperatureRange = checked(
  recordOf({ minimumKelvin: asKelvin, maximumKelvin: asKelvin }),
  ({ minimumKelvin, maximumKelvin }) => minimumKelvin <= maximumKelvin,
)

/**
 * Outputs may be left out, so a reader of the result has to expect undefined: { '1': true }
 * passes, while the unknown key '4' is refused.
 */
const asOutputAvailability: Reader<Partial<Record<ControllerOutputId, boolean>>> = dictionaryOf(
  oneOf(...controllerOutputIds),
  asBoolean,
)

export const parseControllerControlAvailability = recordOf({
  preview: isTrue,
  master: isTrue,
  effect: isTrue,
  stopEffect: isTrue,
  outputs: asOutputAvailability,
  power: asBoolean,
  brightness: asBoolean,
  color: asBoolean,
  temperature: orNull(asTemperatureRange),
})
/** What the device can be asked to do now. */
export type ControllerControlAvailability = ReturnType<typeof parseControllerControlAvailability>

/**
 * The yard id is read as plain text here and compared with the requested yard afterwards. A
 * missing control becomes null, but warning and reported must be present, if only as null.
 */
const asInventoryItem = checked(
  recordOf({
    deviceId: asUuid,
    yardId: asString,
    name: asString,
    areaId: orNull(asUuid),
    homeVisible: asBoolean,
    kind: oneOf(...controllerProductKinds),
    parentDeviceId: orNull(asUuid),
    online: oneOf('online', 'offline', 'unknown'),
    control: orNothing(parseControllerControlAvailability),
    topology: oneOf('root', 'bound', 'missing', 'unknown'),
    warning: orNull(oneOf('binding_unavailable', 'runtime_unavailable', 'identity_mismatch')),
    reported: orNull(asReportedState),
  }),
  ({ kind, parentDeviceId, topology, reported }) => {
    const isController = kind === 'multi-channel-controller'
    // The equality works both ways: a 'tw-light' with topology 'root' gives false === true and is
    // refused, and so is a controller that is 'bound'.
    return (
      isController === (topology === 'root') &&
      (!isController || parentDeviceId === null) &&
      (reported === null || reportFits(reported, kind))
    )
  },
)
export type ControllerInventoryItem = ReturnType<typeof asInventoryItem>

/**
 * A device listed twice on one page refuses the page. Repeats across pages are not noticed here.
 */
const asInventoryPage = recordOf({
  items: distinctListOf(asInventoryItem, ({ deviceId }) => deviceId),
  nextCursor: orNull(asUuid),
})
export type ControllerInventoryPage = ReturnType<typeof asInventoryPage>

/**
 * Takes the requested yard id from the caller, because the page itself names a yard only in its
 * items. An empty page therefore passes for any yard.
 */
export function parseControllerInventoryPage(value: unknown, yardId: string): ControllerInventoryPage {
  const page = asInventoryPage(value)
  // The comparison is exact, so an id that differs only in letter case counts as another yard.
  demand(page.items.every((item) => item.yardId === yardId))
  return page
}
