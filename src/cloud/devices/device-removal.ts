// Taking a device out of its yard, after a look at what still needs it.

import { type DeviceRemovalPreview, isWholeNumberWithin, type PlainRecord } from '../../domain'
import {
  asCount,
  asRecord,
  asString,
  demand,
  ifPresent,
  oneOf,
  readAnswer,
  recordOf,
} from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import type { DeviceRequest } from './device-settings'

export type DeviceRemovalRequest = DeviceRequest & {
  /** The device's name as the owner typed it. */
  confirmation: string
  /**
   * Typed as true and not boolean, so a caller has to settle the question before a request can be
   * made.
   */
  physicalRemovalConfirmed: true
}

const asShadowReceipt = recordOf({ receiptId: asString, bundleId: asString, syncStatus: asString })

/** Whatever isn't retired yet has a receipt. */
function asShadow(answer: unknown) {
  // `asRecord` comes first so that an answer that isn't a record fails before its members are
  // read.
  const { syncStatus, retiredCount } = asRecord(answer)
  // Both the status and the count must fit. "retired" with a count of 0 is taken as retired; with
  // -1 it is read as a receipt, and fails if the ids are missing.
  const isRetired = syncStatus === 'retired' && isWholeNumberWithin(retiredCount, 0, Number.MAX_SAFE_INTEGER)
  return isRetired ? { syncStatus: 'retired' as const, retiredCount } : asShadowReceipt(answer)
}

const asResult = recordOf({
  yardId: asString,
  deviceId: asString,
  status: oneOf('removed'),
  shadow: asShadow,
})
export type DeviceRemovalResult = ReturnType<typeof asResult>

export function createDeviceRemovalApi(invoke: EdgeInvoker) {
  return {
    async preview(request: DeviceRequest): Promise<DeviceRemovalPreview> {
      return mapPreview(await invoke({ ...request, action: 'previewRemoval' }), request)
    },

    async remove(request: DeviceRemovalRequest): Promise<DeviceRemovalResult> {
      return mapResult(await invoke({ ...request, action: 'remove' }), request)
    },
  }
}

/**
 * Kept apart from the child count so that `mapPreview` can report the two under different
 * messages. These counts are required, the child count isn't.
 */
const asCounts = recordOf({
  bindingCount: asCount,
  activeScheduleCount: asCount,
  groupReferenceCount: asCount,
  sceneReferenceCount: asCount,
  unresolvedCommandCount: asCount,
  unresolvedLifecycleCount: asCount,
})

const asChildCount = recordOf({ childDeviceCount: ifPresent(asCount) })

function mapPreview(answer: unknown, request: DeviceRequest): DeviceRemovalPreview {
  // Each step has its own message, and the order matters: the later steps read members of the
  // record that this one establishes.
  const preview = readAnswer('Invalid removal preview', () => asRecord(answer))
  // The identity is checked before the counts, so an answer about another device is reported as
  // that even if its counts are bad as well.
  const identity = readAnswer('Invalid removal identity', () => ({
    ...sameDevice(preview, request),
    name: asString(preview.name),
  }))
  return {
    ...identity,
    ...readAnswer('Invalid removal count', () => asCounts(preview)),
    ...readAnswer('Invalid child count', () => asChildCount(preview)),
  }
}

function mapResult(answer: unknown, request: DeviceRequest): DeviceRemovalResult {
  return readAnswer('Invalid removal result', () => {
    const result = asResult(answer)
    // Called for its check alone; the ids it returns aren't needed, since the result already holds
    // them.
    sameDevice(result, request)
    return result
  })
}

/** The ids of the device that was asked about. */
function sameDevice(answer: PlainRecord, { yardId, deviceId }: DeviceRequest) {
  demand(answer.yardId === yardId && answer.deviceId === deviceId)
  // Returned from the request, where the ids are typed as strings; in the answer they are still
  // unknown values, though equal by now.
  return { yardId, deviceId }
}
