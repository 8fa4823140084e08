// The saved lighting of a child lamp or a lamp group: reading, trying out and saving it.

import {
  type ControllerRequestIdentity,
  readCount,
  readExactRecord,
  readOneOf,
  readRecord,
  readRequestIdentity,
} from './fields'
import { type ControllerPreviewSettings, readPreviewSettings } from './preview'
import { type ControllerLightingTarget, parseControllerLightingTarget } from './targets'

type LightingIdentity = ControllerRequestIdentity & { target: ControllerLightingTarget }

/** `groupRevision` is the group's own revision, present exactly when the target is a group. */
type LightingChange = LightingIdentity & { settings: ControllerPreviewSettings; groupRevision?: number }

/** `expectedRevision` is that of the saved lighting, 0 when the sender knows none. */
export type ControllerLightingRequest =
  | (LightingIdentity & { operation: 'lighting-read' })
  | (LightingChange & { operation: 'lighting-preview' })
  | (LightingChange & { operation: 'lighting-save'; expectedRevision: number })

const lightingOperations = ['lighting-read', 'lighting-preview', 'lighting-save'] as const

export function parseControllerLightingRequest(value: unknown): ControllerLightingRequest {
  const record = readRecord(value)
  const operation = readOneOf(record.operation, lightingOperations)
  const target = parseControllerLightingTarget(record.target)
  const identity = { ...readRequestIdentity(record), target }

  const identityKeys = ['operation', 'yardId', 'controllerId', 'requestId', 'target'] as const
  if (operation === 'lighting-read') {
    readExactRecord(value, identityKeys)
    return { ...identity, operation }
  }

  const changeKeys = [...identityKeys, 'settings', ...(target.kind === 'group' ? ['groupRevision'] : [])]
  const change = {
    ...identity,
    settings: readPreviewSettings(record.settings),
    ...(target.kind === 'group' && { groupRevision: readCount(record.groupRevision) }),
  }
  if (operation === 'lighting-preview') {
    readExactRecord(value, changeKeys)
    return { ...change, operation }
  }

  readExactRecord(value, [...changeKeys, 'expectedRevision'])
  return { ...change, operation, expectedRevision: readCount(record.expectedRevision) }
}
