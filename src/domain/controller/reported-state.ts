// What controllers and child lamps report: outputs, light, and the controller's own telemetry.

import {
  demand,
  readBoolean,
  readCount,
  readDateTime,
  readDecimalInteger,
  readList,
  readNullable,
  readOneOf,
  readRecord,
  readVisibleText,
  wholeNumber,
} from './fields'
import { type ControllerOutputId, type ControllerProductKind, controllerOutputIds } from './products'

/** A value, null while it was never reported, with the time at which it was observed. */
export type ControllerAttribute<Value> = { value: Value | null; observedAt: string | null }

export type ControllerOutputReport = { outputId: ControllerOutputId; on: ControllerAttribute<boolean> }

/** Level, hue and saturation are on the device's scale of 0 to 254. */
export type ControllerLightReport = {
  on: ControllerAttribute<boolean>
  level: ControllerAttribute<number>
  hue: ControllerAttribute<number>
  saturation: ControllerAttribute<number>
  temperatureMireds: ControllerAttribute<number>
  colorMode: ControllerAttribute<'rgb' | 'cct'>
  effect: null
}

/** Energy and system times are decimal texts, as they may outgrow a number. */
export type ControllerEnergyReading = {
  energyMWh: string
  startTimestamp: number | null
  endTimestamp: number | null
  startSystime: string | null
  endSystime: string | null
}

export type ControllerRootReport = {
  softwareVersionString: ControllerAttribute<string>
  rssiDbm: ControllerAttribute<number>
  carrierDetect: ControllerAttribute<boolean>
  rmsVoltageMv: ControllerAttribute<string>
  rmsCurrentMa: ControllerAttribute<string>
  activePowerMw: ControllerAttribute<string>
  apparentPowerMva: ControllerAttribute<string>
  powerFactor: ControllerAttribute<number>
  frequencyMilliHz: ControllerAttribute<number>
  cumulativeEnergyImported: ControllerAttribute<ControllerEnergyReading>
}

/** A controller reports its three outputs and perhaps its telemetry, a lamp its light and no output. */
export type ControllerReportedState = {
  stateVersion: number | null
  outputs: ControllerOutputReport[]
  light: ControllerLightReport | null
  root?: ControllerRootReport
}

export function readReportedState(value: unknown, kind: ControllerProductKind): ControllerReportedState {
  const record = readRecord(value)
  const stateVersion = readNullable(record.stateVersion, readCount)
  const outputs = readList(record.outputs, readOutputReport)

  if (kind === 'multi-channel-controller') {
    demand(outputs.length === controllerOutputIds.length && record.light === null)
    const root = record.root === undefined ? {} : { root: readRootReport(record.root) }
    return { stateVersion, outputs, light: null, ...root }
  }

  demand(outputs.length === 0)
  const light = readLightReport(record.light)
  demand(kind !== 'tw-light' || !reportsColor(light))
  return { stateVersion, outputs, light }
}

function readOutputReport(value: unknown, index: number): ControllerOutputReport {
  const { outputId, on } = readRecord(value)
  const expectedId = controllerOutputIds[index]
  demand(expectedId !== undefined && outputId === expectedId)
  return { outputId: expectedId, on: readAttribute(on, readBoolean) }
}

function readLightReport(value: unknown): ControllerLightReport {
  const light = readRecord(value)
  demand(light.effect === null)
  return {
    on: readAttribute(light.on, readBoolean),
    level: readAttribute(light.level, wholeNumber(0, 254)),
    hue: readAttribute(light.hue, wholeNumber(0, 254)),
    saturation: readAttribute(light.saturation, wholeNumber(0, 254)),
    temperatureMireds: readAttribute(light.temperatureMireds, wholeNumber(1, 65_279)),
    colorMode: readAttribute(light.colorMode, (mode) => readOneOf(mode, ['rgb', 'cct'])),
    effect: null,
  }
}

function reportsColor({ hue, saturation, colorMode }: ControllerLightReport): boolean {
  return hue.value !== null || saturation.value !== null || colorMode.value === 'rgb'
}

const meterLimit = 1n << 62n
const systimeLimit = (1n << 64n) - 1n

function readRootReport(value: unknown): ControllerRootReport {
  const root = readRecord(value)
  return {
    softwareVersionString: readAttribute(root.softwareVersionString, readSoftwareVersion),
    rssiDbm: readAttribute(root.rssiDbm, wholeNumber(-120, 0)),
    carrierDetect: readAttribute(root.carrierDetect, readBoolean),
    rmsVoltageMv: readAttribute(root.rmsVoltageMv, readMeter),
    rmsCurrentMa: readAttribute(root.rmsCurrentMa, readMeter),
    activePowerMw: readAttribute(root.activePowerMw, readMeter),
    apparentPowerMva: readAttribute(root.apparentPowerMva, readMeter),
    powerFactor: readAttribute(root.powerFactor, wholeNumber(-10_000, 10_000)),
    frequencyMilliHz: readAttribute(root.frequencyMilliHz, wholeNumber(0, 1_000_000)),
    cumulativeEnergyImported: readAttribute(root.cumulativeEnergyImported, readEnergy),
  }
}

function readSoftwareVersion(value: unknown): string {
  const version = readVisibleText(value)
  demand(version.length <= 64)
  return version
}

const readMeter = (value: unknown) => readDecimalInteger(value, -meterLimit, meterLimit)

function readEnergy(value: unknown): ControllerEnergyReading {
  const energy = readRecord(value)
  const readTimestamp = wholeNumber(0, 0xffff_ffff)
  const readSystime = (systime: unknown) => readDecimalInteger(systime, 0n, systimeLimit)
  return {
    energyMWh: readDecimalInteger(energy.energyMWh, 0n, meterLimit),
    startTimestamp: readNullable(energy.startTimestamp, readTimestamp),
    endTimestamp: readNullable(energy.endTimestamp, readTimestamp),
    startSystime: readNullable(energy.startSystime, readSystime),
    endSystime: readNullable(energy.endSystime, readSystime),
  }
}

function readAttribute<Value>(
  attribute: unknown,
  read: (value: unknown) => Value,
): ControllerAttribute<Value> {
  const { value, observedAt } = readRecord(attribute)
  demand(value !== null || observedAt === null)
  return { value: readNullable(value, read), observedAt: readNullable(observedAt, readDateTime) }
}
