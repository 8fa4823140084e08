// Opens and closes links. Two things tell an attempt that it has been overtaken: the peripheral's connection
// version, which every disconnect raises, and its session's generation. It asks after both whenever it has waited.

import type { BluetoothDevice, BluetoothManager } from '../../platform/bluetooth'
import { startLimit } from '../../platform/wait'
import { type BleAdvertisement, emptyAdvertisement, withConnectedDevice } from '../advertisement'
import { BleFoundationError, bleErrorDiagnostic, normalizeBleError } from '../ble-error'
import type { BleDriver } from '../driver'
import type { BleDriverRegistry } from '../driver-registry'
import { sameBleId } from '../peripheral-id'
import type { RadioTurns } from '../scanner'
import type { BleTrace } from '../trace'
import { isLinkUp } from './gatt'
import { assertGattOffers } from './gatt-requirements'
import type { BleLinkKeeper, LinkPlace } from './link-keeper'
import type { BleSession } from './session'
import type { BleSessionTransport } from './session-transport'
import { type BleSessionSnapshot, type BleSessions, requiredPeripheralId } from './sessions'
import { OPERATION_TIMEOUT_MS, withTimeout } from './timeout'
import type { NextTransactionId } from './transaction-ids'

/**
 * Stands in where connectTimeoutOf finds no usable time-out in a request.
 */
const usualConnectTimeoutMs = 12_000
/**
 * Asked for as a link opens on Android; elsewhere #openNewLink is called without it.
 */
const androidMtu = 247

/**
 * The order counts: #prepare goes through these from first to last, and a step that the driver
 * lacks is skipped together with its state.
 */
const preparationSteps = [
  { state: 'authenticating', step: 'authenticate' },
  { state: 'negotiating', step: 'negotiate' },
  { state: 'initializing', step: 'initialize' },
] as const

export type BleConnectionRequest = {
  peripheralId: string
  driverId: string
  advertisement?: BleAdvertisement
  connectTimeoutMs?: number
  /** The caller then waits no longer than the time-out for the link, also where others have begun to open it. */
  waitsFrom?: 'now' | 'its-turn'
}

/** The session is "ready". */
export type BleConnection = { snapshot: BleSessionSnapshot; transport: BleSessionTransport }

/**
 * One way to a ready connection, shared by those who ask for the same peripheral while its version
 * holds. Its version and session are changed as it goes on.
 */
type Attempt = {
  id: string
  request: BleConnectionRequest
  isReconnecting: boolean
  /** The peripheral's connection version under which the attempt may go on. */
  version: string
  /** Once the attempt has one of its own. */
  session: BleSession | null
  /** The link begins to open. */
  hasTurn: Promise<void>
  takeTurn: () => void
}

type Parts = {
  manager: BluetoothManager
  platform: string
  registry: BleDriverRegistry
  links: Pick<BleLinkKeeper, 'enter' | 'leaveLine'>
  sessions: BleSessions
  trace: BleTrace
  now: () => number
  nextTransactionId: NextTransactionId
  assertReady: () => Promise<void>
  lastAdvertisement: (peripheralId: string) => BleAdvertisement | null
  inRadioTurn: RadioTurns
}

export class BleConnector {
  readonly #parts: Parts
  /**
   * An entry may be replaced while the attempt before it is still coming to its end, so #run takes
   * out only its own.
   */
  readonly #running = new Map<string, { attempt: Attempt; result: Promise<BleConnection> }>()
  /**
   * These only go up and are never removed, so a version that has been overtaken can't come back.
   */
  readonly #peripheralEpochs = new Map<string, number>()
  /**
   * Part of every version, so that raising it overtakes all attempts at once.
   */
  #epoch = 0

  constructor(parts: Parts) {
    this.#parts = parts
  }

