// Shares the phone's one scan among all who want to hear of devices.

import { appState } from '../platform/app-state'
import type { BluetoothDevice, BluetoothManager } from '../platform/bluetooth'
import { callListeners } from '../platform/listeners'
import { startLimit, wait } from '../platform/wait'
import { type BleAdvertisement, mapAdvertisement, type ScannedPeripheral } from './advertisement'
import { type BleFoundationError, bleErrorDiagnostic, normalizeBleError } from './ble-error'
import type { BleDriverRegistry } from './driver-registry'
import { normalizeBleMacAddress } from './mac-address'
import { normalizeBleId } from './peripheral-id'
import { requiredPeripheralId } from './sessions/sessions'
import type { BleTrace } from './trace'

export type BleScanState = 'starting' | 'scanning' | 'stopped' | 'error'

/** After "stopped" or "error" nothing more comes. */
export type BleScanListener = {
  onDevice(peripheral: ScannedPeripheral): void
  onStateChange?(state: BleScanState): void
  onError?(error: BleFoundationError): void
}

export type BleScanOptions = {
  /** Otherwise each device is reported once. */
  allowDuplicates?: boolean
  /** Until stopped when left out. */
  durationMs?: number
  /** Stops it at once, also where it has yet to start. */
  signal?: AbortSignal
}

export type BleScanHandle = { id: string; stop(): Promise<void> }

type Consumer = {
  id: string
  listener: BleScanListener
  allowDuplicates: boolean
  given: Set<string>
  stopLimit?: () => void
}

type Parts = {
  manager: BluetoothManager
  platform: string
  registry: BleDriverRegistry
  trace: BleTrace
  now: () => number
  assertReady: () => Promise<void>
  inRadioTurn: RadioTurns
}

/** Android opens links and starts scans one after the other. What began to count its time earlier would count the wait for others. */
export type RadioTurns = <Result>(work: () => Promise<Result>) => Promise<Result>

/** Android refuses whoever starts a sixth scan within half a minute, by its own clock: it hears of each a moment later. */
const androidStarts = 5
const androidStartsMs = 30_500

export class BleScanner {
  readonly #parts: Parts
  readonly #consumers = new Map<string, Consumer>()
  readonly #lastAdvertisements = new Map<string, BleAdvertisement>()
  /** By hardware address: each scan hears all devices, whichever it was started for. */
  readonly #lastHeard = new Map<string, ScannedPeripheral>()
  #scanCount = 0
  /** From the moment the phone's scan begins to start. */
  #isRunning = false
  /** Tells the reports of the running scan from those of earlier ones. */
  #generation = 0
  /** What the running scan has heard, by device: iOS reports each only once, and some want to hear of it later. */
  readonly #heard = new Map<string, ScannedPeripheral>()
  /** Settles, without failing, when the phone has answered a start. */
  #pendingStart: Promise<void> | null = null
  /** The latest ones. */
  #startTimes: number[] = []

  constructor(parts: Parts) {
    this.#parts = parts
  }

  lastAdvertisement(peripheralId: string): BleAdvertisement | null {
    const advertisement = this.#lastAdvertisements.get(requiredPeripheralId(peripheralId))
    return advertisement ? { ...advertisement } : null
  }

  lastHeard(hardwareMac: string): ScannedPeripheral | null {
    return this.#lastHeard.get(normalizeBleMacAddress(hardwareMac) ?? '') ?? null
  }

  /** How long the phone refuses a new scan; the one that runs is shared, unless it has yet to start. */
  refusesForMs(): number {
    const { platform, now } = this.#parts
    const [earliest] = this.#startTimes
    const isScanning = this.#isRunning && !this.#pendingStart
    if (platform !== 'android' || isScanning || earliest === undefined) return 0
    return this.#startTimes.length < androidStarts ? 0 : Math.max(0, earliest + androidStartsMs - now())
  }

