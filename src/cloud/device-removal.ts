// Taking a device out of its yard, after a look at what still needs it.

import type { DeviceRemovalPreview } from '../domain/device-removal'
import { isPlainRecord, isWholeNumber, type PlainRecord } from '../domain/plain-values'
import type { EdgeInvoker } from './edge'
import { CorvaneError } from './errors'

export type DeviceRemovalRequest = {
  yardId: string
  deviceId: string
  /** The device's name as the owner typed it. */
  confirmation: string
  /**
   * The literal type leaves the caller no way to pass false: without the confirmation the request
   * doesn't compile.
   */
  physicalRemovalConfirmed: true
  requestId: string
}

/**
 * `shadow` takes one of two shapes: a count once it is retired, or a receipt with a status in free
 * text. Because that text may also be "retired", tell the shapes apart by their members and not by
 * `syncStatus`.
 */
export type DeviceRemovalResult = {
  yardId: string
  deviceId: string
  status: 'removed'
  shadow:
    | { syncStatus: 'retired'; retiredCount: number }
    | { receiptId: string; bundleId: string; syncStatus: string }
}

export function createDeviceRemovalApi(invoke: EdgeInvoker) {
  return {
    async preview(request: {
      yardId: string
      deviceId: string
      requestId: string
    }): Promise<DeviceRemovalPreview> {
      return mapPreview(await invoke({ ...request, action: 'previewRemoval' }), request)
    },

    // The action stands after the spread, so a member of that name in the request can't replace
    // it.
    async remove(request: DeviceRemovalRequest): Promise<DeviceRemovalResult> {
      return mapResult(await invoke({ ...request, action: 'remove' }), request)
    },
  }
}

type DeviceRef = { yardId: string; deviceId: string }

/**
 * The checks run from the outside in, and the first to fail picks the message: not a record, then
 * another device or no name, then a bad count.
 */
function mapPreview(answer: unknown, { yardId, deviceId }: DeviceRef): DeviceRemovalPreview {
  if (!isPlainRecord(answer)) throw invalid('Invalid removal preview')
  const { name, childDeviceCount } = answer
  if (!isSameDevice(answer, { yardId, deviceId }) || typeof name !== 'string')
    throw invalid('Invalid removal identity')

  // Throws from inside the object literal below, so a preview is never built with a count missing.
  const count = (value: unknown) => {
    if (isCount(value)) return value
    throw invalid('Invalid removal count')
  }
  const preview = {
    yardId,
    deviceId,
    name,
    bindingCount: count(answer.bindingCount),
    activeScheduleCount: count(answer.activeScheduleCount),
    groupReferenceCount: count(answer.groupReferenceCount),
    sceneReferenceCount: count(answer.sceneReferenceCount),
    unresolvedCommandCount: count(answer.unresolvedCommandCount),
    unresolvedLifecycleCount: count(answer.unresolvedLifecycleCount),
  }
  // Without a child count the member is left out altogether rather than set to undefined. Null
  // isn't taken as missing and fails the next check.
  if (childDeviceCount === undefined) return preview
  if (!isCount(childDeviceCount)) throw invalid('Invalid child count')
  return { childDeviceCount, ...preview }
}

function mapResult(answer: unknown, { yardId, deviceId }: DeviceRef): DeviceRemovalResult {
  // The chain stops at the first check that fails and leaves false or null, so all these failures
  // end in the one error below.
  const shadow =
    isPlainRecord(answer) &&
    isSameDevice(answer, { yardId, deviceId }) &&
    answer.status === 'removed' &&
    mapShadow(answer.shadow)
  if (!shadow) throw invalid('Invalid removal result')
  // Built anew from the ids in the request and the mapped shadow, so further members of the answer
  // don't get through.
  return { yardId, deviceId, status: 'removed', shadow }
}

/**
 * Gives null instead of throwing, which leaves the choice of error to `mapResult`.
 */
function mapShadow(shadow: unknown): DeviceRemovalResult['shadow'] | null {
  if (!isPlainRecord(shadow)) return null
  const { syncStatus, retiredCount, receiptId, bundleId } = shadow
  // A status of "retired" isn't enough without a valid count. With a count of 2 this returns here;
  // with none, the answer must still pass as a receipt with both ids.
  if (syncStatus === 'retired' && isCount(retiredCount)) return { syncStatus, retiredCount }
  const isReceipt =
    typeof receiptId === 'string' && typeof bundleId === 'string' && typeof syncStatus === 'string'
  return isReceipt ? { receiptId, bundleId, syncStatus } : null
}

const isSameDevice = (answer: PlainRecord, { yardId, deviceId }: DeviceRef) =>
  answer.yardId === yardId && answer.deviceId === deviceId

/**
 * Zero is a valid count, as for a device that nothing refers to; negative numbers aren't.
 */
const isCount = (value: unknown): value is number => isWholeNumber(value) && value >= 0

const invalid = (message: string) => new CorvaneError('internal_error', message)
