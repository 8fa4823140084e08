// Taking a device out of its yard, after a look at what still needs it.

import type { DeviceRemovalPreview } from '../../domain/device-removal'
import { isWholeNumber, type PlainRecord } from '../../domain/plain-values'
import { asChoice, asCount, asRecord, asString, demand, ifPresent, readAnswer } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import type { DeviceRequest } from './device-settings'

export type DeviceRemovalRequest = DeviceRequest & {
  /** The device's name as the owner typed it. */
  confirmation: string
  physicalRemovalConfirmed: true
}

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
    async preview(request: DeviceRequest): Promise<DeviceRemovalPreview> {
      return mapPreview(await invoke({ ...request, action: 'previewRemoval' }), request)
    },

    async remove(request: DeviceRemovalRequest): Promise<DeviceRemovalResult> {
      return mapResult(await invoke({ ...request, action: 'remove' }), request)
    },
  }
}

function mapPreview(answer: unknown, request: DeviceRequest): DeviceRemovalPreview {
  const preview = readAnswer('Invalid removal preview', () => asRecord(answer))
  const identity = readAnswer('Invalid removal identity', () => ({
    ...sameDevice(preview, request),
    name: asString(preview.name),
  }))
  const count = (value: unknown) => readAnswer('Invalid removal count', () => asCount(value))
  return {
    ...identity,
    bindingCount: count(preview.bindingCount),
    activeScheduleCount: count(preview.activeScheduleCount),
    groupReferenceCount: count(preview.groupReferenceCount),
    sceneReferenceCount: count(preview.sceneReferenceCount),
    unresolvedCommandCount: count(preview.unresolvedCommandCount),
    unresolvedLifecycleCount: count(preview.unresolvedLifecycleCount),
    ...readAnswer('Invalid child count', () => ifPresent(preview, 'childDeviceCount', asCount)),
  }
}

function mapResult(answer: unknown, request: DeviceRequest): DeviceRemovalResult {
  return readAnswer('Invalid removal result', () => {
    const result = asRecord(answer)
    return {
      ...sameDevice(result, request),
      status: asChoice(result.status, ['removed']),
      shadow: mapShadow(asRecord(result.shadow)),
    }
  })
}

function mapShadow({
  syncStatus,
  retiredCount,
  receiptId,
  bundleId,
}: PlainRecord): DeviceRemovalResult['shadow'] {
  if (syncStatus === 'retired' && isWholeNumber(retiredCount) && retiredCount >= 0) {
    return { syncStatus, retiredCount }
  }
  return { receiptId: asString(receiptId), bundleId: asString(bundleId), syncStatus: asString(syncStatus) }
}

/** The ids of the device that was asked about. */
function sameDevice(answer: PlainRecord, { yardId, deviceId }: DeviceRequest) {
  demand(answer.yardId === yardId && answer.deviceId === deviceId)
  return { yardId, deviceId }
}