  /** Joins an attempt that is already under way. */
  async connect(request: BleConnectionRequest, { isReconnecting = false } = {}): Promise<BleConnection> {
    const id = requiredPeripheralId(request.peripheralId)
    const version = this.#versionOf(id)
    let running = this.#running.get(id)
    // Also true where nothing runs. An attempt begun under "0:0" is bound to fail once a
    // disconnect has made it "0:1", so a later caller starts a new one instead of joining it.
    if (running?.attempt.version !== version) {
      let takeTurn = () => {}
      const hasTurn = new Promise<void>((resolve) => {
        takeTurn = resolve
      })
      const attempt = { id, request, isReconnecting, version, session: null, hasTurn, takeTurn }
      // The entry is set after the start, yet before the attempt can end: #run waits at least once
      // before it removes anything.
      running = { attempt, result: this.#run(attempt) }
      this.#running.set(id, running)
    }
    const { attempt, result } = running
    // The attempt's own time-out begins with its turn.
    const endsWithAttempt = attempt.request === request && request.waitsFrom !== 'now'
    // With 'its-turn', whoever started the attempt just gets its result, while one who joins has a
    // limit of their own. With 'now' both have one, and without waitsFrom neither.
    if (endsWithAttempt || !request.waitsFrom) return result
    // The loser of the race may still reject later. The race has taken note of both, so that goes
    // unnoticed.
    return Promise.race([result, endWait(attempt, result, request)])
  }

  /** Nobody needs the link any more. One that is ready stays for now. */
  endAttempt(id: string) {
    // The id is looked up as it stands, so it must already have the form that requiredPeripheralId
    // gives.
    if (this.#running.has(id)) this.disconnect(id, 'link_unneeded').catch(() => {})
  }

  async reconnect(peripheralId: string): Promise<BleConnection> {
    const { sessions } = this.#parts
    const session = sessions.find(peripheralId)
    if (!session) throw new BleFoundationError('ble_target_not_found', false)
    // A session still marked 'ready' could be handed back by #readyConnection instead of being
    // connected anew.
    if (session.state !== 'reconnecting') sessions.transition(session, 'reconnecting')
    const { driver, advertisement } = session
    return this.connect(
      { peripheralId: session.peripheralId, driverId: driver.id, advertisement },
      { isReconnecting: true },
    )
  }

  async disconnect(peripheralId: string, reason: string) {
    const id = requiredPeripheralId(peripheralId)
    // Comes before the search for a session, since an attempt that waits in line or for the radio
    // to be ready has none yet and must end as well.
    this.#overtakeAttempts(id)
    const session = this.#parts.sessions.find(id)
    if (session) await this.#end(session, reason)
  }

  async #end(session: BleSession, reason: string) {
    const { manager, sessions, trace } = this.#parts
    const data = sessions.eventDataOf(session)
    trace.record({ name: 'ble.disconnect.requested', data: { ...data, reason } })
    const ended = sessions.end(session, { endedByApp: true })
    await sessions.tellDriver(session, new Error(reason))
    // The link may belong to a new attempt by now.
    if (!sessions.isCurrent(ended)) return
    try {
      await withTimeout(manager.disconnect(session.peripheralId), OPERATION_TIMEOUT_MS)
    } catch (failure) {
      const error = normalizeBleError(failure)
      // Either way there is nothing left to close, so the caller's disconnect counts as done.
      if (error.code === 'ble_not_connected' || error.code === 'ble_operation_cancelled') return
      const { deviceRef, driverId } = data
      trace.record({
        name: 'ble.disconnect.failed',
        level: 'warning',
        data: { deviceRef, driverId, ...bleErrorDiagnostic(error) },
      })
      // #readyConnection relies on this when it switches drivers: it must not go on while the old
      // link may still be up.
      throw error
    }
  }

  async disconnectAll(reason: string) {
    // Reaches the attempts that have no session yet and so aren't in the list below.
    this.#epoch += 1
    const sessions = this.#parts.sessions.list()
    // One link that fails to close neither keeps the others from closing nor makes this call fail.
    await Promise.allSettled(sessions.map(({ peripheralId }) => this.disconnect(peripheralId, reason)))
  }

  async #run(attempt: Attempt): Promise<BleConnection> {
    const { trace, now } = this.#parts
    const startedAt = now()
    const verb = attempt.isReconnecting ? 'reconnect' : 'connect'
    const data = { deviceRef: trace.deviceRef(attempt.id), driverId: attempt.request.driverId }
    trace.record({ name: `ble.${verb}.requested`, data })
    try {
      const connection = await this.#attempt(attempt)
      const { generation } = connection.snapshot
      trace.record({
        name: `ble.${verb}.completed`,
        data: { ...data, generation, elapsedMs: now() - startedAt },
      })
      return connection
    } catch (error) {
      trace.record({
        name: `ble.${verb}.failed`,
        level: 'error',
        data: { ...data, elapsedMs: now() - startedAt, ...bleErrorDiagnostic(error) },
      })
      throw error
    } finally {
      // A later attempt may have taken the entry. Removing that one would let the next caller
      // start another attempt beside it.
      if (this.#running.get(attempt.id)?.attempt === attempt) this.#running.delete(attempt.id)
    }
  }

  async #attempt(attempt: Attempt): Promise<BleConnection> {
    const { registry, trace, links, assertReady } = this.#parts
    const { id, request } = attempt
    trace.takeFailure(id)
    await assertReady()
    this.#assertCurrent(attempt)
    const driver = registry.get(request.driverId)
    // Settled before a place is asked for, so an unknown driver neither waits in line nor costs
    // anybody else their link.
    if (!driver) throw new Error(`ble_driver_not_registered:${request.driverId}`)

    const ready = await this.#readyConnection(attempt, driver)
    if (ready) return ready
    const place = await links.enter(id)
    try {
      // The await keeps the place until the attempt is over; without it, leave() would run while
      // the link is still opening.
      return await this.#connectAnew(attempt, driver, place)
    } finally {
      // The keeper counts the place until this call. After take() its line stands still as long as
      // that count isn't zero, so leaving it out would hold up everybody who waits.
      place.leave()
    }
  }

