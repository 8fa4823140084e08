// The cloud's view of what one light strip can do now. A part that the answer lacks is missing here too.

import {
  lightStripPresetCatalog,
  lightStripPresetCatalogRevision,
  lightStripReferenceRevision,
} from '../../domain/light'
import {
  asBoolean,
  asChoice,
  asCount,
  asList,
  asRecord,
  asText,
  demand,
  demandDistinct,
  ifPresent,
  orNothing,
  orNull,
  wholeNumber,
} from '../requests/answer'
import {
  asColorMode,
  type CloudColorMode,
  mapRecipeReadState,
  mapStripReports,
  type ReportedPower,
  type StripRecipeReadState,
  type StripReports,
} from './light-reports'

export type LightControlState = StripReports & {
  reportedPower: ReportedPower
  segmentControl: StripSegmentControl
  supportedColorModes: CloudColorMode[]
  deviceInformation?: StripDeviceInformation
  debugMode?: boolean
  /** What segment paints are checked against. */
  segmentCompatibility?: StripCompatibility
  recipeState?: StripRecipeReadState
  recipeControl?: StripRecipeControl
  sceneQueryControl?: StripSceneQueryControl
  musicControl?: { available: boolean; abiRevision: string | null }
  presetControl?: StripPresetControl
  standardControl?: StripStandardControl
}

const unavailableReasons = ['feature_unavailable', 'reported_state_unavailable'] as const

type StripSegmentControl =
  | { available: true; activeSegmentCount: number; unavailableReason: null }
  | {
      available: false
      activeSegmentCount: number | null
      unavailableReason: (typeof unavailableReasons)[number]
    }

type StripDeviceInformation = {
  firmwareVersion: string | null
  serialNumber: string | null
  thingId: string
}

/** What a recipe or a painting was made for: it fits only a strip that reports the same. */
export type StripCompatibility = { profileRevision: string; activeSegmentCount: number | null }

type StripRecipeControl = {
  compatibility: StripCompatibility | null
  canExecute: boolean
  canReadRecipe: boolean
  doodleAvailable: boolean
  abiRevision: string | null
}

type StripSceneQueryControl = {
  available: boolean
  /** The scene groups that the strip can be asked about. */
  groups: number[]
}

/** No keys are available in a catalog that the app doesn't know. */
type StripPresetControl = { catalogRevision: string; availableKeys: string[] }

type StripStandardControl = {
  brightness: boolean
  hueSaturation: boolean
  colorTemperature: { minimumKelvin: number; maximumKelvin: number } | null
}

const asPositive = wholeNumber(1)

export function mapLightControlState(answer: unknown): LightControlState {
  const state = asRecord(answer)
  const { supportedColorModes = [] } = state
  return {
    reportedPower: mapReportedPower(state.reportedPower),
    segmentControl: mapSegmentControl(state.segmentControl),
    supportedColorModes: asList(supportedColorModes).map(asColorMode),
    ...ifPresent(state, 'deviceInformation', mapDeviceInformation),
    ...ifPresent(state, 'debugMode', asBoolean),
    ...ifPresent(state, 'segmentCompatibility', mapCompatibility),
    ...ifPresent(state, 'recipeState', mapRecipeReadState),
    ...ifPresent(state, 'recipeControl', mapRecipeControl),
    ...ifPresent(state, 'sceneQueryControl', mapSceneQueryControl),
    ...ifPresent(state, 'musicControl', mapMusicControl),
    ...ifPresent(state, 'presetControl', mapPresetControl),
    ...ifPresent(state, 'standardControl', mapStandardControl),
    ...mapStripReports(state),
  }
}

function mapReportedPower(answer: unknown): ReportedPower {
  const power = asRecord(answer)
  return {
    on: orNothing(power.on, asBoolean),
    stateVersion: orNothing(power.stateVersion, asCount),
    observedAt: orNothing(power.observedAt, asText),
  }
}

function mapSegmentControl(answer: unknown): StripSegmentControl {
  const control = asRecord(answer)
  const activeSegmentCount = orNothing(control.activeSegmentCount, asPositive)
  const unavailableReason = orNothing(control.unavailableReason, (reason) =>
    asChoice(reason, unavailableReasons),
  )
  if (asBoolean(control.available)) {
    demand(activeSegmentCount !== null && unavailableReason === null)
    return { available: true, activeSegmentCount, unavailableReason }
  }
  demand(unavailableReason !== null)
  return { available: false, activeSegmentCount, unavailableReason }
}

function mapDeviceInformation(answer: unknown): StripDeviceInformation {
  const information = asRecord(answer)
  return {
    firmwareVersion: orNothing(information.firmwareVersion, asText),
    serialNumber: orNothing(information.serialNumber, asText),
    thingId: asText(information.thingId),
  }
}

function mapCompatibility(answer: unknown): StripCompatibility {
  const { profileRevision, activeSegmentCount } = asRecord(answer)
  return {
    profileRevision: asText(profileRevision),
    activeSegmentCount: orNothing(activeSegmentCount, asPositive),
  }
}

function mapRecipeControl(answer: unknown): StripRecipeControl {
  const control = asRecord(answer)
  return {
    compatibility: orNull(control.compatibility, mapCompatibility),
    canExecute: asBoolean(control.canExecute),
    canReadRecipe: asBoolean(control.canReadRecipe),
    doodleAvailable: asBoolean(control.doodleAvailable),
    abiRevision: orNothing(control.abiRevision, asText),
  }
}

function mapSceneQueryControl(answer: unknown): StripSceneQueryControl {
  const control = asRecord(answer)
  const groups = asList(control.groups).map(wholeNumber(0, 65_279))
  demandDistinct(groups)
  return { available: asBoolean(control.available), groups }
}

function mapMusicControl(answer: unknown) {
  const { available, abiRevision } = asRecord(answer)
  return { available: asBoolean(available), abiRevision: orNothing(abiRevision, asText) }
}

function mapPresetControl(answer: unknown): StripPresetControl {
  const control = asRecord(answer)
  const catalogRevision = asText(control.catalogRevision)
  const keys = asList(control.availableKeys).map(asText)
  demand(keys.every((key) => lightStripPresetCatalog.has(key)))
  demandDistinct(keys)

  const isKnown =
    catalogRevision === lightStripPresetCatalogRevision || catalogRevision === lightStripReferenceRevision
  return { catalogRevision, availableKeys: isKnown ? keys : [] }
}

function mapStandardControl(answer: unknown): StripStandardControl {
  const control = asRecord(answer)
  return {
    brightness: asBoolean(control.brightness),
    hueSaturation: asBoolean(control.hueSaturation),
    colorTemperature: orNull(control.colorTemperature, mapKelvinRange),
  }
}

function mapKelvinRange(answer: unknown) {
  const range = asRecord(answer)
  const minimumKelvin = asPositive(range.minimumKelvin)
  return { minimumKelvin, maximumKelvin: wholeNumber(minimumKelvin)(range.maximumKelvin) }
}
