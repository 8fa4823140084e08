// The cloud doesn't report which colours or effect a lamp plays. So it is worked out from the commands that the
// lamp or its group has carried out.

import {
  type ControllerAction,
  type ControllerAttribute,
  type ControllerCommandTarget,
  type ControllerEffectRecipe,
  type ControllerLightingTarget,
  type ControllerLightReport,
  type ControllerOperation,
  type ControllerPreviewSettings,
  lightLevelToHue,
  lightLevelToPercent,
  lightMiredsToKelvin,
  parseControllerAction,
} from '../../../domain'
import type { ControllerActionKind } from '../control-gate'
import type { ControllerEndpoint, ControllerOutput } from '../multi-channel-controller'
import { controllerTargetKey } from '../target-key'

type LitTarget = ControllerCommandTarget | ControllerLightingTarget

const usualSpeed = 60

/** Percent, kelvin and degrees; null for what was never reported. */
type ControllerLightValues = {
  brightness: number | null
  kelvin: number | null
  hue: number | null
  saturation: number | null
}

export function controllerLightValues(
  light: ControllerLightReport | null | undefined,
): ControllerLightValues {
  const convert = (value: number | null | undefined, change: (value: number) => number) =>
    value === null || value === undefined ? null : change(value)
  return {
    brightness: convert(light?.level.value, (level) => Math.round(lightLevelToPercent(level))),
    kelvin: convert(light?.temperatureMireds.value, (mireds) => Math.round(lightMiredsToKelvin(mireds))),
    hue: convert(light?.hue.value, lightLevelToHue),
    saturation: convert(light?.saturation.value, lightLevelToPercent),
  }
}

/** What the controls of an editor start from. */
export type ControllerPreviewSelection = {
  brightness: number
  kelvin: number | null
  hue: number
  saturation: number
  speed: number
}

/** The report of the light, with what it was told since laid over it. A text names a lamp. */
export function controllerPreviewSelection(
  operations: readonly ControllerOperation[] | null | undefined,
  target: string | LitTarget,
  light: ControllerLightReport | null | undefined,
): ControllerPreviewSelection {
  const { brightness, kelvin, hue, saturation } = controllerLightValues(light)
  const lamp = typeof target === 'string' ? ({ kind: 'child', childDeviceId: target } as const) : target
  const selection = {
    brightness: brightness ?? 50,
    kelvin,
    hue: hue ?? 0,
    saturation: saturation ?? 100,
    speed: usualSpeed,
  }
  const played = succeededOperations(operations ?? [], lamp).sort(byClaim)
  for (const { action } of played) Object.assign(selection, selectedBy(action))
  return selection
}

/** The latest thing of this kind that the lamp was told and did; null when there is none. */
export function controllerLastExecutedAction(
  operations: readonly ControllerOperation[] | undefined,
  childDeviceId: string,
  kind: ControllerActionKind,
): ControllerAction | null {
  const executed = succeededOperations(operations ?? [], { kind: 'child', childDeviceId })
  const [latest] = executed
    .filter(({ action }) => action.kind === kind)
    .sort((one, other) => byClaim(other, one))
  return latest?.action ?? null
}

/** Whether a lamp is on: as it reported, or as it was told since, alone or in a group. Null while nobody knows. */
export function controllerLampPower(
  { id, cloud }: Pick<ControllerEndpoint, 'id' | 'cloud'>,
  operations: readonly ControllerOperation[] = [],
): boolean | null {
  const alone = succeededOperations(operations, { kind: 'child', childDeviceId: id })
  const inGroups = operations.filter(({ memberConfirmations = [] }) =>
    memberConfirmations.some(({ deviceId, confirmed }) => confirmed && deviceId === id),
  )
  return latestPower(cloud?.reported?.light?.on, [...alone, ...inGroups])
}

/** The same for an output. */
export const controllerOutputPower = (
  { id, on, observedAt = null }: ControllerOutput,
  operations: readonly ControllerOperation[] = [],
): boolean | null =>
  latestPower({ value: on, observedAt }, succeededOperations(operations, { kind: 'output', outputId: id }))

function latestPower(
  { value, observedAt }: ControllerAttribute<boolean> = { value: null, observedAt: null },
  carriedOut: readonly ControllerOperation[],
): boolean | null {
  const latest = carriedOut
    .filter(({ action }) => switchedBy(action) !== null)
    .sort(byClaim)
    .at(-1)
  // What was reported at an unknown time was just read.
  const isOutdated =
    observedAt === null ? value === null : latest && epochMs(latest.updatedAt) > epochMs(observedAt)
  return latest && isOutdated ? switchedBy(latest.action) : value
}

/** Answers overtake each other, so what was observed last counts, whichever tells of it. */
export const newestOutputs = (
  known: readonly ControllerOutput[],
  read: readonly ControllerOutput[],
): ControllerOutput[] =>
  read.map((output) => {
    const before = known.find(({ id }) => id === output.id)
    return before && isEarlier(output.observedAt, before.observedAt) ? before : output
  })

export const newestLamps = (
  known: readonly ControllerEndpoint[],
  read: readonly ControllerEndpoint[],
): ControllerEndpoint[] =>
  read.map((lamp) => {
    const { cloud } = lamp
    const reported = known.find(({ id }) => id === lamp.id)?.cloud?.reported
    const isOld = isEarlier(cloud?.reported?.light?.on.observedAt, reported?.light?.on.observedAt)
    return cloud && reported && isOld ? { ...lamp, cloud: { ...cloud, reported } } : lamp
  })

