// Running a scene or a light group sends one command to each device. The cloud reports both kinds of run alike.

import type { CloudLightGroupRunItem, CloudRunItemStatus } from '../../domain/cloud-run'
import type { PlainRecord } from '../../domain/plain-values'
import {
  asBoolean,
  asChoice,
  asList,
  asRecord,
  asRevision,
  asText,
  demand,
  orNothing,
} from '../requests/answer'

const statusesWithExecution: readonly CloudRunItemStatus[] = ['accepted', 'pending', 'executed']
const statuses: readonly CloudRunItemStatus[] = [
  ...statusesWithExecution,
  'queued',
  'dispatching',
  'failed',
  'ambiguous',
  'not_sent',
]

export function mapRun<Item>(run: PlainRecord, mapItem: (item: PlainRecord) => Item) {
  const items = asList(run.items).map((item) => mapItem(asRecord(item)))
  demand(items.length > 0)
  return {
    requestId: asText(run.requestId),
    yardId: asText(run.yardId),
    revision: asRevision(run.revision),
    dispatchComplete: asBoolean(run.dispatchComplete),
    expired: asBoolean(run.expired),
    items,
  }
}

export function mapRunItem(item: PlainRecord): CloudLightGroupRunItem {
  const status = asChoice(item.status, statuses)
  const commandExecutionId = orNothing(item.commandExecutionId, asText)
  demand(commandExecutionId !== null || !statusesWithExecution.includes(status))
  return {
    deviceId: asText(item.deviceId),
    name: asText(item.name),
    requestId: asText(item.requestId),
    commandExecutionId,
    status,
    errorCode: orNothing(item.errorCode, asText),
  }
}
