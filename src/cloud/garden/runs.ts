// Running a scene or a light group sends one command to each device. The cloud reports both kinds of run alike.

import type { CloudRunItemStatus, Fields } from '../../domain'
import {
  asBoolean,
  asCount,
  asRevision,
  asText,
  checked,
  distinctListOf,
  oneOf,
  orNothing,
  recordOf,
} from '../requests/answer'

const statusesWithExecution: readonly CloudRunItemStatus[] = ['accepted', 'pending', 'executed']

const item = {
  deviceId: asText,
  name: asText,
  requestId: asText,
  /** Set from the moment the device's command was accepted. */
  commandExecutionId: orNothing(asText),
  status: oneOf<CloudRunItemStatus>(
    ...statusesWithExecution,
    'queued',
    'dispatching',
    'failed',
    'ambiguous',
    'not_sent',
  ),
  errorCode: orNothing(asText),
}

const run = {
  requestId: asText,
  yardId: asText,
  /** The revision of the scene or group that ran. */
  revision: asRevision,
  dispatchComplete: asBoolean,
  expired: asBoolean,
}

const asGroupRunItem = checked(recordOf(item), namesItsExecution)
export type CloudLightGroupRunItem = ReturnType<typeof asGroupRunItem>

export const asGroupRun = checked(
  recordOf({
    ...run,
    groupId: asText,
    items: distinctListOf(asGroupRunItem, ({ deviceId }) => deviceId),
  }),
  ({ items }) => items.length > 0,
)
export type CloudLightGroupRun = ReturnType<typeof asGroupRun>

const asSceneRunItem = checked(
  recordOf({
    ...item,
    /** The scene's action that this command serves. */
    actionIndex: asCount,
    on: asBoolean,
  }),
  namesItsExecution,
)
export type CloudSceneRunItem = ReturnType<typeof asSceneRunItem>

export const asSceneRun = checked(
  recordOf({
    ...run,
    sceneId: asText,
    items: distinctListOf(asSceneRunItem, ({ requestId }) => requestId),
  }),
  ({ items }) =>
    items.length > 0 &&
    items.every(({ actionIndex }, at) => actionIndex >= (items[at - 1]?.actionIndex ?? 0)),
)
export type CloudSceneRun = ReturnType<typeof asSceneRun>

function namesItsExecution({ status, commandExecutionId }: Fields<typeof item>): boolean {
  return commandExecutionId !== null || !statusesWithExecution.includes(status)
}