const isEarlier = (one: string | null | undefined, other: string | null | undefined): boolean =>
  Boolean(one && other && epochMs(one) < epochMs(other))

type ControllerLampState = {
  mode: string
  brightness: number
  speed?: number
  hue?: number
  saturation?: number
  kelvin?: number
}

/** One steady colour or white. Fails for a value that lamps can't show. */
export function controllerStaticPreview({
  mode,
  brightness,
  speed = usualSpeed,
  hue,
  saturation,
  kelvin = 0,
}: ControllerLampState): ControllerAction {
  const settings =
    mode === 'rgb'
      ? { mode: 'single', brightness, speed, colors: [{ hue, saturation }] }
      : { mode: 'cct', brightness, speed, kelvin }
  return parseControllerAction({ kind: 'preview', settings })
}

type OperationMoment = Pick<ControllerOperation, 'operationId' | 'createdAt'>

export type ControllerLightingMemory = {
  settings: ControllerPreviewSettings
  /** Whether all of the lighting is known, and not only, say, its brightness. */
  complete: boolean
  /** The last operation that changed the settings. */
  source?: OperationMoment
  /** Present when the effect was stopped after that. */
  stopped?: OperationMoment
}

export function restoreControllerLighting(
  operations: readonly ControllerOperation[],
  target: LitTarget,
  defaults: ControllerPreviewSettings,
): ControllerLightingMemory {
  const unknown: ControllerLightingMemory = { settings: copyPreviewSettings(defaults), complete: false }
  return succeededOperations(operations, target).sort(byCreation).reduce(remember, unknown)
}

export function copyPreviewSettings(
  settings: ControllerPreviewSettings | ControllerEffectRecipe,
): ControllerPreviewSettings {
  return settings.mode === 'cct'
    ? { ...settings }
    : { ...settings, colors: settings.colors.map((color) => ({ ...color })) }
}

function succeededOperations(
  operations: readonly ControllerOperation[],
  target: LitTarget,
): ControllerOperation[] {
  const key = controllerTargetKey(target)
  return operations.filter(
    (operation) =>
      operation.terminal &&
      operation.executionStatus === 'succeeded' &&
      controllerTargetKey(operation.target) === key,
  )
}

/** Null for what leaves the lamp on or off as it is. */
function switchedBy(action: ControllerAction): boolean | null {
  if (action.kind === 'power') return action.on
  return action.kind === 'preview' || action.kind === 'effect' ? true : null
}

function selectedBy(action: ControllerAction): Partial<ControllerPreviewSelection> {
  switch (action.kind) {
    case 'brightness':
      return { brightness: action.percent }
    case 'temperature':
      return { kelvin: action.kelvin }
    case 'color':
      return { hue: action.hue, saturation: action.saturation }
    case 'preview':
      return selectedBySettings(action.settings)
    case 'effect':
      return selectedBySettings(action.recipe)
    default:
      return {}
  }
}

function selectedBySettings(
  settings: ControllerPreviewSettings | ControllerEffectRecipe,
): Partial<ControllerPreviewSelection> {
  const { brightness, speed } = settings
  return {
    brightness,
    speed,
    ...(settings.mode === 'cct' ? { kelvin: settings.kelvin } : settings.colors[0]),
  }
}

function remember(
  memory: ControllerLightingMemory,
  { action, operationId, createdAt }: ControllerOperation,
): ControllerLightingMemory {
  if (action.kind === 'power') return memory
  const moment = { operationId, createdAt }
  if (action.kind === 'stop-effect') return { ...memory, stopped: moment }

  const isWhole = action.kind === 'preview' || action.kind === 'effect'
  return {
    settings: settingsAfter(memory.settings, action),
    complete: memory.complete || isWhole,
    source: moment,
  }
}

function settingsAfter(
  settings: ControllerPreviewSettings,
  action: Exclude<ControllerAction, { kind: 'power' | 'stop-effect' }>,
): ControllerPreviewSettings {
  const { brightness, speed } = settings
  switch (action.kind) {
    case 'preview':
      return copyPreviewSettings(action.settings)
    case 'effect':
      return copyPreviewSettings(action.recipe)
    case 'brightness':
      return { ...settings, brightness: action.percent }
    case 'temperature':
      return { mode: 'cct', brightness, speed, kelvin: action.kelvin }
    case 'color': {
      const { hue, saturation } = action
      return { mode: 'single', brightness, speed, colors: [{ hue, saturation }] }
    }
  }
}

const byClaim = (one: ControllerOperation, other: ControllerOperation) =>
  compareTexts(one.claimedAt, other.claimedAt)

function byCreation(one: ControllerOperation, other: ControllerOperation): number {
  return (
    epochMs(one.createdAt) - epochMs(other.createdAt) ||
    compareTexts(fraction(one.createdAt), fraction(other.createdAt)) ||
    compareTexts(one.operationId, other.operationId)
  )
}

/** By their characters, whatever the language of the phone. */
function compareTexts(one: string, other: string): number {
  if (one === other) return 0
  return one < other ? -1 : 1
}

/** The cloud writes microseconds, which not every engine reads. */
const epochMs = (time: string) => Date.parse(time.replace(/(\.\d{3})\d+/, '$1'))

const fraction = (time: string) => (/\.(\d+)/.exec(time)?.[1] ?? '').padEnd(9, '0')
