// The one way to the phone's Bluetooth: it scans, connects, and keeps a session for each peripheral.

import { appState } from '../platform/app-state'
import {
  type BluetoothManager,
  type BluetoothSubscription,
  createBluetoothManager,
} from '../platform/bluetooth'
import { bluetoothPermissions } from '../platform/bluetooth-permissions'
import { steadyNow } from '../platform/clock'
import { callListeners } from '../platform/listeners'
import { createQueue } from '../platform/queue'
import { requestAndroidBluetoothEnable } from './access'
import type { BleAdvertisement, ScannedPeripheral } from './advertisement'
import { getLocalDeviceDiagnostics, type LocalDeviceDiagnostics } from './diagnostics'
import type { BleDriver } from './driver'
import { BleDriverRegistry } from './driver-registry'
import { assertBluetoothReady, isUnsettled } from './readiness'
import { BleRestoration, type BleRestorationAuthorizer } from './restoration'
import {
  type BleScanHandle,
  type BleScanListener,
  BleScanner,
  type BleScanOptions,
  type RadioTurns,
} from './scanner'
import { BleConnectionPool, maximumBleConnections } from './sessions/connection-pool'
import { type BleConnection, type BleConnectionRequest, BleConnector } from './sessions/connector'
import { BleGatt } from './sessions/gatt'
import { BleLinkKeeper, type LinkImportance } from './sessions/link-keeper'
import { BleSessionTransportImpl } from './sessions/session-transport'
import {
  type BleSessionListener,
  type BleSessionSnapshot,
  BleSessions,
  requiredPeripheralId,
} from './sessions/sessions'
import { createTransactionIds } from './sessions/transaction-ids'
import { type BleDebugFailure, type BleDebugLogger, BleTrace } from './trace'

export type SharedBleCentralOptions = {
  registry?: BleDriverRegistry
  /** "ios" and "android" have ways of their own; others have none. */
  platform?: string
  now?: () => number
  maximumConnections?: number
  diagnostics?: Pick<LocalDeviceDiagnostics, 'record'>
  debugLogger?: BleDebugLogger
  /** Stays its owner's: the central doesn't destroy it. */
  manager?: BluetoothManager
  restoreStateIdentifier?: string
  permissions?: typeof bluetoothPermissions
}

/** The text of an app state, such as "active". */
type BleAppStateHook = (appState: string) => unknown

// iOS finds the kept connections again by this name, so it never changes.
const restoreIdentifier = 'app.tidro.rudidev.bluetooth'

export class SharedBleCentral {
  readonly #registry: BleDriverRegistry
  readonly #trace: BleTrace
  readonly #permissions: typeof bluetoothPermissions
  readonly #manager: BluetoothManager
  readonly #ownsManager: boolean
  readonly #sessions: BleSessions
  readonly #links: BleLinkKeeper
  readonly #scanner: BleScanner
  readonly #connector: BleConnector
  readonly #restoration: BleRestoration
  readonly #appStateHooks = new Set<BleAppStateHook>()
  readonly #radioListeners = new Set<(isOff: boolean) => void>()
  #radioWatch: BluetoothSubscription | null = null
  #stopFollowingApp: (() => void) | null = null
  #isDestroyed = false

