// Questions to a strip. The cloud accepts them at once, and the strip answers within seconds or not at all.

import type {
  LightCloudApi,
  LightCommandAccepted,
  StripQueryResult,
  StripRecipeReadState,
  StripSceneRef,
} from '../../cloud'
import { throwIfAborted } from '../../device-control'
import { GardenError, isPlainRecord, isWholeNumber, type PlainRecord } from '../../domain'

/** A transport may lack what an answer needs. */
export type StripQueryApi = Partial<
  Pick<LightCloudApi, 'refreshStripRecipe' | 'querySceneMembership' | 'queryScene' | 'getStripQueryResult'>
>

/** As the strip sent it. */
export type StoredStripScene = PlainRecord & {
  ref: StripSceneRef
  /** By this a schedule names the scene. */
  source: { commandExecutionId: string; hash: string }
}

export type StripSceneQueries = ReturnType<typeof createStripSceneQueries>

/**
 * Twenty polls with pauses of 250 ms make about 5 seconds of waiting, plus the time that the
 * requests take.
 */
const maxPolls = 20
const pollDelayMs = 250

/** `requestId` is asked before every request, and may end the query by throwing. */
export function createStripSceneQueries(light: StripQueryApi, requestId: () => string) {
  type Strip = { yardId: string; deviceId: string }

  // Sends the question, then asks for the result of the returned execution id until it is final.
  // Every request gets a request id of its own, the polls too. Ends with the successful result or
  // throws.
  async function answerTo(
    strip: Strip,
    signal: AbortSignal,
    ask: (request: Strip & { requestId: string }) => Promise<LightCommandAccepted>,
  ): Promise<StripQueryResult> {
    throwIfAborted(signal)
    const { commandExecutionId } = await ask({ ...strip, requestId: requestId() })
    const getStripQueryResult = offered(light.getStripQueryResult)
    for (let poll = 0; poll < maxPolls; poll += 1) {
      throwIfAborted(signal)
      const result = await getStripQueryResult({
        operation: 'getStripQueryResult',
        ...strip,
        commandExecutionId,
        requestId: requestId(),
      })
      // Checked again after the wait, so that an abort wins even over an answer that has just
      // arrived.
      throwIfAborted(signal)
      if (result.status === 'succeeded') return result
      // Any status other than succeeded and pending is final, and polling stops at once.
      if (result.status !== 'pending') throw new GardenError(errorCodeOf(result))
      await pause(pollDelayMs, signal)
    }
    // Still pending after the last poll: the strip may or may not have acted, so this isn't
    // reported as a plain failure.
    throw new GardenError('command_ambiguous')
  }

  return {
    async refresh(yardId: string, deviceId: string, signal: AbortSignal): Promise<StripRecipeReadState> {
      // Looked up before anything is sent, so a transport without this operation fails without a
      // request.
      const refreshStripRecipe = offered(light.refreshStripRecipe)
      const { recipeState } = await answerTo({ yardId, deviceId }, signal, (request) =>
        refreshStripRecipe({ operation: 'refreshStripRecipe', ...request }),
      )
      demandAnswer(recipeState !== undefined)
      return recipeState
    },

    /** The scenes of all groups, one group after the other. */
    async members(
      yardId: string,
      deviceId: string,
      groups: readonly number[],
      signal: AbortSignal,
    ): Promise<StripSceneRef[]> {
      const querySceneMembership = offered(light.querySceneMembership)
      const scenes: StripSceneRef[] = []
      // One group is asked after the other, each with its own round of polling, so the wait grows
      // with the number of groups. A failure in one group rejects the whole call. If group 2
      // answers 5, 0 and 7, the result gets scenes 5 and 7 of group 2.
      for (const groupId of groups) {
        const { membership } = await answerTo({ yardId, deviceId }, signal, (request) =>
          querySceneMembership({ operation: 'querySceneMembership', ...request, groupId }),
        )
        // An answer about another group would put its scenes under the wrong group id.
        demandAnswer(isPlainRecord(membership) && membership.groupId === groupId)
        const { sceneIds } = membership
        demandAnswer(Array.isArray(sceneIds) && sceneIds.every(isWholeNumber))
        // 0 stands for no scene.
        scenes.push(...sceneIds.filter((sceneId) => sceneId !== 0).map((sceneId) => ({ groupId, sceneId })))
      }
      return scenes
    },

    async read(
      yardId: string,
      deviceId: string,
      ref: StripSceneRef,
      signal: AbortSignal,
    ): Promise<StoredStripScene> {
      const queryScene = offered(light.queryScene)
      const { scene } = await answerTo({ yardId, deviceId }, signal, (request) =>
        queryScene({ operation: 'queryScene', ...request, scene: ref }),
      )
      demandAnswer(isPlainRecord(scene) && isPlainRecord(scene.ref))
      // Both ids must match, since the same scene id can occur in several groups.
      demandAnswer(scene.ref.groupId === ref.groupId && scene.ref.sceneId === ref.sceneId)
      return scene as StoredStripScene
    },
  }
}

function offered<Operation>(operation: Operation | undefined): Operation {
  if (operation) return operation
  throw new GardenError('cloud_feature_unavailable')
}

/**
 * As an assertion it also narrows the unknown parts of an answer, so the lines after it can use
 * them as records and number lists.
 */
function demandAnswer(claim: boolean): asserts claim {
  if (!claim) throw new GardenError('cloud_invalid_response')
}

/**
 * A missing, empty or non-text code falls back to the general one, so the error thrown always has
 * a code.
 */
const errorCodeOf = ({ errorCode }: StripQueryResult) =>
  typeof errorCode === 'string' && errorCode ? errorCode : 'cloud_control_unavailable'

/**
 * Rejects with command_cancelled as soon as the signal aborts. An already aborted signal fires no
 * further event, so the caller must check it just before, as the polling loop does.
 */
function pause(delayMs: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = () => {
      clearTimeout(timer)
      reject(new GardenError('command_cancelled'))
    }
    const timer = setTimeout(() => {
      // The same signal serves every pause of a query, so a listener left behind each time would
      // pile up.
      signal.removeEventListener('abort', stop)
      resolve()
    }, delayMs)
    signal.addEventListener('abort', stop, { once: true })
  })
}
