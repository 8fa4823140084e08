// Updates a strip's firmware, one strip at a time. The update goes on when its screen is closed; until it has ended nobody
// else may talk to the strip.

import { beginLightOtaExclusivity } from '../../../device-control'
import type { FirmwareFile } from '../../../platform/light-ota'
import { callListeners } from '../../../platform/listeners'
import { wait } from '../../../platform/wait'
import {
  createGardenLightOtaClient,
  type LightOtaClient,
  type LightOtaProgressEvent,
  type TransferPhase,
} from './light-ota-client'

export type LightOtaPhase = 'idle' | 'file-selected' | TransferPhase | 'reconnecting'

export type LightOtaState = {
  phase: LightOtaPhase
  /** The strip that is updated, or was last. */
  deviceId: string | null
  /** Names the transfer. */
  taskId: string | null
  firmware: FirmwareFile | null
  /** Confirmed by the strip. */
  bytesSent: number
  totalBytes: number
  /** From 0. */
  sectorIndex: number
  /** 0 when nobody knows. */
  sectorCount: number
  sectorRetryCount: number
  errorCode: string | null
  retryable: boolean
  /** Once the update is complete: whether the strip takes commands again. */
  reconnected: boolean | null
}

export type LightOtaRequest = {
  deviceId: string
  /** For a strip that may still wait in its update mode, and then can't be connected as usual. */
  recoveryPeripheralId: string
  coordination: LightOtaCoordination
}

/** What only the rest of the app can do. */
export type LightOtaCoordination = {
  /** Leaves the strip in its update mode, and gives the peripheral id under which it waits there. */
  enterOta(): Promise<string>
  disconnect(): Promise<unknown>
  /** Completes when the strip is connected as usual. */
  reconnect(): Promise<unknown>
}

const idle: LightOtaState = {
  phase: 'idle',
  deviceId: null,
  taskId: null,
  firmware: null,
  bytesSent: 0,
  totalBytes: 0,
  sectorIndex: 0,
  sectorCount: 0,
  sectorRetryCount: 0,
  errorCode: null,
  retryable: false,
  reconnected: null,
}

const restingPhases: ReadonlySet<LightOtaPhase> = new Set(['idle', 'file-selected', 'completed', 'failed'])

export const isLightOtaRunning = (phase: LightOtaPhase) => !restingPhases.has(phase)

/** The user stays with a strip that is being updated. */
export const isLightOtaNavigationLocked = isLightOtaRunning

/** One update, from its start to its end. */
type Run = Pick<LightOtaRequest, 'deviceId' | 'coordination'> & {
  peripheralId: string
  /** Lets the rest of the app talk to the strip again. */
  release(): void
  /** From the transfer's start to its last report. */
  isTransferring: boolean
}

export class LightOtaService {
  readonly #client: LightOtaClient
  readonly #listeners = new Set<(state: LightOtaState) => void>()
  #state = idle
  #run: Run | null = null
  #isFollowingTransfers = false
  /** Where strips wait in their update mode, by device id: after a failure they needn't be sent there again. */
  readonly #otaTargets = new Map<string, string>()

  constructor(client = createGardenLightOtaClient()) {
    this.#client = client
  }

  get state(): LightOtaState {
    return this.#state
  }

  /** Calls the listener at once, and gives the function that removes it. */
  subscribe = (listener: (state: LightOtaState) => void): (() => void) => {
    this.#listeners.add(listener)
    listener(this.#state)
    return () => void this.#listeners.delete(listener)
  }

  /** Forgets an earlier update. */
  async pickFirmware(): Promise<FirmwareFile | null> {
    this.#assertResting()
    const firmware = await this.#client.pickFirmware()
    if (!firmware) return null
    this.#assertResting()
    this.#publish({ ...idle, phase: 'file-selected', firmware, totalBytes: firmware.sizeBytes })
    return firmware
  }

  /** Completes when the transfer has begun. The state tells the rest. */
  async start({ deviceId, recoveryPeripheralId, coordination }: LightOtaRequest): Promise<void> {
    const { firmware } = this.#state
    if (!firmware) throw new Error('ota_file_invalid')
    this.#assertResting()
    const release = beginLightOtaExclusivity(deviceId)
    const run: Run = { deviceId, coordination, release, peripheralId: '', isTransferring: false }
    this.#run = run
    this.#publish({
      phase: 'preparing',
      deviceId,
      taskId: null,
      errorCode: null,
      retryable: false,
      reconnected: null,
    })
    try {
      run.peripheralId = await this.#findTarget(run, recoveryPeripheralId)
      await coordination.disconnect()
      await this.#transfer(run, firmware)
    } catch (error) {
      if (this.#run === run) this.#fail(failureCode(error))
      throw error
    }
  }