  /** The connection that is there already. One that is lost or serves another driver is ended. */
  async #readyConnection(attempt: Attempt, driver: BleDriver): Promise<BleConnection | null> {
    const { manager, sessions } = this.#parts
    const session = sessions.find(attempt.id)
    if (session?.state !== 'ready') return null

    if (!sameBleId(session.driver.id, driver.id)) {
      // This disconnect is the attempt's own; only a later one overtakes it.
      this.#overtakeAttempts(attempt.id)
      // The version goes from, say, "0:0" to "0:1" and the attempt moves along with it. Callers
      // who come now still find a matching version and join.
      attempt.version = this.#versionOf(attempt.id)
      // Not disconnect(), which would raise the version once more and overtake this attempt too.
      await this.#end(session, 'ble_driver_switch')
      this.#assertCurrent(attempt)
      return null
    }

    const isConnected = await isLinkUp(manager, session.peripheralId)
    this.#assertCurrent(attempt)
    // The session was ready before the question to the phone, but may have been replaced or left
    // that state during it.
    if (isConnected && sessions.isCurrent(session) && session.state === 'ready') {
      sessions.markUsed(session)
      return this.#connectionOf(session)
    }
    const lost = new BleFoundationError('ble_not_connected', true)
    await sessions.invalidate(session, lost, 'ble.ready-session-stale')
    this.#assertCurrent(attempt)
    return null
  }

  async #connectAnew(attempt: Attempt, driver: BleDriver, place: LinkPlace): Promise<BleConnection> {
    // The wait for a place can be long, and an attempt that was overtaken in it must not begin a
    // session.
    this.#assertCurrent(attempt)
    const { sessions, now, lastAdvertisement } = this.#parts
    const { peripheralId, advertisement } = attempt.request
    // The request's own advertisement comes first, then the last one known, then an empty one made
    // now.
    const session = sessions.begin(
      {
        peripheralId,
        driver,
        advertisement:
          advertisement ?? lastAdvertisement(peripheralId) ?? emptyAdvertisement(peripheralId, now()),
      },
      attempt.isReconnecting ? 'reconnecting' : 'idle',
    )
    // From here on #assertCurrent asks after the session too. A lost link ends the session without
    // raising the version, so the version alone wouldn't show it.
    attempt.session = session
    if (session.state !== 'connecting') sessions.transition(session, 'connecting')

    // A step of the driver may wait for a device that is gone, so the end of the session ends the attempt.
    const superseded = new Promise<never>((_, reject) => {
      // Set before #prepare begins, because a promise runs its function at once. No end of the
      // session can slip in between.
      session.onSuperseded = () => reject(staleSession())
    })
    try {
      // Where the session's end wins, #prepare isn't stopped from outside. It runs on to its next
      // #assertCurrent and fails there, unheard.
      return await Promise.race([this.#prepare(attempt, session, place), superseded])
    } catch (error) {
      // Waits for #fail to close the link, so that the place is given up only after that.
      throw await this.#fail(session, error)
    }
  }

  async #prepare(attempt: Attempt, session: BleSession, place: LinkPlace): Promise<BleConnection> {
    const { manager, sessions, nextTransactionId } = this.#parts
    const { peripheralId, driver, generation } = session
    const device = await this.#openLink(attempt, session)
    // Has to come before the check. An attempt overtaken while its link was opening throws there,
    // and the link would stay open with nobody to close it.
    await this.#closeOrphanedLink(peripheralId)
    this.#assertCurrent(attempt)
    session.device = device
    session.advertisement = withConnectedDevice(session.advertisement, device)
    // Begins before discovery, so that a link lost during the steps below is noticed as well.
    this.#watchLink(session, device)

    sessions.transition(session, 'discovering')
    const discovery = manager.discover(peripheralId, nextTransactionId(generation, 'discover'))
    const discovered = await withTimeout(discovery, OPERATION_TIMEOUT_MS)
    this.#assertCurrent(attempt)
    session.device = discovered
    // One time-out covers all of its questions together. They come after discovery, which finds
    // what they ask about.
    await withTimeout(assertGattOffers(manager, peripheralId, driver.gatt), OPERATION_TIMEOUT_MS)
    this.#assertCurrent(attempt)

    for (const { state, step } of preparationSteps) {
      if (!driver.lifecycle?.[step]) continue
      sessions.transition(session, state)
      // Has no time-out of its own: a driver may wait as long as it needs, and the end of the
      // session is the way out.
      await driver.lifecycle[step](session.context)
      this.#assertCurrent(attempt)
    }

    // Comes before 'ready', as the keeper looks at all links when sessions change. By then this
    // one is in the pool, protected by its needs, and the line stands still, so it can't be given
    // away at once.
    place.take()
    sessions.transition(session, 'ready')
    sessions.markUsed(session)
    return this.#connectionOf(session)
  }

  async #openLink(attempt: Attempt, session: BleSession): Promise<BluetoothDevice> {
    const { manager, platform } = this.#parts
    const { peripheralId } = session
    const isConnected = await isLinkUp(manager, peripheralId)
    this.#assertCurrent(attempt)
    if (isConnected && session.device) return session.device
    // Asked before a link that is up is taken over: Android closes such a link and opens its own.
    if (platform === 'android') return this.#openLinkInTurn(attempt, session)
    // Takes over a link that is already up. Where the phone doesn't list the device, one that
    // knows only its id will do.
    if (isConnected) return (await manager.devices([peripheralId]))[0] ?? bareDevice(peripheralId)
    return this.#openNewLink(attempt, session)
  }

  #openLinkInTurn(attempt: Attempt, session: BleSession): Promise<BluetoothDevice> {
    const { peripheralId } = session
    return this.#parts.inRadioTurn(async () => {
      // The turn may come long after it was asked for.
      this.#assertCurrent(attempt)
      // A link that isn't the session's own is one that Android has yet to close, or that nobody uses.
      if (await isLinkUp(this.#parts.manager, peripheralId)) await this.#closeLink(peripheralId)
      this.#assertCurrent(attempt)
      return this.#openNewLink(attempt, session, { requestMtu: androidMtu })
    })
  }

  #openNewLink(
    { request, takeTurn }: Attempt,
    { peripheralId }: BleSession,
    options: { requestMtu?: number } = {},
  ): Promise<BluetoothDevice> {
    // Starts the clock of those who wait from 'its-turn', so that waiting for the radio doesn't
    // use up their time.
    takeTurn()
    return withTimeout(this.#parts.manager.connect(peripheralId, options), connectTimeoutOf(request), {
      code: 'ble_connection_timeout',
      // After a disconnect #fail leaves the link alone, so one that is still opening when time
      // runs out is closed here.
      onTimeout: () => void this.#closeOrphanedLink(peripheralId),
    })
  }

  /**
   * A disconnect may come too early to stop a link from opening. Then nobody else closes it, unless a later
   * attempt has use for it.
   */
  async #closeOrphanedLink(peripheralId: string) {
    // A session that is 'connecting' again belongs to a later attempt and keeps the link. Without
    // any session nothing is closed.
    const state = this.#parts.sessions.find(peripheralId)?.state
    if (state === 'disconnected' || state === 'error') await this.#closeLink(peripheralId)
  }

  #watchLink(session: BleSession, device: BluetoothDevice) {
    const { manager, sessions, trace } = this.#parts
    const name = 'ble.disconnected.native'
    // A session listens once at most, or one loss would be reported twice.
    session.disconnectSubscription?.remove()
    session.disconnectSubscription = manager.watchDisconnection(device.id, (failure) => {
      if (!sessions.isCurrent(session)) return
      if (failure) trace.keepFailure(name, session, failure)
      // We stop listening before we end a link ourselves: this one is lost, although phones don't call it an error.
      const error = failure ? normalizeBleError(failure) : new BleFoundationError('ble_not_connected', true)
      void sessions.invalidate(session, error, name)
    })
  }

  /** Gives the error with which the attempt ends. */
  async #fail(session: BleSession, failure: unknown): Promise<BleFoundationError> {
    const { sessions, trace } = this.#parts
    trace.keepFailure('ble.connection.failed', session, failure, { replace: false })
    // An overtaken attempt touches neither session nor link, for both may belong to its successor.
    if (!sessions.isCurrent(session)) return staleSession()
    const error = normalizeBleError(failure)
    sessions.fail(session, error.code)
    await this.#closeLink(session.peripheralId)
    return error
  }

  /**
   * Never rejects, so #fail can wait for it and still give the error that it was called for.
   */
  async #closeLink(peripheralId: string) {
    try {
      await withTimeout(this.#parts.manager.disconnect(peripheralId), OPERATION_TIMEOUT_MS)
    } catch {
      // There was no link to close, or the phone doesn't answer.
    }
  }

  #connectionOf(session: BleSession): BleConnection {
    return { snapshot: this.#parts.sessions.snapshotOf(session), transport: session.transport }
  }

  #overtakeAttempts(id: string) {
    // One who waits in line is told at once, not only when a place comes free.
    this.#parts.links.leaveLine(id)
    this.#peripheralEpochs.set(id, (this.#peripheralEpochs.get(id) ?? 0) + 1)
  }

  #versionOf(id: string) {
    // "1:2" means that the epoch has been raised once and this peripheral's count twice.
    return `${this.#epoch}:${this.#peripheralEpochs.get(id) ?? 0}`
  }

  #assertCurrent({ id, version, session }: Attempt) {
    const isOvertaken = session !== null && !this.#parts.sessions.isCurrent(session)
    if (isOvertaken || version !== this.#versionOf(id)) throw staleSession()
  }
}

