/*
 * Lists, reads, saves and deletes the light effects of a garden, all held in `world.effects`.
 * Handlers read the body into typed fields and then enter the yard, as guest to look and as user
 * to change. Saving and deleting run inside `once` and hand the stored effect and the caller's
 * revision to `expectRevision` before they replace the array. One revision of an effect is kept,
 * so an edit takes the place of the record before it.
 */
import { createHash, randomUUID } from 'node:crypto'
import {
  lightStripAbiRevision,
  lightStripReferenceRevision,
  type StripEffectDesign,
  type StripEffectRecord,
  stripEffectCompilerRevision,
  validateStripEffectDesign,
} from '../../../src/domain'
import { type Call, enterYard, expectRevision, once, oneOfSeveral } from '../call'
import { isoTime } from '../devices/devices'
import {
  anything,
  asName,
  asRevision,
  asUuid,
  asVisibleText,
  ifPresent,
  orNull,
  readFields,
  refuse,
  wholeNumber,
} from '../fields'
import { Refusal } from '../refusal'

export const lightEffects = oneOfSeveral('operation', {
  list(body, call) {
    const { yardId } = readFields(body, { operation: asVisibleText, yardId: asUuid, requestId: asUuid })
    enterYard(call, yardId, 'guest')
    return call.world.effects.filter((effect) => effect.yardId === yardId)
  },

  get(body, call) {
    const wanted = readFields(body, {
      operation: asVisibleText,
      yardId: asUuid,
      id: asUuid,
      requestId: asUuid,
      revision: ifPresent(asRevision),
    })
    enterYard(call, wanted.yardId, 'guest')
    const effect = findEffect(call, wanted.yardId, wanted.id)
    // Without a revision the current one is meant. With the effect at revision 4, asking for 4 or
    // for none returns it, while 3 gets the same 404 as an unknown id, because older content isn't
    // kept.
    if (effect && (wanted.revision ?? effect.revision) === effect.revision) return effect
    throw new Refusal(404, 'not_found', 'No such effect')
  },

  save: once((body, call) => {
    const { expectedRevision, ...effect } = readFields(body, {
      operation: asVisibleText,
      yardId: asUuid,
      id: orNull(asUuid),
      expectedRevision: orNull(asRevision),
      name: asName,
      content: anything,
      profileRevision: orNull(asVisibleText),
      activeSegmentCount: ifPresent(orNull(wholeNumber(1, 65_535))),
      requestId: asUuid,
    })
    enterYard(call, effect.yardId, 'user')
    // Has to come before the record is built: `content` is cast to `StripEffectDesign` there, and
    // this is the check that cast rests on.
    refuse(validateStripEffectDesign(effect.content))
    const known = effect.id === null ? undefined : findEffect(call, effect.yardId, effect.id)
    expectRevision(known, expectedRevision)

    const { world, account } = call
    const time = isoTime(call.now)
    // A new effect starts at revision 1 (0 + 1), and an edit of revision 4 becomes 5. Creator and
    // creation time carry over from the known record. The hash covers the JSON text, so the same
    // content with its keys in another order hashes differently.
    const saved: StripEffectRecord = {
      id: effect.id ?? randomUUID(),
      yardId: effect.yardId,
      name: effect.name,
      revision: (known?.revision ?? 0) + 1,
      schemaVersion: 1,
      abiRevision: lightStripAbiRevision,
      compilerRevision: stripEffectCompilerRevision,
      catalogRevision: lightStripReferenceRevision,
      content: effect.content as StripEffectDesign,
      contentHash: createHash('sha256').update(JSON.stringify(effect.content)).digest('hex'),
      profileRevision: effect.profileRevision,
      activeSegmentCount: effect.activeSegmentCount ?? null,
      createdBy: known?.createdBy ?? account.id,
      updatedBy: account.id,
      createdAt: known?.createdAt ?? time,
      updatedAt: time,
    }
    // The saved effect goes to the front, so `list` returns the latest save first. Comparing by
    // identity removes nothing when `known` is undefined.
    world.effects = [saved, ...world.effects.filter((other) => other !== known)]
    return saved
  }),

  delete: once((body, call) => {
    const { yardId, id, expectedRevision } = readFields(body, {
      operation: asVisibleText,
      yardId: asUuid,
      id: asUuid,
      expectedRevision: asRevision,
      requestId: asUuid,
    })
    enterYard(call, yardId, 'user')
    const effect = findEffect(call, yardId, id)
    expectRevision(effect, expectedRevision)
    call.world.effects = call.world.effects.filter((other) => other !== effect)
    return { id, deleted: true, revision: expectedRevision + 1 }
  }),
})

const findEffect = ({ world }: Call, yardId: string, effectId: string): StripEffectRecord | undefined =>
  world.effects.find((effect) => effect.id === effectId && effect.yardId === yardId)
