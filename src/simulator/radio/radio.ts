// A Bluetooth radio for simulated devices. As on a phone, answers and reports come in a later turn.

import { decodeBase64, encodeBase64 } from '../../platform/base64'
import type {
  BleCharacteristicRef,
  BluetoothDevice,
  BluetoothDisconnectionListener,
  BluetoothFailure,
  BluetoothManager,
  BluetoothScanListener,
  BluetoothScanOptions,
  BluetoothState,
  BluetoothSubscription,
  BluetoothValueListener,
} from '../../platform/bluetooth'
import { createQueue } from '../../platform/queue'
import { wait } from '../../platform/wait'
import type { SimulatedPeripheral } from './peripheral'
import { deviceOf, findCharacteristic, findService, linkedDeviceOf } from './radio-attributes'
import * as failures from './radio-failures'

export type RadioStep =
  | 'scan'
  | 'connect'
  | 'disconnect'
  | 'discover'
  | 'services'
  | 'characteristics'
  | 'read'
  | 'write'
  | 'monitor'

export type RadioFault = {
  at: RadioStep
  /** Every device when left out. */
  deviceId?: string
  /** A step that hangs ends only when it is cancelled or its link is lost. */
  effect: 'hang' | 'fail' | 'lose-link' | { delayMs: number }
}

/**
 * One connection. A reconnected device gets a new object, so comparing by identity tells an old
 * link from its successor.
 */
type Link = {
  peripheral: SimulatedPeripheral
  isDiscovered: boolean
  /** What runs on the link; aborting an operation fails it with the reason given. */
  operations: Set<AbortController>
  /**
   * Keyed by the operation that keeps the monitor alive, so that its end also takes the listener
   * away.
   */
  monitors: Map<AbortController, Monitor>
}

type Monitor = { service: string; characteristic: string; listener: BluetoothValueListener }

type Scan = {
  options: BluetoothScanOptions
  listener: BluetoothScanListener
  /**
   * Ids of the devices already told to the listener in this scan.
   */
  reported: Set<string>
  /**
   * Missing until the scan begins to listen, which may be well after it was asked for.
   */
  timer?: ReturnType<typeof setTimeout>
}

// What a phone settles on when it isn't asked for a size.
const usualMtu = 185

export type SimulatedRadioOptions = {
  state?: BluetoothState
  scanIntervalMs?: number
  latencyMs?: number
  /**
   * Android opens and closes links one after the other, and counts a link as up until its turn to close has come. One
   * device that doesn't answer keeps all others waiting, and scans too, although they count as begun. It refuses a sixth
   * scan within 30 seconds.
   */
  linksInTurn?: boolean
}

export class SimulatedRadio implements BluetoothManager {
  /** What goes wrong, for as long as it stands here. */
  faults: RadioFault[] = []
  #state: BluetoothState
  readonly #scanIntervalMs: number
  readonly #latencyMs: number
  readonly #peripherals = new Map<string, SimulatedPeripheral>()
  readonly #links = new Map<string, Link>()
  /**
   * Attempts still under way, at most one for a device; an established link is found in #links
   * instead.
   */
  readonly #connecting = new Map<string, AbortController>()
  /** Null where links open and close side by side. */
  readonly #linkTurns: ReturnType<typeof createQueue> | null
  /** Ended for the app, while the phone has yet to close them. */
  readonly #closing = new Set<Link>()
  /**
   * Running operations by the id under which the app may cancel them.
   */
  readonly #transactions = new Map<string, AbortController>()
  readonly #stateListeners = new Set<(state: BluetoothState) => void>()
  /**
   * Each watch is an object of its own, so the same listener can watch twice and be removed once.
   */
  readonly #disconnectionWatches = new Set<{ deviceId: string; listener: BluetoothDisconnectionListener }>()
  #scan: Scan | null = null
  /**
   * When scans were asked for, refused ones included; filled only where links take turns.
   */
  readonly #scanStarts: number[] = []

  constructor({
    state = 'PoweredOn',
    scanIntervalMs = 500,
    latencyMs = 0,
    linksInTurn = false,
  }: SimulatedRadioOptions = {}) {
    this.#state = state
    this.#scanIntervalMs = scanIntervalMs
    this.#latencyMs = latencyMs
    this.#linkTurns = linksInTurn ? createQueue() : null
  }

  /** Brings a device into range. */
  add(peripheral: SimulatedPeripheral) {
    // A device with the same id, whatever its case, replaces the one before.
    this.#peripherals.set(keyOf(peripheral.id), peripheral)
  }

