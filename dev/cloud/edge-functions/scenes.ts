/*
 * Stores scenes and runs them as steps for single devices. `stepsOf` turns an action into steps,
 * and both saving and executing use it: saving to find out whether the targets exist, executing to
 * get the work for `startRun`. `status` looks up a run and describes it in the same form as the
 * answer to `execute`. Changes and runs need the user role, looking the guest role.
 */
import type { CloudScene, CloudSceneRun } from '../../../src/cloud'
import { type CloudSceneAction, validateAppSceneActions } from '../../../src/domain'
import { type Call, enterYard, expectRevision, once, oneOfSeveral } from '../call'
import { findDevice, powerChange } from '../devices/devices'
import { describeRun, findRun, type Run, type Step, type StoredScene, startRun } from '../devices/runs'
import {
  asName,
  asRecord,
  asRevision,
  asUuid,
  asVisibleText,
  check,
  oneOf,
  orNull,
  readFields,
} from '../fields'
import { Refusal } from '../refusal'

const sceneFields = {
  action: asVisibleText,
  yardId: asUuid,
  sceneId: asUuid,
  requestId: asUuid,
  expectedRevision: asRevision,
}

export const scenes = oneOfSeveral('action', {
  list(body, call) {
    const { yardId } = readFields(body, { action: asVisibleText, yardId: asUuid, requestId: asUuid })
    enterYard(call, yardId, 'guest')
    return call.world.scenes.filter((scene) => scene.yardId === yardId) satisfies CloudScene[]
  },

  save: once((body, call) => {
    const { yardId, expectedRevision, scene } = readFields(body, {
      action: asVisibleText,
      yardId: asUuid,
      requestId: asUuid,
      expectedRevision: orNull(asRevision),
      scene: asRecord,
    })
    enterYard(call, yardId, 'user')
    const content = readFields(scene, {
      id: asUuid,
      name: asName,
      icon: oneOf('☀', '☾', '✧', '⏻'),
      actions: (value) => check(() => validateAppSceneActions(value)),
    })
    const known = findScene(call, yardId, content.id)
    expectRevision(known, expectedRevision)
    // The steps are thrown away; building them makes a missing group or device fail now, before
    // the scene is stored, and not at its first run.
    for (const action of content.actions) stepsOf(call, yardId, action)

    const saved = { ...content, yardId, revision: (known?.revision ?? 0) + 1 } satisfies CloudScene
    // A new scene and an edited one both end up last in the list.
    call.world.scenes = [...call.world.scenes.filter((other) => other !== known), saved]
    return saved
  }),

  remove: once((body, call) => {
    const { yardId, sceneId, expectedRevision } = readFields(body, sceneFields)
    enterYard(call, yardId, 'user')
    const scene = findScene(call, yardId, sceneId)
    expectRevision(scene, expectedRevision)
    call.world.scenes = call.world.scenes.filter((other) => other !== scene)
    return { id: sceneId, deleted: true }
  }),

  execute: once((body, call) => {
    const { yardId, sceneId, requestId, expectedRevision } = readFields(body, sceneFields)
    enterYard(call, yardId, 'user')
    const scene = findScene(call, yardId, sceneId)
    if (!scene) throw new Refusal(404, 'not_found', 'No such scene')
    expectRevision(scene, expectedRevision)
    // `actionIndex` ties a step to the action it came from, because one action can yield several.
    // A group of three followed by a single device gives four steps with the indexes 0, 0, 0 and
    // 1.
    const steps = scene.actions.flatMap((action, actionIndex) =>
      stepsOf(call, yardId, action).map((step) => ({ ...step, action: { actionIndex, on: action.on } })),
    )
    // The request id goes into the run, and `status` can ask for it as `runRequestId`.
    return describeSceneRun(call, startRun(call, 'scene', requestId, scene, steps))
  }),

  status(body, call) {
    // `sceneId` may be null here, unlike in the other calls that concern one scene, and is passed
    // to `findRun` as it is.
    const { yardId, sceneId, runRequestId } = readFields(body, {
      action: asVisibleText,
      yardId: asUuid,
      sceneId: orNull(asUuid),
      requestId: asUuid,
      runRequestId: orNull(asUuid),
    })
    enterYard(call, yardId, 'guest')
    const run = findRun(call, 'scene', yardId, sceneId, runRequestId)
    return run && describeSceneRun(call, run)
  },
})

const findScene = ({ world }: Call, yardId: string, sceneId: string): StoredScene | undefined =>
  world.scenes.find((scene) => scene.id === sceneId && scene.yardId === yardId)

/**
 * The type check leaves out `items`, so a change to their shape in `CloudSceneRun` won't be
 * noticed here.
 */
const describeSceneRun = (call: Call, run: Run) =>
  ({ ...describeRun(call, run), sceneId: run.subjectId }) satisfies Omit<CloudSceneRun, 'items'>

/** One for a device, one for each member of a group. */
function stepsOf(call: Call, yardId: string, { deviceId, targetKind, on }: CloudSceneAction): Step[] {
  // For a group, `deviceId` holds the group's id. Members are read at the time of the call, so a
  // group edited after the scene was saved is switched with its present members.
  const deviceIds = targetKind === 'light-group' ? membersOf(call, deviceId) : [deviceId]
  return deviceIds.map((id) => {
    const device = findDevice(call, yardId, id)
    return { device, change: powerChange(device, on) }
  })
}

/**
 * Removing a group is refused while a scene refers to it, so this 404 mostly concerns scenes being
 * saved with an unknown id.
 */
function membersOf({ world }: Call, groupId: string): string[] {
  const group = world.lightGroups.find(({ id }) => id === groupId)
  if (group) return group.memberIds
  throw new Refusal(404, 'not_found', 'No such group')
}
