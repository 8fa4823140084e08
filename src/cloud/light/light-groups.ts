/*
 * Turns calls about light strip groups into requests to one backend function and checks what comes
 * back. Every method sends a body with its own `action` through the shared `call`, where a reader
 * first settles the shape of the answer. Then `demand` compares the answer with the request, so
 * that a reply about another yard, group or run rejects the promise. Changes and commands carry
 * the revision that the caller knows; nothing is kept here between calls.
 */
import type { LightStripColor, LightStripPresetParameters } from '../../domain'
import { asGroupRun, type CloudLightGroupRun } from '../garden/runs'
import {
  asBoolean,
  asRecord,
  asRevision,
  asText,
  asYardRecords,
  checked,
  demand,
  distinctListOf,
  orNull,
  recordOf,
} from '../requests/answer'
import { checkedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'

/**
 * An empty `memberIds` fails the whole answer, since a group without strips has nothing to
 * command.
 */
const asGroup = recordOf({
  id: asText,
  yardId: asText,
  name: asText,
  areaId: orNull(asText),
  /** Cloud device ids. */
  memberIds: checked(distinctListOf(asText), (ids) => ids.length > 0),
  homeVisible: asBoolean,
  revision: asRevision,
})
/** Light strips of a yard that are commanded as one. */
export type CloudLightGroup = ReturnType<typeof asGroup>

export type LightGroupIntent =
  | { operation: 'setPower'; on: boolean }
  | { operation: 'setBrightness'; brightness: number }
  | { operation: 'setGlobalColor'; color: LightStripColor }
  | ({ operation: 'applyPreset'; key: string; catalogRevision: string; customColor?: string } & Pick<
      LightStripPresetParameters,
      'speed' | 'intensity' | 'direction'
    >)
  | { operation: 'stopColorShow' }

export type LightGroupSaveRequest = {
  yardId: string
  requestId: string
  /** Null for a new group, which comes with an id made by the app. */
  expectedRevision: number | null
  /**
   * `yardId` travels beside the group and the revision as `expectedRevision`, so neither is
   * repeated inside it.
   */
  group: Omit<CloudLightGroup, 'yardId' | 'revision'>
}

export type LightGroupRequest = {
  yardId: string
  groupId: string
  requestId: string
  expectedRevision: number
}

export type LightGroupStatusRequest = {
  yardId: string
  groupId: string
  requestId: string
  /** The request id that started the run; null for the latest run. */
  runRequestId: string | null
}

export function createLightGroupsApi(invoke: EdgeInvoker) {
  const call = checkedCall(invoke, 'Invalid light group response')

  return {
    list: ({ yardId, requestId }: { yardId: string; requestId: string }): Promise<CloudLightGroup[]> =>
      call({ action: 'list', yardId, requestId }, (answer) => asYardRecords(answer, yardId, asGroup)),

    save({ yardId, requestId, expectedRevision, group }: LightGroupSaveRequest): Promise<CloudLightGroup> {
      // Picked one by one, because a caller may pass a full `CloudLightGroup`, whose `yardId` and
      // `revision` must not travel inside `group`.
      const { id, name, areaId, memberIds, homeVisible } = group
      const body = {
        action: 'save',
        yardId,
        requestId,
        expectedRevision,
        group: { id, name, areaId, memberIds, homeVisible },
      }
      return call(body, (answer) => {
        const saved = asGroup(answer)
        // Holds for a new group too, as its id was made before the call.
        demand(saved.id === id && saved.yardId === yardId)
        return saved
      })
    },

    remove: ({ yardId, groupId, requestId, expectedRevision }: LightGroupRequest): Promise<void> =>
      call({ action: 'remove', yardId, groupId, requestId, expectedRevision }, (answer) => {
        const { id, deleted } = asRecord(answer)
        demand(id === groupId && deleted === true)
      }),

    control: ({
      yardId,
      groupId,
      requestId,
      expectedRevision,
      intent,
    }: LightGroupRequest & { intent: LightGroupIntent }): Promise<CloudLightGroupRun> =>
      call({ action: 'control', yardId, groupId, requestId, expectedRevision, intent }, (answer) => {
        const run = asGroupRun(answer)
        // The run must name the revision that was sent: with `expectedRevision` 3, a run of
        // revision 4 is refused.
        demand(run.requestId === requestId && run.revision === expectedRevision)
        demand(run.groupId === groupId && run.yardId === yardId)
        return run
      }),

    /** Null when there was no such run. */
    status: ({
      yardId,
      groupId,
      requestId,
      runRequestId,
    }: LightGroupStatusRequest): Promise<CloudLightGroupRun | null> =>
      call({ action: 'status', yardId, groupId, requestId, runRequestId }, (answer) => {
        // Must come before `asGroupRun`, which reads a run and not null.
        if (answer === null) return null
        const run = asGroupRun(answer)
        demand(run.yardId === yardId && run.groupId === groupId)
        // `requestId` names this question and not the run, so only `runRequestId` is compared;
        // when it is null, whichever run of the group came is accepted.
        demand(runRequestId === null || run.requestId === runRequestId)
        return run
      }),
  }
}