  /** An update of another strip that has ended is of no interest any more. */
  prepareForDevice(deviceId: string): void {
    const { phase, deviceId: updated } = this.#state
    if (!isLightOtaRunning(phase) && updated !== null && updated !== deviceId) this.#publish(idle)
  }

  #assertResting() {
    if (isLightOtaRunning(this.#state.phase)) throw new Error('ota_already_running')
  }

  async #findTarget({ deviceId, coordination }: Run, recoveryPeripheralId: string): Promise<string> {
    const known = this.#otaTargets.get(deviceId)
    if (known) return known
    try {
      const peripheralId = await coordination.enterOta()
      this.#otaTargets.set(deviceId, peripheralId)
      return peripheralId
    } catch (error) {
      if (failureCode(error) === 'ota_connection_required' && recoveryPeripheralId)
        return recoveryPeripheralId
      throw error
    }
  }

  async #transfer(run: Run, firmware: FirmwareFile) {
    if (!this.#isFollowingTransfers) this.#client.subscribe((event) => this.#follow(event))
    this.#isFollowingTransfers = true
    run.isTransferring = true
    const { taskId } = await this.#client.start(run.peripheralId, firmware.uri)
    if (this.#run !== run) return
    // Its first report may have come before this answer.
    if (this.#state.taskId === null) this.#publish({ taskId })
    else if (this.#state.taskId !== taskId) throw new Error('ota_task_mismatch')
  }

  #follow({ phase, taskId, code, retryable = false, ...progress }: LightOtaProgressEvent) {
    const run = this.#run
    const isOther = this.#state.taskId !== null && this.#state.taskId !== taskId
    if (!run?.isTransferring || isOther) return

    if (phase === 'starting') this.#otaTargets.set(run.deviceId, run.peripheralId)
    if (phase === 'failed') this.#forgetLostTarget(run, code)
    this.#publish({ ...progress, phase, taskId, errorCode: code ?? null, retryable })
    if (phase === 'failed') this.#release()
    if (phase === 'completed') void this.#complete(run)
  }

  async #complete(run: Run) {
    run.isTransferring = false
    this.#otaTargets.delete(run.deviceId)
    this.#publish({ phase: 'reconnecting' })
    const reconnected = await reconnectUntilStable(run.coordination)
    this.#release()
    this.#publish({ phase: 'completed', firmware: null, reconnected })
  }

  #fail(errorCode: string) {
    if (this.#run) this.#forgetLostTarget(this.#run, errorCode)
    this.#publish({ phase: 'failed', errorCode, retryable: !finalErrors.has(errorCode) })
    this.#release()
  }

  /** The strip doesn't wait there any more: the next update has to ask it again. */
  #forgetLostTarget({ deviceId }: Run, errorCode: string | undefined) {
    if (errorCode && lostTargetErrors.has(errorCode)) this.#otaTargets.delete(deviceId)
  }

  #release() {
    this.#run?.release()
    this.#run = null
  }

  #publish(change: Partial<LightOtaState>) {
    this.#state = { ...this.#state, ...change }
    callListeners(this.#listeners, this.#state)
  }
}

/** Trying again wouldn't help. */
const finalErrors = new Set([
  'ota_file_invalid',
  'ota_native_unavailable',
  'ota_not_supported',
  'ota_enter_ack_invalid',
])

const lostTargetErrors = new Set(['ota_target_not_found', 'ota_service_not_found'])

/** A strip that has just restarted may drop its first connections. */
async function reconnectUntilStable({ reconnect }: LightOtaCoordination): Promise<boolean> {
  await wait(2500)
  for (let attempt = 1; attempt <= 5; attempt++) {
    if (attempt > 1) await wait(1000)
    try {
      await reconnect()
      await wait(750)
      await reconnect()
      return true
    } catch {}
  }
  return false
}

export function failureCode(error: unknown): string {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown }
  if (typeof code === 'string' && code) return code
  return typeof message === 'string' && message ? message : 'ota_internal_error'
}

let service: LightOtaService | null = null

/** The one of the app. */
export function getLightOtaService(): LightOtaService {
  service ??= new LightOtaService()
  return service
}