  async start(
    listener: BleScanListener,
    { allowDuplicates = false, durationMs = 0, signal }: BleScanOptions = {},
  ): Promise<BleScanHandle> {
    const { trace, assertReady } = this.#parts
    trace.record({ name: 'ble.scan.requested', data: { consumerCount: this.#consumers.size + 1 } })
    await this.#orRecordFailure(assertReady())

    this.#scanCount += 1
    const id = `scan-${this.#scanCount}`
    const consumer: Consumer = { id, listener, allowDuplicates, given: new Set() }
    const stop = () => this.#stop(consumer)
    if (signal?.aborted) return { id, stop }
    signal?.addEventListener('abort', stop)
    this.#consumers.set(id, consumer)
    tell(consumer, 'starting')
    // Nothing would end it: no timer runs in an app that Android has hidden.
    if (appState.current() === 'background') await this.#stop(consumer)
    const begun = this.#begin(consumer, durationMs)
    // Nobody who has to stop it first, as to open a link, waits until the phone allows it. The listener hears of a failure.
    if (this.refusesForMs() > 0) begun.catch(() => {})
    else await begun
    return { id, stop }
  }

  async #begin(consumer: Consumer, durationMs: number) {
    await this.#orRecordFailure(this.#ensurePhoneScans(consumer))
    // Whoever was stopped while the scan started has heard so.
    if (!this.#consumers.has(consumer.id)) return
    tell(consumer, 'scanning')
    this.#parts.trace.record({ name: 'ble.scan.started', data: { consumerCount: this.#consumers.size } })
    if (durationMs > 0) consumer.stopLimit = startLimit(durationMs, () => void this.#stop(consumer))
    this.#catchUp(consumer)
  }

  async stopAll() {
    const consumers = this.#takeConsumers()
    for (const consumer of consumers) tell(consumer, 'stopped')
    await this.#stopPhoneScan()
    this.#parts.trace.record({
      name: 'ble.scan.stopped',
      data: { consumerCount: consumers.length, reason: 'all-consumers-stopped' },
    })
  }

  /** Gives what the running scan has heard already. */
  #catchUp(consumer: Consumer) {
    for (const [key, peripheral] of this.#heard) {
      // It may have found what it was looking for.
      if (this.#consumers.has(consumer.id)) give(consumer, key, peripheral)
    }
  }

  async #orRecordFailure(step: Promise<void>) {
    try {
      await step
    } catch (failure) {
      this.#parts.trace.record({ name: 'ble.scan.failed', level: 'error', data: bleErrorDiagnostic(failure) })
      throw failure
    }
  }

  async #stop(consumer: Consumer) {
    if (!this.#consumers.delete(consumer.id)) return
    consumer.stopLimit?.()
    tell(consumer, 'stopped')
    if (this.#consumers.size === 0) await this.#stopPhoneScan()
  }

  async #ensurePhoneScans(consumer: Consumer) {
    // A start that was overtaken by a stop has to be over before the next one.
    while (!this.#isRunning && this.#pendingStart) await this.#pendingStart
    if (this.#isRunning) await this.#pendingStart
    else if (this.#consumers.has(consumer.id)) await this.#startPhoneScan()
  }

  async #startPhoneScan() {
    const { platform } = this.#parts
    const refusesForMs = this.refusesForMs()
    this.#generation += 1
    this.#isRunning = true
    this.#heard.clear()
    const generation = this.#generation
    const isCurrent = () => this.#isRunning && this.#generation === generation
    const startNow = async () => {
      if (!isCurrent()) return
      this.#startTimes = [...this.#startTimes, this.#parts.now()].slice(-androidStarts)
      await this.#parts.manager.startScan(
        {
          allowDuplicates: [...this.#consumers.values()].some(({ allowDuplicates }) => allowDuplicates),
          balanced: platform === 'android',
        },
        {
          onDevice: (device) => {
            if (isCurrent()) this.#publish(device)
          },
          onError: (failure) => {
            if (isCurrent()) this.#endWithPhoneError(failure)
          },
        },
      )
    }
    const start = wait(refusesForMs).then(() => this.#parts.inRadioTurn(startNow))
    const forgetStart = () => {
      this.#pendingStart = null
    }
    this.#pendingStart = start.then(forgetStart, forgetStart)
    try {
      await start
    } catch (failure) {
      if (!isCurrent()) return
      const error = normalizeBleError(failure)
      this.#endWithError(error)
      throw error
    }
  }

  async #stopPhoneScan() {
    if (!this.#isRunning && !this.#pendingStart) return
    this.#isRunning = false
    this.#generation += 1
    try {
      await this.#parts.manager.stopScan()
    } catch {
      // Late reports are ignored anyway.
    }
  }

  #endWithPhoneError(failure: unknown) {
    const error = normalizeBleError(failure)
    this.#parts.trace.record({
      name: 'ble.scan.native-error',
      level: 'error',
      data: bleErrorDiagnostic(error),
    })
    this.#endWithError(error)
  }

  #endWithError(error: BleFoundationError) {
    this.#isRunning = false
    this.#generation += 1
    for (const consumer of this.#takeConsumers()) {
      tell(consumer, 'error')
      callListeners([() => consumer.listener.onError?.(error)])
    }
  }

  #takeConsumers(): Consumer[] {
    const consumers = [...this.#consumers.values()]
    this.#consumers.clear()
    for (const { stopLimit } of consumers) stopLimit?.()
    return consumers
  }

  #publish(device: BluetoothDevice) {
    const { registry, trace, now } = this.#parts
    const advertisement = mapAdvertisement(device, now())
    const matches = registry.match(advertisement)
    const [preferred] = matches
    if (!preferred) return
    const id = normalizeBleId(advertisement.peripheralId)
    this.#lastAdvertisements.set(id, advertisement)

    const hardwareMac = preferred.hardwareMac ?? null
    const peripheral = { ...advertisement, matches, preferredDriverId: preferred.driver.id, hardwareMac }
    const deviceRef = trace.deviceRef(id)
    trace.record({
      name: 'ble.scan.matched-device',
      detailOnly: true,
      sampleKey: `scan:${deviceRef}`,
      minimumIntervalMs: 2000,
      data: {
        deviceRef,
        preferredDriverId: preferred.driver.id,
        hardwareIdentityAvailable: hardwareMac !== null,
        matchingDriverCount: matches.length,
        rssi: advertisement.rssi,
        connectable: advertisement.isConnectable,
      },
    })

    // One device may show up under several peripheral ids.
    const key = normalizeBleId(hardwareMac || id)
    this.#heard.set(key, peripheral)
    if (hardwareMac) this.#lastHeard.set(hardwareMac, peripheral)
    for (const consumer of this.#consumers.values()) give(consumer, key, peripheral)
  }
}

function give({ listener, allowDuplicates, given }: Consumer, key: string, peripheral: ScannedPeripheral) {
  if (given.has(key) && !allowDuplicates) return
  given.add(key)
  callListeners([() => listener.onDevice(peripheral)])
}

const tell = ({ listener }: Consumer, state: BleScanState) =>
  callListeners([() => listener.onStateChange?.(state)])
