// The lighting that a lamp or a group of lamps comes on with.

import { type ControllerLightingRequest, parseControllerLightingRequest } from '../../../src/domain'
import { type Call, expectRevision, type Operation, once } from '../call'
import {
  type ControllerRecords,
  findLampGroup,
  idOfTarget,
  lampIdsOf,
  openController,
} from '../devices/controller-records'
import { sendCommand, startDelivery, syncStatus } from '../devices/deliveries'
import { findLamps } from '../devices/devices'
import { lampChanges } from '../devices/lamp-changes'

/**
 * A read skips once; a preview sends something and a save stores something, so both go through it.
 */
export const controllerLighting: Operation = (body, call) =>
  body.operation === 'lighting-read' ? answer(body, call) : write(body, call)

const answer: Operation = (body, call) => {
  const request = parseControllerLightingRequest(body)
  const isRead = request.operation === 'lighting-read'
  const { controller, records } = openController(call, request, isRead ? 'guest' : 'user')
  const lamps = findLamps(call, controller, lampIdsOf(records, request.target))
  if (isRead) return savedLighting(call, request, records)

  const { requestId, target, settings, groupRevision } = request
  // A request without a group revision passes null on, so the comparison takes place for every
  // preview or save on a group.
  if (target.kind === 'group') expectRevision(findLampGroup(records, target.groupId), groupRevision ?? null)
  const changes = lampChanges(lamps, { kind: 'preview', settings })
  // A preview is sent to the lamps and leaves the saved lighting and its revision as they were.
  if (request.operation === 'lighting-preview') {
    return { accepted: true, requestId, commandExecutionId: sendCommand(call, controller, changes).id }
  }

  const targetId = idOfTarget(target)
  // A target with nothing saved counts as revision 0, so the first save has to expect 0 and is
  // stored as 1.
  const revision = records.lighting[targetId]?.revision ?? 0
  expectRevision({ revision }, request.expectedRevision)
  // The new settings replace the old record whole, with a delivery of their own whose progress
  // savedLighting reads.
  records.lighting[targetId] = { revision: revision + 1, settings, delivery: startDelivery(call, lamps) }
  return savedLighting(call, request, records)
}

const write = once(answer)

function savedLighting(
  { now }: Call,
  { yardId, controllerId, target }: ControllerLightingRequest,
  { lighting }: ControllerRecords,
) {
  // Before the first save this finds nothing, and the answer is revision 0, no settings and the
  // status empty.
  const saved = lighting[idOfTarget(target)]
  return {
    yardId,
    controllerId,
    target,
    revision: saved?.revision ?? 0,
    settings: saved?.settings ?? null,
    syncStatus: saved ? syncStatus(saved.delivery, now) : 'empty',
  }
}
