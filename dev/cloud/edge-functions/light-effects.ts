import { createHash, randomUUID } from 'node:crypto'
import {
  lightStripAbiRevision,
  lightStripReferenceRevision,
  type StripEffectDesign,
  stripEffectCompilerRevision,
  validateStripEffectDesign,
} from '../../../src/domain/light'
import type { StripEffectRecord } from '../../../src/domain/strip-effect-record'
import { type Call, enterYard, expectRevision, once, oneOfSeveral } from '../call'
import { isoTime } from '../devices/devices'
import {
  anything,
  name,
  nullable,
  optional,
  readFields,
  refuse,
  revision,
  text,
  uuid,
  wholeNumber,
} from '../fields'
import { Refusal } from '../refusal'

export const lightEffects = oneOfSeveral('operation', {
  list(body, call) {
    const { yardId } = readFields(body, { operation: text, yardId: uuid, requestId: uuid })
    enterYard(call, yardId, 'guest')
    return call.world.effects.filter((effect) => effect.yardId === yardId)
  },

  get(body, call) {
    const wanted = readFields(body, {
      operation: text,
      yardId: uuid,
      id: uuid,
      requestId: uuid,
      revision: optional(revision),
    })
    enterYard(call, wanted.yardId, 'guest')
    const effect = findEffect(call, wanted.yardId, wanted.id)
    if (effect && (wanted.revision ?? effect.revision) === effect.revision) return effect
    throw new Refusal(404, 'not_found', 'No such effect')
  },

  save: once((body, call) => {
    const { expectedRevision, ...effect } = readFields(body, {
      operation: text,
      yardId: uuid,
      id: nullable(uuid),
      expectedRevision: nullable(revision),
      name,
      content: anything,
      profileRevision: nullable(text),
      activeSegmentCount: optional(nullable(wholeNumber(1, 65_535))),
      requestId: uuid,
    })
    enterYard(call, effect.yardId, 'user')
    refuse(validateStripEffectDesign(effect.content))
    const known = effect.id === null ? undefined : findEffect(call, effect.yardId, effect.id)
    expectRevision(known, expectedRevision)

    const { world, account } = call
    const time = isoTime(call.now)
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
    world.effects = [saved, ...world.effects.filter((other) => other !== known)]
    return saved
  }),

  delete: once((body, call) => {
    const { yardId, id, expectedRevision } = readFields(body, {
      operation: text,
      yardId: uuid,
      id: uuid,
      expectedRevision: revision,
      requestId: uuid,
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
