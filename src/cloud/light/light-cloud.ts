import type {
  LightStripColor,
  LightStripPresetParameters,
  LightStripRecipe,
  StripMusicConfig,
} from '../../domain/light'
import type { PlainRecord } from '../../domain/plain-values'
import {
  asBoolean,
  asChoice,
  asRecord,
  asString,
  asText,
  demand,
  ifPresent,
  orNull,
} from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import { mapLightControlState, type StripCompatibility } from './light-control-state'
import { lightFunction, type StripRequest } from './light-function'
import {
  mapRecipeReadState,
  mapStripReports,
  type ReportedPower,
  type StripRecipeReadState,
  type StripReports,
} from './light-reports'
import { createLightSchedulesApi } from './light-schedules'

/** The strip carries a command out later: `getCommandStatus` tells how it ended. */
export type LightCommandAccepted = { commandExecutionId: string; status: 'accepted' }

export type LightCommandStatus = StripReports & {
  commandExecutionId: string
  status: 'pending' | 'succeeded' | 'failed' | 'cancelled' | 'ambiguous'
  /** The state of the cloud's link to the strip, in the cloud's words. */
  connectorStatus: string
  reportedPower: ReportedPower
}

/**
 * What a strip answered to a query. Members beyond these come as the cloud sent them, unchecked:
 * `membership` (groupId, sceneIds), `scene` (ref and more) and `errorCode`.
 */
export type StripQueryResult = PlainRecord & {
  commandExecutionId: string
  status: 'pending' | 'succeeded' | 'failed' | 'unknown'
  kind: 'membership' | 'scene' | 'recipe' | null
  recipeState?: StripRecipeReadState
}

/** A scene stored on the strip. */
export type StripSceneRef = { groupId: number; sceneId: number }

/** The saved effect that a command's content came from. */
export type StripSourceEffect = { id: string; revision: number }

export type PaintSegmentsRequest = StripRequest & {
  ranges: { startIndex: number; segmentCount: number; color: LightStripColor }[]
  compatibility?: StripCompatibility
  sourceEffect?: StripSourceEffect | null
}

export type ApplyPresetRequest = StripRequest & {
  key: string
  catalogRevision: string
  parameters: LightStripPresetParameters
}

export type ApplyRecipeRequest = StripRequest & {
  recipe: LightStripRecipe
  compatibility: StripCompatibility
  sourceEffect?: StripSourceEffect
}

type StripQuery<Operation extends string> = StripRequest & { operation: Operation }

export type LightCloudApi = ReturnType<typeof createLightCloudApi>

/** Commands one light strip through the cloud and reads the cloud's view of it. */
export function createLightCloudApi(invokeCommand: EdgeInvoker, invokeSchedule?: EdgeInvoker) {
  const ask = lightFunction('light-command-v1', invokeCommand)
  const command = (body: PlainRecord) => ask(body, mapAccepted)

  return {
    setPower: ({ yardId, deviceId, requestId, on }: StripRequest & { on: boolean }) =>
      command({ yardId, deviceId, operation: 'setPower', parameters: { on }, requestId }),

    /** `brightness` in percent. */
    setBrightness: ({ yardId, deviceId, requestId, brightness }: StripRequest & { brightness: number }) =>
      command({ yardId, deviceId, operation: 'setBrightness', parameters: { brightness }, requestId }),

    setGlobalColor: ({ yardId, deviceId, requestId, color }: StripRequest & { color: LightStripColor }) =>
      command({ yardId, deviceId, operation: 'setGlobalColor', parameters: { color }, requestId }),

    // Members that are undefined aren't sent.
    paintSegments: ({
      yardId,
      deviceId,
      requestId,
      ranges,
      compatibility,
      sourceEffect,
    }: PaintSegmentsRequest) =>
      command({
        yardId,
        deviceId,
        operation: 'paintSegments',
        compatibility,
        sourceEffect: sourceEffect ?? undefined,
        parameters: { ranges },
        requestId,
      }),

    applyPreset: ({ yardId, deviceId, requestId, key, catalogRevision, parameters }: ApplyPresetRequest) =>
      command({
        yardId,
        deviceId,
        requestId,
        operation: 'applyPreset',
        key,
        catalogRevision,
        parameters,
      }),

    stopColorShow: ({ yardId, deviceId, requestId }: StripRequest) =>
      command({ yardId, deviceId, requestId, operation: 'stopColorShow' }),

    configureMusic: ({
      yardId,
      deviceId,
      requestId,
      configuration,
    }: StripRequest & { configuration: StripMusicConfig }) =>
      command({ yardId, deviceId, requestId, operation: 'configureMusic', configuration }),

    applyRecipe: (request: ApplyRecipeRequest) => command({ ...request, operation: 'applyRecipe' }),

    // The strip answers queries later too: `getStripQueryResult` gives what it said.
    refreshStripRecipe: (request: StripQuery<'refreshStripRecipe'>) => command(request),
    querySceneMembership: (request: StripQuery<'querySceneMembership'> & { groupId: number }) =>
      command(request),
    queryScene: (request: StripQuery<'queryScene'> & { scene: StripSceneRef }) => command(request),

    getStripQueryResult: (request: StripQuery<'getStripQueryResult'> & { commandExecutionId: string }) =>
      ask(request, (answer) => mapQueryResult(answer, request.commandExecutionId)),

    getControlState: ({
      yardId,
      deviceId,
      requestId,
      contractRevision,
    }: StripRequest & { contractRevision?: string }) =>
      ask(
        { yardId, deviceId, operation: 'getControlState', contractRevision, requestId },
        mapLightControlState,
      ),

    getCommandStatus: ({
      commandExecutionId,
      requestId,
    }: {
      commandExecutionId: string
      requestId: string
    }) => ask({ operation: 'getStatus', commandExecutionId, requestId }, mapCommandStatus),

    ...createLightSchedulesApi(invokeSchedule),
  }
}

function mapAccepted(answer: unknown): LightCommandAccepted {
  const { commandExecutionId, status } = asRecord(answer)
  return {
    commandExecutionId: asText(commandExecutionId),
    status: asChoice(status, ['accepted']),
  }
}

function mapCommandStatus(answer: unknown): LightCommandStatus {
  const command = asRecord(answer)
  const power = asRecord(command.reportedPower)
  return {
    commandExecutionId: asText(command.commandExecutionId),
    status: asChoice(command.status, ['pending', 'succeeded', 'failed', 'cancelled', 'ambiguous']),
    connectorStatus: asText(command.connectorStatus),
    reportedPower: {
      on: orNull(power.on, asBoolean),
      stateVersion: orNull(power.stateVersion, asNumber),
      observedAt: orNull(power.observedAt, asString),
    },
    ...mapStripReports(command),
  }
}

function mapQueryResult(answer: unknown, commandExecutionId: string): StripQueryResult {
  const result = asRecord(answer)
  demand(result.commandExecutionId === commandExecutionId)
  return {
    ...result,
    commandExecutionId,
    status: asChoice(result.status, ['pending', 'succeeded', 'failed', 'unknown']),
    kind: orNull(result.kind, (kind) => asChoice(kind, ['membership', 'scene', 'recipe'])),
    ...ifPresent(result, 'recipeState', mapRecipeReadState),
  }
}

function asNumber(value: unknown): number {
  demand(typeof value === 'number')
  return value
}