  constructor({
    registry = new BleDriverRegistry(),
    permissions = bluetoothPermissions,
    platform = permissions.platform,
    now = steadyNow,
    maximumConnections = maximumBleConnections,
    diagnostics = getLocalDeviceDiagnostics(),
    debugLogger = () => {},
    manager,
    restoreStateIdentifier = restoreIdentifier,
  }: SharedBleCentralOptions = {}) {
    this.#registry = registry
    this.#permissions = permissions
    this.#trace = new BleTrace(diagnostics, debugLogger)
    const trace = this.#trace
    const nextTransactionId = createTransactionIds()
    this.#restoration = new BleRestoration({
      registry,
      trace,
      now,
      nextTransactionId,
      manager: () => this.#manager,
      resume: (request) => this.#connector.connect(request, { isReconnecting: true }),
    })
    this.#ownsManager = manager === undefined
    this.#manager = manager ?? this.#createManager(platform, restoreStateIdentifier)

    const pool = new BleConnectionPool({ maximumConnections, now })
    const inRadioTurn: RadioTurns = platform === 'android' ? createQueue() : (work) => work()
    const shared = { manager: this.#manager, platform, registry, trace, now, inRadioTurn }
    const assertReady = async () => {
      try {
        await assertBluetoothReady({ manager: this.#manager, platform, permissions })
      } finally {
        this.#followRadio()
      }
      this.#assertAlive()
    }
    const sessions: BleSessions = new BleSessions({
      pool,
      trace,
      now,
      createTransport: (session) => new BleSessionTransportImpl(gatt, session),
    })
    this.#links = new BleLinkKeeper({
      ...{ pool, sessions, now },
      disconnect: (peripheralId, reason) => this.#connector.disconnect(peripheralId, reason),
      endAttempt: (peripheralId) => this.#connector.endAttempt(peripheralId),
    })
    const gatt = new BleGatt({ ...shared, sessions, nextTransactionId })
    this.#sessions = sessions
    this.#scanner = new BleScanner({ ...shared, assertReady })
    this.#connector = new BleConnector({
      ...shared,
      links: this.#links,
      sessions,
      nextTransactionId,
      assertReady,
      lastAdvertisement: (peripheralId) => this.#scanner.lastAdvertisement(peripheralId),
    })
    trace.record({ name: 'ble.central.created', data: { platform, maximumConnections } })
  }

  /** Gives the function that unregisters the driver. */
  registerDriver(driver: BleDriver): () => void {
    this.#assertAlive()
    const unregister = this.#registry.register(driver)
    void this.#restoration.resume()
    return unregister
  }

  /** Completes once the session is "ready". A ready session of the same driver is used as it is. */
  async connect(request: BleConnectionRequest): Promise<BleConnection> {
    this.#assertAlive()
    return this.#connector.connect(request)
  }

  async reconnect(peripheralId: string): Promise<BleConnection> {
    this.#assertAlive()
    return this.#connector.reconnect(peripheralId)
  }

  getSession(peripheralId: string): BleConnection | null {
    const session = this.#sessions.find(peripheralId)
    if (session?.state !== 'ready') return null
    this.#sessions.markUsed(session)
    return { snapshot: this.#sessions.snapshotOf(session), transport: session.transport }
  }

  /** In any state; null for a peripheral that was never asked for. */
  getSessionSnapshot(peripheralId: string): BleSessionSnapshot | null {
    const session = this.#sessions.find(peripheralId)
    return session && this.#sessions.snapshotOf(session)
  }

  listSessionSnapshots(): BleSessionSnapshot[] {
    return this.#sessions.list().map((session) => this.#sessions.snapshotOf(session))
  }

  /** The listener hears of every session at once, then of every change. */
  subscribeSessions(listener: BleSessionListener): () => void {
    return this.#sessions.subscribe(listener)
  }

  /**
   * Whoever needs a link says so, whether it is there already or not, and says with the function returned that it's over. A
   * link that nobody needs ends soon, and an attempt to open it at once.
   */
  needLink(peripheralId: string, importance: LinkImportance): () => void {
    return this.#links.need(peripheralId, importance)
  }

  /** From now on links that nobody needs end soon, and at once in a hidden app. Gives the function that ends this. */
  endUnneededLinks(): () => void {
    return this.#links.endUnneeded()
  }

  /** The same for what goes on over a ready link, and ends with it. */
  protectSession(peripheralId: string, activity: string, importance: LinkImportance = 'press'): () => void {
    return this.#links.protect(peripheralId, activity, importance)
  }

  /** Also overtakes an attempt to connect that is under way. */
  disconnect(peripheralId: string, reason = 'ble_disconnected_by_app'): Promise<void> {
    return this.#connector.disconnect(peripheralId, reason)
  }

  disconnectAll(reason = 'ble_disconnect_all'): Promise<void> {
    return this.#connector.disconnectAll(reason)
  }

  /** Completes once the phone scans. */
  async startScan(listener: BleScanListener, options?: BleScanOptions): Promise<BleScanHandle> {
    this.#assertAlive()
    return this.#scanner.start(listener, options)
  }

  /** How long the phone refuses a new scan: a device that is known had better be connected without one. */
  refusesScanForMs(): number {
    return this.#scanner.refusesForMs()
  }

  stopAllScans(): Promise<void> {
    return this.#scanner.stopAll()
  }

  /** What was last heard of a peripheral that a driver claims. */
  getLastAdvertisement(peripheralId: string): BleAdvertisement | null {
    return this.#scanner.lastAdvertisement(peripheralId)
  }

  /** The same for a device that this phone may not know by its peripheral id. */
  lastHeard(hardwareMac: string): ScannedPeripheral | null {
    return this.#scanner.lastHeard(hardwareMac)
  }

  /** The failure is forgotten with this. */
  takeLastDebugFailure(peripheralId: string): BleDebugFailure | null {
    return this.#trace.takeFailure(requiredPeripheralId(peripheralId))
  }

  /** Without an authorizer no connection kept by the system is taken up again. */
  setStateRestorationAuthorizer(authorizer: BleRestorationAuthorizer | null): Promise<void> {
    return this.#restoration.setAuthorizer(authorizer)
  }

  registerAppStateHook(hook: BleAppStateHook): () => void {
    this.#appStateHooks.add(hook)
    return () => void this.#appStateHooks.delete(hook)
  }

  attachAppState(): () => void {
    this.#stopFollowingApp ??= appState.subscribe((state) => void this.#followApp(state))
    return () => this.detachAppState()
  }

  detachAppState() {
    this.#stopFollowingApp?.()
    this.#stopFollowingApp = null
  }

  /**
   * The listener hears whenever the user switches Bluetooth off or on. Nobody knows before it was used once: an iPhone
   * asks its user as soon as the app wants to know.
   */
  followBluetooth(listener: (isOff: boolean) => void): () => void {
    this.#radioListeners.add(listener)
    return () => void this.#radioListeners.delete(listener)
  }

  #followRadio() {
    if (this.#isDestroyed) return
    this.#radioWatch ??= this.#manager.watchState((state) => {
      if (!isUnsettled(state)) callListeners(this.#radioListeners, state === 'PoweredOff')
    })
  }

  requestBluetoothEnable(): Promise<void> {
    return requestAndroidBluetoothEnable(this.#permissions)
  }

  async destroy() {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#restoration.stop()
    this.detachAppState()
    await this.stopAllScans()
    await this.disconnectAll('ble_central_destroyed')
    this.#sessions.forgetListeners()
    this.#appStateHooks.clear()
    this.#radioWatch?.remove()
    if (this.#ownsManager) await this.#manager.destroy()
  }

  async #followApp(state: string) {
    this.#trace.record({ category: 'application', name: 'application.state.changed', data: { state } })
    if (state !== 'active') await this.stopAllScans()
    const ready = this.#sessions.list().filter((session) => session.state === 'ready')
    await Promise.allSettled([
      ...[...this.#appStateHooks].map(async (hook) => hook(state)),
      ...ready.map(async ({ driver, context }) => driver.lifecycle?.onAppStateChange?.(context, state)),
    ])
  }

  #createManager(platform: string, identifier: string) {
    if (platform !== 'ios') return createBluetoothManager()
    return createBluetoothManager({
      identifier,
      onRestored: (devices) => this.#restoration.receive(devices),
    })
  }

  #assertAlive() {
    if (this.#isDestroyed) throw new Error('ble_central_destroyed')
  }
}

let shared: SharedBleCentral | null = null

/** The process's one central, made on first use. */
export function getSharedBleCentral(): SharedBleCentral {
  if (!shared) {
    shared = new SharedBleCentral()
    shared.attachAppState()
  }
  return shared
}

export async function resetSharedBleCentralForTests() {
  const central = shared
  shared = null
  await central?.destroy()
}
