// Changes that the cloud may or may not have carried out. They're sent again as they stand until that is known.

import type { ControllerGroupChange } from '../../../cloud-control'
import { isRefused } from '../../../cloud-control/controller/refused-request'
import type { ControllerLightingRequest } from '../../../domain/controller'
import { isOneOf, isPlainRecord } from '../../../domain/plain-values'

/** `fingerprint` is the change without its ids, as JSON text: the same one is sent again under the first id. */
export type PendingGroupChange = {
  fingerprint: string
  intent: ControllerGroupIntent
  request: ControllerGroupChange
}

export type RetainedLightingSave = { fingerprint: string; request: ControllerLightingRequest }

export type ControllerGroupIntent =
  | { operation: 'save'; group: { id: string; type: 'tw' | 'rgbtw'; name: string; memberIds: string[] } }
  | { operation: 'remove'; groupId: string }
  | {
      operation: 'sync'
      expectedRevision: number
      replaceExistingMemberships: boolean
      membershipDeviceIds: string[]
    }
  | { operation: 'resync'; groupId: string; expectedTargetHash: string }

/** Before the cloud was asked at all. */
const unsentCodes = ['controller_cloud_action_unsupported', 'controller_cloud_binding_missing']

/** Whether the request was certainly not carried out and never will be. */
export const isDeterministicFailure = (failure: unknown) =>
  isRevisionConflict(failure) ||
  isRefused(failure) ||
  (isPlainRecord(failure) && isOneOf(failure.code, unsentCodes))

/** The request was made for something that has changed since. */
export const isRevisionConflict = (failure: unknown) =>
  isPlainRecord(failure) && [failure.code, failure.serverCode].includes('revision_conflict')
