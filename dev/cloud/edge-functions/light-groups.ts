/*
 * Keeps groups of light strips and switches their members together. Saving and removing replace
 * the array in `world.lightGroups` once the revision has been compared. Controlling turns one
 * intent into a step for each member and passes them to `startRun` with the request id, by which
 * `status` can ask for that run later. Looking takes the guest role, changing and switching the
 * user role.
 */
import type { CloudLightGroup, CloudLightGroupRun } from '../../../src/cloud'
import { type Call, choose, enterYard, expectRevision, once, oneOfSeveral } from '../call'
import { expectArea, findDevice } from '../devices/devices'
import { describeRun, findRun, type Run, type StoredGroup, startRun } from '../devices/runs'
import { findStrip } from '../devices/strip-controls'
import { stripOperations } from '../devices/strip-operations'
import {
  asBoolean,
  asDistinctIds,
  asName,
  asRecord,
  asRevision,
  asUuid,
  asVisibleText,
  orNull,
  readFields,
} from '../fields'
import { Refusal } from '../refusal'

/**
 * Shared by `remove` and `control`, which both act on an existing group and so require a revision.
 * `save` accepts null there, since a new group has none yet.
 */
const groupFields = {
  action: asVisibleText,
  yardId: asUuid,
  groupId: asUuid,
  requestId: asUuid,
  expectedRevision: asRevision,
}

export const lightGroups = oneOfSeveral('action', {
  list(body, call) {
    const { yardId } = readFields(body, { action: asVisibleText, yardId: asUuid, requestId: asUuid })
    enterYard(call, yardId, 'guest')
    return call.world.lightGroups.filter((group) => group.yardId === yardId) satisfies CloudLightGroup[]
  },

  save: once((body, call) => {
    const { yardId, expectedRevision, group } = readFields(body, {
      action: asVisibleText,
      yardId: asUuid,
      requestId: asUuid,
      expectedRevision: orNull(asRevision),
      group: asRecord,
    })
    enterYard(call, yardId, 'user')
    const content = readFields(group, {
      id: asUuid,
      name: asName,
      areaId: orNull(asUuid),
      memberIds: asDistinctIds,
      homeVisible: asBoolean,
    })
    if (content.memberIds.length === 0) throw new Refusal(400, 'bad_request', 'A group has members')
    expectArea(call, yardId, content.areaId)
    // The strips found here are dropped; the lookup is made for its refusal, before anything is
    // stored. It also keeps other kinds of device out, which matters because `control` gives all
    // members a strip state.
    for (const id of content.memberIds) findStrip(call, yardId, id)
    const known = findGroup(call, yardId, content.id)
    expectRevision(known, expectedRevision)

    const saved = { ...content, yardId, revision: (known?.revision ?? 0) + 1 } satisfies CloudLightGroup
    // An edited group moves to the end of the list, since the old record is filtered out and the
    // new one appended.
    call.world.lightGroups = [...call.world.lightGroups.filter((other) => other !== known), saved]
    return saved
  }),

  remove: once((body, call) => {
    const { yardId, groupId, expectedRevision } = readFields(body, groupFields)
    enterYard(call, yardId, 'user')
    const group = findGroup(call, yardId, groupId)
    expectRevision(group, expectedRevision)
    // A scene action keeps the id of a group in `deviceId`, the same field that holds a device's
    // id. Removing a group still in use would leave that action with nothing to resolve when the
    // scene runs.
    if (call.world.scenes.some(({ actions }) => actions.some(({ deviceId }) => deviceId === groupId))) {
      throw new Refusal(409, 'conflict', 'A scene switches this group')
    }
    call.world.lightGroups = call.world.lightGroups.filter((other) => other !== group)
    return { id: groupId, deleted: true }
  }),

  control: once((body, call) => {
    const { yardId, groupId, requestId, expectedRevision, intent } = readFields(body, {
      ...groupFields,
      intent: asRecord,
    })
    enterYard(call, yardId, 'user')
    const group = findGroup(call, yardId, groupId)
    if (!group) throw new Refusal(404, 'not_found', 'No such group')
    expectRevision(group, expectedRevision)
    // The state is worked out once from the intent, and the steps for all members share it.
    const state = choose(stripOperations, 'operation', intent).change(intent)
    // All devices are looked up before the run starts, so a lookup that throws leaves no
    // half-started run behind.
    const steps = group.memberIds.map((deviceId) => ({
      device: findDevice(call, yardId, deviceId),
      change: { deviceId, state },
    }))
    return describeGroupRun(call, startRun(call, 'group', requestId, group, steps))
  }),

  status(body, call) {
    const { yardId, groupId, runRequestId } = readFields(body, {
      action: asVisibleText,
      yardId: asUuid,
      groupId: asUuid,
      requestId: asUuid,
      runRequestId: orNull(asUuid),
    })
    enterYard(call, yardId, 'guest')
    const run = findRun(call, 'group', yardId, groupId, runRequestId)
    // Without a run, the empty result of `findRun` is passed on as it is instead of becoming a
    // 404.
    return run && describeGroupRun(call, run)
  },
})

const findGroup = ({ world }: Call, yardId: string, groupId: string): StoredGroup | undefined =>
  world.lightGroups.find((group) => group.id === groupId && group.yardId === yardId)

const describeGroupRun = (call: Call, run: Run) =>
  ({ ...describeRun(call, run), groupId: run.subjectId }) satisfies CloudLightGroupRun
