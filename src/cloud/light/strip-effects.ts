// The library of effects that a yard's members have saved.

import type { StripEffectDesign, StripEffectRecord } from '../../domain'
import {
  asRecord,
  asRevision,
  asString,
  asText,
  asYardRecords,
  demand,
  orNothing,
  orNull,
  readAnswer,
  wholeNumber,
} from '../requests/answer'
import { checkedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'

/**
 * Lacks the yard, which `save` asks for in addition.
 */
export type StripEffectSaveRequest = {
  /** Null for a new effect: the cloud gives it an id. */
  id: string | null
  expectedRevision: number | null
  name: string
  content: StripEffectDesign
  profileRevision: string | null
  activeSegmentCount: number | null
  requestId: string
}

export function createStripEffectsApi(invoke: EdgeInvoker) {
  // `invalidEffect` is a constant declared further down. That works because this line runs when
  // the api is created, after the module has loaded.
  const call = checkedCall(invoke, invalidEffect)

  return {
    // One bad record, or one of another yard, rejects the whole list.
    list: (request: { yardId: string; requestId: string }): Promise<StripEffectRecord[]> =>
      call({ ...request, operation: 'list' }, (answer) =>
        asYardRecords(answer, request.yardId, (effect) => mapStripEffect(effect, request.yardId)),
      ),

    get: (request: {
      yardId: string
      id: string
      requestId: string
      revision?: number
    }): Promise<StripEffectRecord> =>
      call({ ...request, operation: 'get' }, (answer) => {
        const effect = mapStripEffect(answer, request.yardId)
        demand(effect.id === request.id)
        // Without a revision in the request, whichever one the cloud gives is taken; with revision
        // 4, an answer of 5 is refused.
        demand(request.revision === undefined || effect.revision === request.revision)
        return effect
      }),

    save: (request: StripEffectSaveRequest & { yardId: string }): Promise<StripEffectRecord> =>
      call({ ...request, operation: 'save' }, (answer) => mapStripEffect(answer, request.yardId)),

    remove: (request: {
      yardId: string
      id: string
      expectedRevision: number
      requestId: string
    }): Promise<void> =>
      call({ ...request, operation: 'delete' }, (answer) => {
        // Read as a bare record, because a deletion answers with these members and not with an
        // effect.
        const { id, deleted, revision } = asRecord(answer)
        // The deletion is a revision of its own.
        demand(id === request.id && deleted === true && revision === request.expectedRevision + 1)
      }),
  }
}

const invalidEffect = 'Invalid effect response'

/**
 * Each has to be non-empty text. The two times are among them, so their format isn't checked.
 */
const textMembers = [
  'id',
  'name',
  'contentHash',
  'abiRevision',
  'compilerRevision',
  'catalogRevision',
  'createdBy',
  'updatedBy',
  'createdAt',
  'updatedAt',
] as const

/** Gives the record back as it came. Its content stays unchecked, so that an effect of a newer app can be listed. */
export function mapStripEffect(answer: unknown, yardId: string): StripEffectRecord {
  // Wraps its own failures, so that it gives the same error when used outside `call`; inside, the
  // outer wrapper keeps the details.
  return readAnswer(invalidEffect, () => {
    const effect = asRecord(answer)
    // The readers' results are dropped here and below: they are called only to throw.
    for (const member of textMembers) asText(effect[member])
    demand(effect.yardId === yardId)
    asRevision(effect.revision)
    // Asks whether `content` is there, not what it is: null passes, a missing member doesn't.
    demand(Number.isInteger(effect.schemaVersion) && Object.hasOwn(effect, 'content'))
    // `profileRevision` must be present and may be null or empty, whereas the segment count on the
    // next line may be missing altogether.
    orNull(asString)(effect.profileRevision)
    orNothing(wholeNumber(1, 65_535))(effect.activeSegmentCount)
    // The same object goes out, unknown members included, so the cast promises more about
    // `content` than was checked.
    return effect as StripEffectRecord
  })
}
