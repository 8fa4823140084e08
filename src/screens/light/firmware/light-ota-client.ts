// What writes a firmware file to a strip, with its reports checked.

import { isPlainRecord, type PlainRecord } from '../../../domain'
import { type FirmwareFile, lightOta } from '../../../platform/light-ota'

export type LightOtaProgressEvent = {
  taskId: string
  phase: TransferPhase
  bytesSent?: number
  totalBytes?: number
  sectorIndex?: number
  sectorCount?: number
  sectorRetryCount?: number
  code?: string
  retryable?: boolean
}

const transferPhases = [
  'preparing',
  'connecting',
  'discovering',
  'starting',
  'transferring',
  'verifying',
  'rebooting',
  'completed',
  'failed',
] as const

export type TransferPhase = (typeof transferPhases)[number]

export type LightOtaClient = {
  /** null when the user leaves without a file. */
  pickFirmware(): Promise<FirmwareFile | null>
  start(peripheralId: string, fileUri: string): Promise<{ taskId: string }>
  subscribe(listener: (event: LightOtaProgressEvent) => void): () => void
}

/** All fail with "ota_native_unavailable" where nothing can write firmware. */
export function createGardenLightOtaClient(native = () => lightOta): LightOtaClient {
  function writer() {
    const available = native()
    if (!available) throw new Error('ota_native_unavailable')
    return available
  }
  return {
    pickFirmware: async () => writer().pickFirmware(),
    start: async (peripheralId, fileUri) => writer().start(peripheralId, fileUri),
    subscribe: (listener) =>
      writer().subscribe((report) => {
        const event = progressEvent(report)
        if (event) listener(event)
      }),
  }
}

const numbers = ['bytesSent', 'totalBytes', 'sectorIndex', 'sectorCount', 'sectorRetryCount'] as const

/** Null for what tells neither its task nor its phase. Fields of a wrong type are left out. */
function progressEvent(report: unknown): LightOtaProgressEvent | null {
  if (!isPlainRecord(report)) return null
  const { taskId, code, retryable } = report
  const phase = transferPhases.find((known) => known === report.phase)
  if (typeof taskId !== 'string' || !phase) return null
  return {
    taskId,
    phase,
    ...finiteNumbers(report),
    ...(typeof code === 'string' && { code }),
    ...(typeof retryable === 'boolean' && { retryable }),
  }
}

const finiteNumbers = (report: PlainRecord): Partial<Record<(typeof numbers)[number], number>> =>
  Object.fromEntries(
    numbers.filter((name) => Number.isFinite(report[name])).map((name) => [name, report[name]]),
  )
