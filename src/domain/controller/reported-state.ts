// What controllers and child lamps report: outputs, light, and the controller's own telemetry.

import type { Reader } from '../readers'
import {
  asBoolean,
  asCount,
  asDateTime,
  asRecord,
  asVisibleText,
  checked,
  decimalInteger,
  demand,
  ifPresent,
  listOf,
  oneOf,
  orNull,
  recordOf,
  wholeNumber,
} from './fields'
import { type ControllerProductKind, controllerOutputIds } from './products'

/** A value, null while it was never reported, with the time at which it was observed. */
export type ControllerAttribute<Value> = { value: Value | null; observedAt: string | null }

function attributeOf<Value>(read: Reader<Value>): Reader<ControllerAttribute<Value>> {
  const asValue = orNull(read)
  const asTime = orNull(asDateTime)
  return (attribute) => {
    const { value, observedAt } = asRecord(attribute)
    demand(value !== null || observedAt === null)
    return { value: asValue(value), observedAt: asTime(observedAt) }
  }
}

const asOutputReport = recordOf({ outputId: oneOf(...controllerOutputIds), on: attributeOf(asBoolean) })
export type ControllerOutputReport = ReturnType<typeof asOutputReport>

const asLightReport = recordOf({
  on: attributeOf(asBoolean),
  level: attributeOf(wholeNumber(0, 254)),
  hue: attributeOf(wholeNumber(0, 254)),
  saturation: attributeOf(wholeNumber(0, 254)),
  temperatureMireds: attributeOf(wholeNumber(1, 65_279)),
  colorMode: attributeOf(oneOf('rgb', 'cct')),
  effect: oneOf(null),
})
/** Level, hue and saturation are on the device's scale of 0 to 254. */
export type ControllerLightReport = ReturnType<typeof asLightReport>

const meterLimit = 1n << 62n
const asMeter = decimalInteger(-meterLimit, meterLimit)
const asTimestamp = wholeNumber(0, 0xffff_ffff)
const asSystime = decimalInteger(0n, (1n << 64n) - 1n)

const asEnergy = recordOf({
  energyMWh: decimalInteger(0n, meterLimit),
  startTimestamp: orNull(asTimestamp),
  endTimestamp: orNull(asTimestamp),
  startSystime: orNull(asSystime),
  endSystime: orNull(asSystime),
})
/** Energy and system times are decimal texts, as they may outgrow a number. */
export type ControllerEnergyReading = ReturnType<typeof asEnergy>

const asRootReport = recordOf({
  softwareVersionString: attributeOf(checked(asVisibleText, (version) => version.length <= 64)),
  rssiDbm: attributeOf(wholeNumber(-120, 0)),
  carrierDetect: attributeOf(asBoolean),
  rmsVoltageMv: attributeOf(asMeter),
  rmsCurrentMa: attributeOf(asMeter),
  activePowerMw: attributeOf(asMeter),
  apparentPowerMva: attributeOf(asMeter),
  powerFactor: attributeOf(wholeNumber(-10_000, 10_000)),
  frequencyMilliHz: attributeOf(wholeNumber(0, 1_000_000)),
  cumulativeEnergyImported: attributeOf(asEnergy),
})
export type ControllerRootReport = ReturnType<typeof asRootReport>

/** A controller reports its outputs, in their order, and perhaps its telemetry. */
const asControllerReport = recordOf({
  stateVersion: orNull(asCount),
  outputs: checked(
    listOf(asOutputReport),
    (outputs) =>
      outputs.length === controllerOutputIds.length &&
      outputs.every(({ outputId }, index) => outputId === controllerOutputIds[index]),
  ),
  light: oneOf(null),
  root: ifPresent(asRootReport),
})

/** A lamp reports its light and no output. */
const asLampReport = recordOf({
  stateVersion: orNull(asCount),
  outputs: checked(listOf(asOutputReport), (outputs) => outputs.length === 0),
  light: asLightReport,
  /** Only controllers have telemetry. */
  root: () => undefined,
})

export type ControllerReportedState = ReturnType<typeof asControllerReport | typeof asLampReport>

export const asReportedState = (value: unknown): ControllerReportedState =>
  asRecord(value).light === null ? asControllerReport(value) : asLampReport(value)

/** Whether a device of this kind reports such a state: only some lamps know colours. */
export function reportFits({ light }: ControllerReportedState, kind: ControllerProductKind): boolean {
  if (light === null) return kind === 'multi-channel-controller'
  const { hue, saturation, colorMode } = light
  const hasColor = hue.value !== null || saturation.value !== null || colorMode.value === 'rgb'
  return kind === 'rgbtw-light' || (kind === 'tw-light' && !hasColor)
}