/** Fails when the link isn't open in time. The attempt goes on for whoever else needs it. */
async function endWait(
  attempt: Attempt,
  result: Promise<BleConnection>,
  { waitsFrom, ...request }: BleConnectionRequest,
) {
  // An attempt that ends without a turn leaves this waiting for good; the caller then has the
  // result from the race.
  if (waitsFrom === 'its-turn') await attempt.hasTurn
  await new Promise<void>((resolve) => startLimit(connectTimeoutOf(request), resolve))
  const { session } = attempt
  // Past 'connecting' the link was open in time, so the caller waits for the preparation without a
  // limit. An attempt with no session yet, still in line for instance, counts as too late.
  if (session && session.state !== 'connecting') return result
  throw new BleFoundationError('ble_connection_timeout', true)
}

const staleSession = () => new BleFoundationError('ble_stale_session', false)

function connectTimeoutOf({ connectTimeoutMs = 0 }: BleConnectionRequest) {
  const isGiven = Number.isFinite(connectTimeoutMs) && connectTimeoutMs > 0
  // 2500.7 becomes 2500 and 0.4 becomes 1, while 0, -5, NaN and Infinity give 12000.
  return isGiven ? Math.max(1, Math.floor(connectTimeoutMs)) : usualConnectTimeoutMs
}

const bareDevice = (id: string): BluetoothDevice => ({
  id,
  name: null,
  localName: null,
  rssi: null,
  isConnectable: null,
  mtu: null,
  serviceUUIDs: null,
  manufacturerData: null,
  serviceData: null,
  rawScanRecord: null,
})
