// What a light strip last reported about itself, as the cloud passes it on.

import { type LightStripRecipe, validateLightStripRecipe } from '../../domain/light'
import type { PlainRecord } from '../../domain/plain-values'
import { isDateTimeText } from '../../domain/text-forms'
import {
  asBoolean,
  asChoice,
  asCount,
  asRecord,
  asText,
  demand,
  ifPresent,
  orNothing,
  orNull,
  wholeNumber,
} from '../requests/answer'

export type ReportedPower = { on: boolean | null; stateVersion: number | null; observedAt: string | null }

const cloudColorModes = ['hueSaturation', 'colorTemperature'] as const

export type CloudColorMode = (typeof cloudColorModes)[number]

type ReportedAttribute<Value> = { value: Value | null; observedAt: string | null }

export type ReportedLight = {
  stateVersion: number | null
  /** Level, hue and saturation run from 0 to 254. */
  level: ReportedAttribute<number>
  hue: ReportedAttribute<number>
  saturation: ReportedAttribute<number>
  colorTemperatureMireds: ReportedAttribute<number>
  colorMode: ReportedAttribute<CloudColorMode>
}

export type ColorShowReport = {
  /** Only a show with a known endpoint can be stopped. */
  stopAvailable: boolean
  endpointId: string | null
  active: boolean | null
  observedAt: string | null
  stateVersion: number | null
}

const musicSources = ['device', 'phone'] as const

export type PresetReport = {
  endpointId: string
  profileRevision: string
  stateVersion: number | null
  active: boolean | null
  fingerprint: string | null
  /** Where music is heard. */
  inputSource?: (typeof musicSources)[number] | null
  observedAt: {
    active: string | null
    loop: string | null
    sequence: string | null
    target: string | null
  }
}

export type RecipeReport = {
  fingerprint: string | null
  active: boolean | null
  profileRevision: string | null
  endpointId: string | null
  observedAt: string | null
  stateVersion: number | null
}

/** A recipe read back from the strip. */
export type StripRecipeReadState = { reason: string | null; snapshot: PlainRecord | null } & (
  | { status: 'editable'; recipe: LightStripRecipe }
  | { status: 'read-only' | 'unavailable'; recipe: null }
)

/** The reports that come both with a command's status and with the control state. */
export type StripReports = {
  recipeReport?: RecipeReport
  presetReport?: PresetReport | null
  colorShow?: ColorShowReport
  reportedLight?: ReportedLight
}

export function mapStripReports(answer: PlainRecord): StripReports {
  return {
    ...ifPresent(answer, 'recipeReport', mapRecipeReport),
    ...ifPresent(answer, 'presetReport', (report) => orNull(report, mapPresetReport)),
    ...ifPresent(answer, 'colorShow', mapColorShowReport),
    ...ifPresent(answer, 'reportedLight', mapReportedLight),
  }
}

export function mapRecipeReadState(answer: unknown): StripRecipeReadState {
  const state = asRecord(answer)
  const details = {
    reason: orNothing(state.reason, asText),
    snapshot: orNull(state.snapshot, asRecord),
  }
  const status = asChoice(state.status, ['editable', 'read-only', 'unavailable'])
  if (status === 'editable') return { status, recipe: asRecipe(state.recipe), ...details }
  demand(state.recipe === null)
  return { status, recipe: null, ...details }
}

function asRecipe(value: unknown): LightStripRecipe {
  demand(validateLightStripRecipe(value) === null)
  return value as LightStripRecipe
}

function mapRecipeReport(answer: unknown): RecipeReport {
  const report = asRecord(answer)
  return {
    fingerprint: orNothing(report.fingerprint, asText),
    active: orNothing(report.active, asBoolean),
    profileRevision: orNothing(report.profileRevision, asText),
    endpointId: orNothing(report.endpointId, asText),
    observedAt: orNothing(report.observedAt, asText),
    stateVersion: orNothing(report.stateVersion, asCount),
  }
}

function mapPresetReport(answer: unknown): PresetReport {
  const report = asRecord(answer)
  const fingerprint = orNothing(report.fingerprint, asText)
  demand(fingerprint === null || fingerprint.length <= 4_096)
  const observedAt = asRecord(report.observedAt)
  return {
    endpointId: asText(report.endpointId),
    profileRevision: asText(report.profileRevision),
    stateVersion: orNothing(report.stateVersion, asCount),
    active: orNothing(report.active, asBoolean),
    fingerprint,
    ...ifPresent(report, 'inputSource', (source) => orNull(source, (value) => asChoice(value, musicSources))),
    observedAt: {
      active: orNothing(observedAt.active, asDateTime),
      loop: orNothing(observedAt.loop, asDateTime),
      sequence: orNothing(observedAt.sequence, asDateTime),
      target: orNothing(observedAt.target, asDateTime),
    },
  }
}

function mapColorShowReport(answer: unknown): ColorShowReport {
  const report = asRecord(answer)
  const stopAvailable = asBoolean(report.stopAvailable)
  const endpointId = orNothing(report.endpointId, asText)
  demand(!stopAvailable || endpointId !== null)
  return {
    stopAvailable,
    endpointId,
    active: orNothing(report.active, asBoolean),
    observedAt: orNothing(report.observedAt, asDateTime),
    stateVersion: orNothing(report.stateVersion, asCount),
  }
}

function mapReportedLight(answer: unknown): ReportedLight {
  const light = asRecord(answer)
  const asLevel = wholeNumber(0, 254)
  return {
    stateVersion: orNothing(light.stateVersion, asCount),
    level: mapAttribute(light.level, asLevel),
    hue: mapAttribute(light.hue, asLevel),
    saturation: mapAttribute(light.saturation, asLevel),
    colorTemperatureMireds: mapAttribute(light.colorTemperatureMireds, wholeNumber(1, 65_279)),
    colorMode: mapAttribute(light.colorMode, asColorMode),
  }
}

function mapAttribute<Value>(answer: unknown, read: (value: unknown) => Value): ReportedAttribute<Value> {
  const { value, observedAt } = asRecord(answer)
  return { value: orNull(value, read), observedAt: orNothing(observedAt, asDateTime) }
}

export const asColorMode = (value: unknown) => asChoice(value, cloudColorModes)

function asDateTime(value: unknown): string {
  demand(isDateTimeText(value))
  return value
}