  /** Takes a device out of range. */
  remove(deviceId: string) {
    this.#peripherals.delete(keyOf(deviceId))
    // The link holds its own reference to the device, so it would outlive the removal if it
    // weren't dropped here.
    this.dropLink(deviceId)
  }

  /** Switches the radio off or on, or takes away the app's right to use it. */
  setState(state: BluetoothState) {
    // Set before anything is aborted, so that whoever reacts by trying again already finds the
    // radio unusable.
    this.#state = state
    for (const listener of this.#stateListeners) queueMicrotask(() => listener(state))
    // Switching on brings back no link and no scan; the app has to ask for them again.
    if (state === 'PoweredOn') return
    const error = failures.radioUnusable(state)
    for (const attempt of this.#connecting.values()) attempt.abort(error)
    for (const link of this.#links.values()) this.#endLink(link, error)
    this.failScan(error)
  }

  /** Ends a running scan with an error. */
  failScan(error = failures.scanStartFailed()) {
    // Without a running scan there is nobody to tell, and nothing happens.
    const scan = this.#endScan()
    if (scan) queueMicrotask(() => scan.listener.onError(error))
  }

  dropLink(deviceId: string) {
    const link = this.#links.get(keyOf(deviceId))
    if (link) this.#endLink(link, failures.deviceDisconnected(deviceId))
  }

  /** The phone no longer hears the device's notifications, while the link stays. */
  breakNotifications(deviceId: string) {
    const monitors = this.#links.get(keyOf(deviceId))?.monitors ?? []
    for (const [operation, { characteristic }] of monitors) {
      // Aborting ends the monitor's operation, and its listener hears the failure through onError.
      operation.abort(failures.notifyChangeFailed(characteristic))
    }
  }

  get connectedIds() {
    // Leaves out links that are still waiting to close, unlike isConnected.
    return [...this.#links.values()].map(({ peripheral }) => peripheral.id)
  }

  get isScanning() {
    // True from the moment a scan is asked for, even before it has begun to listen.
    return this.#scan !== null
  }

  async state() {
    return this.#state
  }

  watchState(listener: (state: BluetoothState) => void): BluetoothSubscription {
    this.#stateListeners.add(listener)
    queueMicrotask(() => {
      // The listener may have been removed before this runs, and it gets the state of this moment
      // rather than that of the call.
      if (this.#stateListeners.has(listener)) listener(this.#state)
    })
    return { remove: () => void this.#stateListeners.delete(listener) }
  }

  async startScan(options: BluetoothScanOptions, listener: BluetoothScanListener) {
    this.#assertUsable()
    // There is one scan at a time. The earlier one ends without its listener being told, and does
    // so even if the new one is then refused.
    this.#endScan()
    if (this.#linkTurns) {
      this.#scanStarts.push(Date.now())
      // Of the last six starts, this one included, the first. With starts at 0, 5, 10, 15, 20 and
      // 25 seconds, the sixth compares 25 with 0 and is refused. Another at 31 compares with 5 and
      // is refused too, because the refused start counts.
      const [fifthLast = 0] = this.#scanStarts.slice(-6)
      if (this.#scanStarts.length > 5 && Date.now() - fifthLast < 30_000) throw failures.scanStartFailed()
    }
    const scan: Scan = { options, listener, reported: new Set() }
    this.#scan = scan
    try {
      await this.#stumble('scan', null, failures.scanStartFailed)
    } catch (error) {
      // By now a newer scan may have taken the place, and that one must go on.
      if (this.#scan === scan) this.#endScan()
      throw error
    }
    const report = () => {
      // The next round is set before devices are reported, so that a listener which stops the scan
      // from within its callback also clears this timer.
      scan.timer = setTimeout(report, this.#scanIntervalMs)
      this.#reportDevices(scan)
    }
    const listen = async () => {
      // It may have been stopped while it started.
      if (this.#scan === scan) scan.timer = setTimeout(report)
    }
    // Not awaited: startScan resolves although the turn to listen may still be held up by a link
    // that is opening.
    void (this.#linkTurns ? this.#linkTurns(listen) : listen())
  }

  async stopScan() {
    this.#endScan()
  }

  async isConnected(deviceId: string) {
    const key = keyOf(deviceId)
    // A link that was ended but waits for its turn to close still counts as connected here.
    return this.#links.has(key) || [...this.#closing].some(({ peripheral }) => keyOf(peripheral.id) === key)
  }

  async signalStrength(deviceId: string) {
    const link = this.#links.get(keyOf(deviceId))
    if (!link) throw failures.deviceNotConnected(deviceId)
    // Null when the link stands but the device is silent at the moment.
    return link.peripheral.advertise()?.rssi ?? null
  }

  async devices(deviceIds: string[]) {
    // Needs no link; ids of devices that aren't in range are left out of the answer.
    return deviceIds
      .map((id) => this.#peripherals.get(keyOf(id)))
      .filter((peripheral) => peripheral !== undefined)
      .map(linkedDeviceOf)
  }

  async connect(deviceId: string, { requestMtu = usualMtu }: { requestMtu?: number } = {}) {
    this.#assertUsable()
    const key = keyOf(deviceId)
    if (this.#links.has(key)) throw failures.deviceAlreadyConnected(deviceId)
    // A second attempt for the same device takes over, and the first caller gets a cancellation.
    this.#connecting.get(key)?.abort(failures.operationCancelled())
    const attempt = new AbortController()
    this.#connecting.set(key, attempt)
    const { signal } = attempt
    const open = async () => {
      // The attempt may have been aborted while it waited in the queue; it must not open a link
      // then.
      signal.throwIfAborted()
      // Racing inside the turn as well lets an aborted attempt give up its place in the queue at
      // once, even if opening hangs.
      return untilAborted(signal, this.#openLink(deviceId, requestMtu, signal))
    }
    try {
      // The outer race answers the caller on abort while the attempt still waits for its turn.
      return await untilAborted(signal, this.#linkTurns ? this.#linkTurns(open) : open())
    } finally {
      // A newer attempt may stand under this key by now, and must stay cancellable.
      if (this.#connecting.get(key) === attempt) this.#connecting.delete(key)
    }
  }

  async disconnect(deviceId: string) {
    const attempt = this.#connecting.get(keyOf(deviceId))
    const link = this.#links.get(keyOf(deviceId))
    if (!attempt && !link) throw failures.deviceNotConnected(deviceId)
    // Only a fault makes this step take time; otherwise the link ends without the usual latency.
    if (this.#faultAt('disconnect', deviceId)) {
      await this.#stumble('disconnect', deviceId, () => failures.operationCancelled())
    }
    attempt?.abort(failures.operationCancelled())
    // Does nothing if the link went while the fault was delaying this call. Null marks an end that
    // was asked for.
    if (link) this.#endLink(link, null)
  }

  watchDisconnection(deviceId: string, listener: BluetoothDisconnectionListener): BluetoothSubscription {
    const watch = { deviceId, listener }
    this.#disconnectionWatches.add(watch)
    return { remove: () => void this.#disconnectionWatches.delete(watch) }
  }

  discover(deviceId: string, transactionId: string) {
    const failure = () => failures.discoveryFailed(deviceId)
    return this.#operate('discover', deviceId, transactionId, failure, (link) => {
      // Kept on the link rather than the device, so each new connection needs its own discovery.
      link.isDiscovered = true
      return linkedDeviceOf(link.peripheral)
    })
  }

  services(deviceId: string) {
    const failure = () => failures.servicesNotDiscovered(deviceId)
    return this.#operate('services', deviceId, null, failure, (link) => {
      if (!link.isDiscovered) throw failure()
      return [...link.peripheral.services.keys()]
    })
  }

  characteristics(deviceId: string, serviceUuid: string) {
    const failure = () => failures.serviceNotFound(deviceId, serviceUuid)
    return this.#operate('characteristics', deviceId, null, failure, (link) =>
      findService(link, serviceUuid).characteristics.map(({ uuid }) => uuid),
    )
  }

  read(deviceId: string, characteristic: BleCharacteristicRef, transactionId: string) {
    const failure = (cause?: unknown) =>
      failures.characteristicReadFailed(characteristic.characteristicUuid, cause)
    return this.#operate('read', deviceId, transactionId, failure, async (link) => {
      const { service, uuid } = findCharacteristic(link, characteristic, 'read', failure)
      // A rejection by the device becomes a read failure that carries the device's message as its
      // reason.
      return encodeBase64(await orFail(link.peripheral.read(service, uuid), failure))
    })
  }

  write(
    deviceId: string,
    characteristic: BleCharacteristicRef,
    value: string,
    { withResponse, transactionId }: { withResponse: boolean; transactionId: string },
  ) {
    const failure = (cause?: unknown) =>
      failures.characteristicWriteFailed(characteristic.characteristicUuid, cause)
    return this.#operate('write', deviceId, transactionId, failure, async (link) => {
      const ability = withResponse ? 'write' : 'write-without-response'
      const { service, uuid } = findCharacteristic(link, characteristic, ability, failure)
      // The device gets the bytes either way; withResponse only decides whether the outcome is
      // waited for.
      const written = link.peripheral.write(service, uuid, decodeBase64(value))
      // Without a response nobody hears how the device took it.
      if (withResponse) await orFail(written, failure)
      else written.catch(() => {})
    })
  }

  monitor(
    deviceId: string,
    characteristic: BleCharacteristicRef,
    listener: BluetoothValueListener,
    transactionId: string,
  ): BluetoothSubscription {
    const failure = () => failures.notifyChangeFailed(characteristic.characteristicUuid)
    // Listening is an operation that lasts until something ends it.
    this.#operate('monitor', deviceId, transactionId, failure, (link, operation) => {
      const { service, uuid } = findCharacteristic(link, characteristic, 'notify', failure)
      // Notifications reach the listener from here on, so those sent while the step was still
      // starting are missed.
      link.monitors.set(operation, { service, characteristic: uuid, listener })
      return forever()
    }).catch((error) => listener.onError(error))
    // Removal is a cancellation, so a monitor that still runs hears 'Operation was cancelled'
    // through onError.
    return { remove: () => void this.cancelTransaction(transactionId) }
  }

  async cancelTransaction(transactionId: string) {
    // An unknown or finished id is ignored.
    this.#transactions.get(transactionId)?.abort(failures.operationCancelled())
  }

  async destroy() {
    this.#endScan()
    // Pending calls still fail with this reason. Disconnection watches hear nothing, because they
    // are cleared below before their queued reports run.
    for (const attempt of this.#connecting.values()) attempt.abort(failures.managerDestroyed())
    for (const link of this.#links.values()) this.#endLink(link, failures.managerDestroyed())
    this.#stateListeners.clear()
    this.#disconnectionWatches.clear()
  }

  async #openLink(deviceId: string, mtu: number, signal: AbortSignal): Promise<BluetoothDevice> {
    await this.#stumble('connect', deviceId, () => failures.connectionFailed(deviceId))
    let peripheral = this.#peripherals.get(keyOf(deviceId))
    // A phone goes on waiting for a device that it can't hear, or that another one has.
    while (!peripheral?.advertise()?.isConnectable) {
      await wait(this.#scanIntervalMs)
      // The race in connect only drops the outcome and doesn't stop this loop, so the loop has to
      // look for itself.
      signal.throwIfAborted()
      // Looked up anew each round, since the device may have been added, removed or replaced
      // during the wait.
      peripheral = this.#peripherals.get(keyOf(deviceId))
    }
    // Covers an abort during the connecting delay when the device can be connected at once and the
    // loop never runs. Without it a link would arise that nobody asked for.
    signal.throwIfAborted()

    const link: Link = { peripheral, isDiscovered: false, operations: new Set(), monitors: new Map() }
    // Registered before the device is told, so that a device which drops the link from within
    // connected finds it here.
    this.#links.set(keyOf(deviceId), link)
    peripheral.connected({
      notify: (service, characteristic, value) => this.#notify(link, service, characteristic, value),
      drop: () => this.#endLink(link, failures.deviceDisconnected(peripheral.id)),
    })
    // The requested size is granted as it is: 185 unless the caller names another.
    return { ...linkedDeviceOf(peripheral), mtu }
  }

  #endLink(link: Link, error: BluetoothFailure | null) {
    const { id } = link.peripheral
    // Ends a link once only. A late drop from an earlier connection finds another link, or none,
    // and leaves it alone.
    if (this.#links.get(keyOf(id)) !== link) return
    // Removed before the device is told, so that a drop from within disconnected does nothing
    // more.
    this.#links.delete(keyOf(id))
    link.peripheral.disconnected()
    if (this.#linkTurns) {
      // Gone for operations from now on, but isConnected still counts it until the queue reaches
      // the closing turn.
      this.#closing.add(link)
      void this.#linkTurns(async () => this.#closing.delete(link))
    }
    for (const watch of this.#disconnectionWatches) {
      // Phones don't say why, not even of a link that was lost.
      queueMicrotask(() => {
        // A watch removed between the loss and this turn must stay silent.
        if (watch.deviceId === id && this.#disconnectionWatches.has(watch)) watch.listener(null, id)
      })
    }
    // Even when the app ended the link itself and error is null, running operations need a reason
    // to fail with.
    for (const operation of link.operations) operation.abort(error ?? failures.deviceDisconnected(id))
  }

  /**
   * The common path of what runs on a link: find the link, register the operation, pass the
   * simulated delay or fault, then do the work. cancelTransaction and #endLink reach the operation
   * through its controller, and the caller is answered as soon as that aborts. Checks fail as
   * rejections, not as synchronous throws.
   */
  async #operate<Result>(
    at: RadioStep,
    deviceId: string,
    transactionId: string | null,
    failure: () => BluetoothFailure,
    work: (link: Link, operation: AbortController) => Result | Promise<Result>,
  ): Promise<Result> {
    this.#assertUsable()
    const link = this.#links.get(keyOf(deviceId))
    if (!link) throw failures.deviceNotConnected(deviceId)
    const operation = new AbortController()
    link.operations.add(operation)
    if (transactionId !== null) this.#transactions.set(transactionId, operation)
    const run = async () => {
      await this.#stumble(at, deviceId, failure)
      // An operation cancelled during the delay must not touch the device.
      operation.signal.throwIfAborted()
      return work(link, operation)
    }
    try {
      return await untilAborted(operation.signal, run())
    } finally {
      // Runs after success, failure and abort alike. For a monitor this is where its listener is
      // let go.
      link.operations.delete(operation)
      link.monitors.delete(operation)
      if (transactionId !== null) this.#transactions.delete(transactionId)
    }
  }

  /** Takes the time that a step takes, and lets it fall over the fault in its way. */
  async #stumble(at: RadioStep, deviceId: string | null, failure: () => BluetoothFailure) {
    const effect = this.#faultAt(at, deviceId)?.effect
    // Never returns; only a race with an abort signal frees the caller.
    if (effect === 'hang') await forever()
    if (effect === 'fail') throw failure()
    // While connecting there is no link to drop yet, so the step just fails. A scan has no device,
    // and this effect leaves it with the usual latency.
    if (effect === 'lose-link' && deviceId !== null) {
      this.dropLink(deviceId)
      throw failures.deviceDisconnected(deviceId)
    }
    // With a latency of 20 and a delayMs of 50 the step takes 70 ms.
    await wait(this.#latencyMs + (typeof effect === 'object' ? effect.delayMs : 0))
  }

  #faultAt(at: RadioStep, deviceId: string | null) {
    // The first match counts and isn't used up, so it strikes again until the list is changed.
    return this.faults.find(
      (candidate) =>
        candidate.at === at &&
        (candidate.deviceId === undefined || keyOf(candidate.deviceId) === keyOf(deviceId ?? '')),
    )
  }

  #notify(link: Link, service: string, characteristic: string, value: Uint8Array) {
    const base64 = encodeBase64(value)
    for (const [operation, monitor] of link.monitors) {
      // Plain comparison suffices, as monitors keep the UUIDs in the device's own spelling; the
      // device has to notify with the same ones.
      if (monitor.service !== service || monitor.characteristic !== characteristic) continue
      queueMicrotask(() => {
        // The monitor may have ended after the device sent the value; nothing may arrive after
        // that.
        if (!operation.signal.aborted) monitor.listener.onValue(base64)
      })
    }
  }

  #reportDevices({ options, listener, reported }: Scan) {
    for (const peripheral of this.#peripherals.values()) {
      const advertisement = peripheral.advertise()
      // Without allowDuplicates a device is told once per scan, so a later change of its name or
      // signal goes unreported.
      if (!advertisement || (reported.has(peripheral.id) && !options.allowDuplicates)) continue
      reported.add(peripheral.id)
      listener.onDevice(deviceOf(peripheral, advertisement))
    }
  }

  /**
   * Hands back the scan that ran, so that failScan can tell its listener, or null if there was
   * none.
   */
  #endScan(): Scan | null {
    const scan = this.#scan
    clearTimeout(scan?.timer)
    this.#scan = null
    return scan
  }

  #assertUsable() {
    if (this.#state !== 'PoweredOn') throw failures.radioUnusable(this.#state)
  }
}

/**
 * Ids are compared without regard to case: 'A1' and 'a1' are the same device.
 */
const keyOf = (deviceId: string) => deviceId.toLowerCase()

const forever = () => new Promise<never>(() => {})

/** The work's outcome, or the reason why it was aborted. */
function untilAborted<Result>(signal: AbortSignal, work: Promise<Result>): Promise<Result> {
  // Hears only an abort that comes after this call, so work that may start late checks the signal
  // itself.
  const aborted = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
  // The race doesn't stop the work. It may go on after an abort, and its late outcome is ignored.
  return Promise.race([work, aborted])
}

async function orFail<Result>(
  answer: Promise<Result>,
  failure: (cause: unknown) => BluetoothFailure,
): Promise<Result> {
  try {
    return await answer
  } catch (cause) {
    // Replaces whatever the device rejected with by the radio's own failure, which keeps the
    // message if the cause was an Error.
    throw failure(cause)
  }
}
