/*
 * Sends commands and queries for one light strip to a single edge function and checks each answer
 * before it reaches the caller. A command resolves as soon as the cloud has accepted it, with an
 * execution id. The caller passes that id to `getCommandStatus` for a command, or to
 * `getStripQueryResult` for a query, to learn the outcome. An answer that fails its reader ends
 * the call with the same error for every operation. The schedule methods are built elsewhere from
 * their own invoker and merged into the same object.
 */
import type {
  LightStripColor,
  LightStripPresetParameters,
  LightStripRecipe,
  PlainRecord,
  StripCompatibility,
  StripMusicConfig,
  StripSourceEffect,
} from '../../domain'
import {
  asBoolean,
  asString,
  asText,
  demand,
  ifPresent,
  oneOf,
  orNull,
  passing,
  recordOf,
  withAllMembers,
} from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import { asLightControlState } from './light-control-state'
import { lightFunction, type StripRequest } from './light-function'
import { asRecipeReadState, stripReports } from './light-reports'
import { createLightSchedulesApi } from './light-schedules'

/**
 * Any status but `accepted` fails the read, so a caller that gets a value knows that the cloud
 * took the command. Further members of the answer are dropped.
 */
const asAccepted = recordOf({ commandExecutionId: asText, status: oneOf('accepted') })
/** The strip carries a command out later: `getCommandStatus` tells how it ended. */
export type LightCommandAccepted = ReturnType<typeof asAccepted>

/**
 * Takes fractions too: a `stateVersion` of 1.5 passes in a command status, while the reader of the
 * control state refuses it.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number'

/**
 * The members of `reportedPower` may be null but must be there: an answer without `observedAt` is
 * refused. The spread reports add the optional parts that the control state has as well.
 */
const asCommandStatus = recordOf({
  commandExecutionId: asText,
  status: oneOf('pending', 'succeeded', 'failed', 'cancelled', 'ambiguous'),
  /** The state of the cloud's link to the strip, in the cloud's words. */
  connectorStatus: asText,
  reportedPower: recordOf({
    on: orNull(asBoolean),
    stateVersion: orNull(passing(isNumber)),
    observedAt: orNull(asString),
  }),
  ...stripReports,
})
export type LightCommandStatus = ReturnType<typeof asCommandStatus>

/**
 * Checks the four members below and keeps the rest of the answer as it came. `kind` must be
 * present even when it is null, whereas `recipeState` may be missing but not null.
 */
const asQueryResult = withAllMembers(
  recordOf({
    commandExecutionId: asText,
    status: oneOf('pending', 'succeeded', 'failed', 'unknown'),
    kind: orNull(oneOf('membership', 'scene', 'recipe')),
    recipeState: ifPresent(asRecipeReadState),
  }),
)

/**
 * What a strip answered to a query. Members beyond these come as the cloud sent them, unchecked:
 * `membership` (groupId, sceneIds), `scene` (ref and more) and `errorCode`.
 */
export type StripQueryResult = PlainRecord & ReturnType<typeof asQueryResult>

/** A scene stored on the strip. */
export type StripSceneRef = { groupId: number; sceneId: number }

/**
 * A `sourceEffect` of null means the same as leaving it out, because `paintSegments` turns null
 * into undefined before sending.
 */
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

/**
 * `compatibility` is required here, unlike in a paint request. `sourceEffect` doesn't allow null,
 * since `applyRecipe` passes the request on without converting it.
 */
export type ApplyRecipeRequest = StripRequest & {
  recipe: LightStripRecipe
  compatibility: StripCompatibility
  sourceEffect?: StripSourceEffect
}

/**
 * The caller names the operation in the request itself, and the literal type ties it to the
 * method. That lets the query methods send the request as it is.
 */
type StripQuery<Operation extends string> = StripRequest & { operation: Operation }

/**
 * Derived from what the factory returns, so a method added there becomes part of this type without
 * a second declaration.
 */
export type LightCloudApi = ReturnType<typeof createLightCloudApi>

/** Commands one light strip through the cloud and reads the cloud's view of it. */
export function createLightCloudApi(invokeCommand: EdgeInvoker, invokeSchedule?: EdgeInvoker) {
  // Readers run inside this wrapper, so whatever they throw turns into the invalid-response error.
  // A failure of the invoker itself happens outside that conversion and reaches the caller
  // unchanged.
  const ask = lightFunction('light-command-v1', invokeCommand)
  const command = (body: PlainRecord) => ask(body, asAccepted)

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

    // `key`, `catalogRevision` and `parameters` are top-level members of the body here. In
    // `setPower` and its like, `parameters` wraps the command's own values instead.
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

    // The operation comes after the spread, so it wins over a member of that name in the request.
    // Other members that the request object happens to have at run time are sent along.
    applyRecipe: (request: ApplyRecipeRequest) => command({ ...request, operation: 'applyRecipe' }),

    // The strip answers queries later too: `getStripQueryResult` gives what it said.
    refreshStripRecipe: (request: StripQuery<'refreshStripRecipe'>) => command(request),
    querySceneMembership: (request: StripQuery<'querySceneMembership'> & { groupId: number }) =>
      command(request),
    queryScene: (request: StripQuery<'queryScene'> & { scene: StripSceneRef }) => command(request),

    // The execution id is compared inside the reader, so a mismatch gives the same error as a
    // malformed answer: asking for `execution-1` and getting `execution-2` rejects the call.
    // `pending` and `failed` are ordinary results that the caller has to tell apart by `status`.
    getStripQueryResult: (request: StripQuery<'getStripQueryResult'> & { commandExecutionId: string }) =>
      ask(request, (answer) => {
        const result = asQueryResult(answer)
        demand(result.commandExecutionId === request.commandExecutionId)
        return result
      }),

    // `contractRevision` goes into the body as undefined when the caller names none, and is then
    // not sent.
    getControlState: ({
      yardId,
      deviceId,
      requestId,
      contractRevision,
    }: StripRequest & { contractRevision?: string }) =>
      ask(
        { yardId, deviceId, operation: 'getControlState', contractRevision, requestId },
        asLightControlState,
      ),

    // The body holds no yard or device, as the execution id alone says which command is meant.
    getCommandStatus: ({
      commandExecutionId,
      requestId,
    }: {
      commandExecutionId: string
      requestId: string
    }) => ask({ operation: 'getStatus', commandExecutionId, requestId }, asCommandStatus),

    ...createLightSchedulesApi(invokeSchedule),
  }
}
