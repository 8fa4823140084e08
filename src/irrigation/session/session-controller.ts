// The app's live connection to one irrigation controller. It connects, proves the PIN, learns what the firmware can
// answer, and then waters, reads and writes.

import { type BleConnection, type BleSessionSnapshot, type SharedBleCentral, sameBleId } from '../../ble'
import { failureText } from '../../device-control/core'
import { trueNow } from '../../platform/clock'
import { wait } from '../../platform/wait'
import { waitInSight } from '../../platform/wait-in-sight'
import { DEVICE_CAPABILITIES } from '../model/controller-model'
import type { TidroProgram } from '../model/programs/program'
import type { TidroSessionState } from '../model/session-state'
import type { TidroSettingsChanges } from '../model/settings'
import { isDeviceResult } from './command-failures'
import type { TidroCommandOptions, TidroTraceObservers } from './command-queue'
import { TidroConnection } from './connection'
import { TIDRO_DRIVER_ID, TIDRO_TIMING, type TidroTiming } from './gatt-profile'
import {
  hardwareIdOrNull,
  readHardwareIdentity,
  type TidroIdentityReader,
  unavailableTidroIdentityReader,
} from './hardware-identity'
import { keepClockRight, syncClock } from './operations/clock'
import { updatePassword } from './operations/password'
import { readProgram, writeProgram } from './operations/program'
import { deleteRecords, readRecords } from './operations/records'
import { handleReport } from './operations/reports'
import { askForSettings, discoverSettings, readSettings, writeSettings } from './operations/settings'
import { closeZone, openZone, readRuntime, requestRuntime, valvesAfter } from './operations/valves'
import type { LegacyPinAuthenticator } from './pin-authenticator'
import type { TidroSessionListener } from './session-events'
import { emptySnapshot, TidroSessionFeed } from './session-feed'
import type { TidroProtocolCapabilities, TidroSessionSnapshot, TidroSessionTarget } from './session-snapshot'

/**
 * Without an `identityReader`, `#prepare` uses `unavailableTidroIdentityReader`; the keys given in
 * `timing` replace those of `TIDRO_TIMING` one by one.
 */
export type TidroSessionOptions = {
  authenticator: LegacyPinAuthenticator
  identityReader?: TidroIdentityReader
  timing?: Partial<TidroTiming>
} & TidroTraceObservers

/**
 * The promise together with the generation it runs under. Once `#generation` moves on, nobody can
 * join the attempt any more, even if its promise hasn't settled yet.
 */
type Attempt = { generation: number; result: Promise<TidroSessionSnapshot> }

/**
 * Serves one target at a time, and its feed outlives the links. `connect` and `reconnect` go
 * through `#begin`, which starts or joins an attempt; `#tryConnecting` opens the link and
 * `#prepare` takes it through the states up to "ready". Only then does `#ready` hand the
 * connection to the commands. Attempts note `#generation` and compare it after waiting, so an
 * overtaken one stops without touching its successor's link or snapshot.
 */
export class TidroSessionController {
  readonly #central: Pick<SharedBleCentral, 'connect' | 'disconnect' | 'subscribeSessions'>
  readonly #options: TidroSessionOptions
  readonly #timing: TidroTiming
  readonly #feed = new TidroSessionFeed()
  readonly #stopFollowingCentral: () => void
  #target: TidroSessionTarget | null = null
  #connection: TidroConnection | null = null
  /** Raised by every attempt to connect, every disconnect and every lost link: it ends the attempts before it. */
  #generation = 0
  /**
   * Counted apart from `#generation`, which also rises with each attempt and so can't tell
   * `reconnectWithBackoff` that somebody wanted the link down.
   */
  #disconnects = 0
  #isDestroyed = false
  #attempt: Attempt | null = null
  /**
   * Set while the link is being closed on purpose. Further callers share it, `#begin` waits for
   * it, and `#loseLink` stays quiet meanwhile.
   */
  #disconnecting: Promise<void> | null = null

  constructor(
    central: Pick<SharedBleCentral, 'connect' | 'disconnect' | 'subscribeSessions'>,
    options: TidroSessionOptions,
  ) {
    this.#central = central
    this.#options = options
    this.#timing = { ...TIDRO_TIMING, ...options.timing }
    this.#stopFollowingCentral = central.subscribeSessions((session) => this.#followLink(session))
  }

  /** The listener hears the current snapshot at once. */
  subscribe(listener: TidroSessionListener): () => void {
    return this.#feed.subscribe(listener)
  }

  getSnapshot(): TidroSessionSnapshot {
    return this.#feed.snapshot
  }

  /** How often the app gave the link up, for somebody who asked or for another device. A lost link doesn't count. */
  get disconnects(): number {
    return this.#disconnects
  }

  /** Joins an attempt that is under way, whatever its target. */
  async connect(target: TidroSessionTarget, connectTimeoutMs?: number): Promise<TidroSessionSnapshot> {
    // Only the peripheral id is compared. While the link stands, a target that differs in
    // `isReadOnly` or `cachedSettings` isn't taken over.
    const isSamePeripheral = target.peripheral.peripheralId === this.#target?.peripheral.peripheralId
    if (this.#isConnected && isSamePeripheral) return this.#feed.snapshot
    return this.#begin(target, 'connecting', connectTimeoutMs)
  }

  /** Uses the link that is there, if it still stands. */
  async reconnect(): Promise<TidroSessionSnapshot> {
    if (!this.#target) throw new Error('tidro_reconnect_target_missing')
    // An attempt starts from an empty snapshot plus the target's cached settings. Without this,
    // the settings learned on the last link would give way to the older ones in `#target`.
    const cachedSettings = this.#feed.snapshot.settings
    return this.#begin({ ...this.#target, cachedSettings }, 'reconnecting')
  }

  /** Tries at once, and again after each delay, until somebody asks for a disconnect. */
  async reconnectWithBackoff(
    delaysMs: readonly number[] = TIDRO_TIMING.reconnectDelaysMs,
  ): Promise<TidroSessionSnapshot> {
    // Two delays, say 1000 and 5000, give three tries: at once, after 1 s and after another 5 s.
    // The last one stands outside the loop, so its failure reaches the caller; an empty list means
    // a single try.
    const disconnects = this.#disconnects
    for (const delayMs of delaysMs) {
      try {
        return await this.reconnect()
      } catch (failure) {
        await wait(delayMs)
        // Checked after the wait, so a disconnect during either the try or the wait ends the loop
        // with the failure of the latest try.
        if (disconnects !== this.#disconnects) throw failure
        // Somebody else may have connected meanwhile. Connecting anew would end the commands on that link.
        if (this.#isConnected) return this.#feed.snapshot
      }
    }
    return this.reconnect()
  }

  /** Also ends an attempt to connect, under way or waiting for an earlier disconnect. */
  disconnect(): Promise<void> {
    this.#disconnects += 1
    // Raised even if a disconnect is already running, because an attempt may be waiting for that
    // one in `#begin` and must fail when it wakes.
    this.#generation += 1
    return this.#disconnect()
  }

  /** For good. Whoever listens hears nothing more. */
  async destroy(): Promise<void> {
    // Set before the disconnect, so that `#begin` refuses new attempts while the link is still
    // closing. The listeners go first too and don't hear "disconnecting" or "disconnected".
    this.#isDestroyed = true
    this.#stopFollowingCentral()
    this.#feed.forgetListeners()
    await this.disconnect()
  }

  async readSettings(options?: TidroCommandOptions) {
    return readSettings(this.#ready(), options)
  }

  /**
   * For a link that has stood for a while: what the controller has may have changed without a word, and so may the hour. It
   * gives way to whatever the user does.
   */
  async readAnew() {
    const connection = this.#ready()
    void connection.measureSignal()
    const settings = await askForSettings(connection, { priority: 'background', interruptible: true }).catch(
      (failure) => {
        // A result from the device itself counts as "no settings learned", and the clock still
        // gets its turn. Other failures go to the caller.
        if (isDeviceResult(failure)) return {}
        throw failure
      },
    )
    if (!connection.target.isReadOnly) void keepClockRight(connection, settings)
  }

  async writeSettings(changes: TidroSettingsChanges) {
    return writeSettings(this.#ready(), changes)
  }

  async readRuntime(options?: TidroCommandOptions) {
    return readRuntime(this.#ready(), options)
  }

  /** `assertWanted` is asked until the valve is told to open. */
  async openZone(zone: number, durationSeconds: number, assertWanted?: () => void) {
    return openZone(this.#ready(), zone, durationSeconds, assertWanted)
  }

  async closeZone(zone: number) {
    return closeZone(this.#ready(), zone)
  }

  async readProgram(options?: TidroCommandOptions) {
    return readProgram(this.#ready(), options)
  }

  async writeProgram(program: TidroProgram, site1IsMaster: boolean) {
    return writeProgram(this.#ready(), program, site1IsMaster)
  }

  async readRecords(options?: TidroCommandOptions) {
    return readRecords(this.#ready(), options)
  }

  async deleteRecords() {
    return deleteRecords(this.#ready())
  }

  async updatePassword(pin: string) {
    return updatePassword(this.#ready(), pin, this.#options.authenticator)
  }

  async syncClock(date = new Date(trueNow())) {
    return syncClock(this.#ready(), date)
  }

  /**
   * The gate for every command. The state alone isn't enough: the transport can be out of date
   * before the news of its end has changed the snapshot. The callers are async, so a throw here
   * reaches them as a rejected promise.
   */
  #ready(): TidroConnection {
    if (this.#feed.snapshot.state !== 'ready' || !this.#connection) throw new Error('tidro_session_not_ready')
    if (!this.#connection.link.transport.isCurrent()) throw new Error('stale_ble_session')
    return this.#connection
  }

  get #isConnected() {
    return this.#feed.snapshot.state === 'ready' && this.#connection?.link.transport.isCurrent() === true
  }

  /** The attempt that nothing has overtaken. */
  get #runningAttempt() {
    return this.#attempt?.generation === this.#generation ? this.#attempt : null
  }

  /**
   * Starts an attempt or joins the running one. Whatever stood before is closed first: a reconnect
   * closes only the `TidroConnection` and keeps the link for reuse, while a fresh connect takes
   * the link down too.
   */
  async #begin(
    target: TidroSessionTarget,
    state: 'connecting' | 'reconnecting',
    connectTimeoutMs?: number,
  ): Promise<TidroSessionSnapshot> {
    if (this.#isDestroyed) throw new Error('tidro_session_closed')
    // Noted before the first await, so that a disconnect or a lost link during the waiting shows
    // as a difference.
    const generationBefore = this.#generation
    if (!this.#runningAttempt) {
      if (state === 'reconnecting') await this.#closeConnection()
      else if (this.#connection) void this.#disconnect()
      // It would take the new link down as well.
      await this.#disconnecting
    }
    // Must come before the generation check. If two callers wait at generation 4, the first raises
    // it to 5 and starts; the second joins that attempt here instead of failing as stale. No await
    // follows until `#attempt` is set, so two attempts can't start side by side.
    if (this.#runningAttempt) return this.#runningAttempt.result
    // A disconnect that was asked for meanwhile has the last word.
    this.#assertCurrent(generationBefore)

    this.#generation += 1
    const generation = this.#generation
    // Clears only its own entry, since a later attempt may have taken the place by the time this
    // one settles.
    const result = this.#tryConnecting(generation, target, state, connectTimeoutMs).finally(() => {
      if (this.#attempt?.generation === generation) this.#attempt = null
    })
    this.#attempt = { generation, result }
    return result
  }

  async #tryConnecting(
    generation: number,
    target: TidroSessionTarget,
    state: TidroSessionState,
    connectTimeoutMs?: number,
  ): Promise<TidroSessionSnapshot> {
    // Set here and not in `connect`, so a caller who joins a running attempt doesn't change its
    // target. It survives a failure, which lets `reconnect` try again.
    this.#target = target
    // Read before the snapshot is emptied. If the last link never told its runtime, the older
    // knowledge is carried on, so it survives a row of failed attempts.
    const { runtime, uncertainSiteMask, earlierValves } = this.#feed.snapshot
    this.#feed.publish({
      ...emptySnapshot,
      earlierValves: runtime ? { runtime, uncertainSiteMask } : earlierValves,
      state,
      localDeviceId: target.localDeviceId,
      peripheralId: target.peripheral.peripheralId,
      advertised: target.advertised,
      firmwareVersion: target.advertised.firmwareVersion,
      deviceCapabilities: DEVICE_CAPABILITIES[target.advertised.model],
      settings: target.cachedSettings,
    })
    try {
      const link = await this.#central.connect({
        peripheralId: target.peripheral.peripheralId,
        driverId: TIDRO_DRIVER_ID,
        advertisement: target.peripheral,
        connectTimeoutMs,
      })
      this.#assertCurrent(generation)
      assertLinkOf(target, link)
      return await this.#prepare(generation, target, link)
    } catch (failure) {
      // An overtaken attempt must not close the link, which may belong to its successor by now.
      // Closing takes time, so the question is asked again before the error is published.
      if (generation === this.#generation) await this.#closeLink()
      if (generation === this.#generation) {
        // Whoever hears of the failure may try again at once.
        this.#attempt = null
        this.#feed.publish({ state: 'error', error: failureText(failure) })
      }
      throw failure
    }
  }

  /** Goes from the bare link to "ready". */
  async #prepare(generation: number, target: TidroSessionTarget, link: BleConnection) {
    // Every step to a new state passes here, so an overtaken attempt stops at the next one instead
    // of overwriting the snapshot. The findings appear together with the state they led to.
    const enter = (state: TidroSessionState, findings: Partial<TidroSessionSnapshot> = {}) => {
      this.#assertCurrent(generation)
      this.#feed.publish({ ...findings, state })
    }
    const { authenticator, identityReader, onCommand, onNotification } = this.#options
    const connection: TidroConnection = new TidroConnection(
      { target, link, timing: this.#timing, feed: this.#feed },
      { onCommand, onNotification, onReport: (report) => handleReport(connection, report) },
    )
    // Stored before the first await: from here on a disconnect can close it, and `#followLink` has
    // a link to compare with.
    this.#connection = connection
    enter('discovering', { sessionId: `${link.snapshot.peripheralId}:${link.snapshot.generation}` })
    void connection.measureSignal()

    enter('subscribing')
    await connection.listen((error) => this.#loseNotifications(error))
    await waitInSight(this.#timing.postSubscribeDelayMs)
    const firmwareVersion = (await connection.readFirmwareVersion()) || target.advertised.firmwareVersion

    enter('authenticating', { firmwareVersion })
    const { configured, readbackSupported } = await authenticator.authenticate({
      challengeKey: target.localDeviceId,
      deviceName: target.advertised.advertisedName,
      credentialAlias: hardwareIdOrNull(target.hardwareId),
      // Passed as a function, so the controller is asked for its password only if the
      // authenticator calls it.
      readPassword: () => connection.ask(connection.commands.requestPassword()),
    })

    enter('identifying', { passwordConfigured: configured })
    const identity = await readHardwareIdentity(
      identityReader ?? unavailableTidroIdentityReader,
      (frame) => connection.ask(frame),
      {
        expectedId: hardwareIdOrNull(target.hardwareId),
        onError: (error) => this.#feed.emit({ type: 'protocol-error', error }),
      },
    )
    // Null stands for "not tried yet". Program readback is false from the start on a model that
    // doesn't support it.
    const protocolCapabilities: TidroProtocolCapabilities = {
      firmwareVersion,
      passwordReadback: readbackSupported,
      settingsReadback: null,
      programReadback: connection.model.supportsProgramReadback ? null : false,
      stableHardwareIdentity: identity.quality === 'authoritative',
      identityQuality: identity.quality,
      legacyPin: true,
    }

    enter('initializing', { identity, protocolCapabilities })
    const settings = await discoverSettings(connection)
    // Keeps an attempt that was overtaken during the settings from sending one more question.
    this.#assertCurrent(generation)
    const valves = valvesAfter(connection, await requestRuntime(connection))

    // The valves come in the same snapshot as "ready", so nobody sees a ready session without a
    // runtime. The observation follows, when its listeners can already send commands.
    enter('ready', valves)
    this.#feed.observe({ category: 'runtime', quality: 'reported', runtime: valves.runtime })
    // Not awaited: the caller gets the ready session without waiting for the clock.
    if (!target.isReadOnly) void keepClockRight(connection, settings)
    return this.#feed.snapshot
  }

  /**
   * The first error means that something overtook the attempt, the second that the link under it
   * is gone. With no connection yet the second check passes, because undefined isn't false.
   */
  #assertCurrent(generation: number) {
    if (generation !== this.#generation) throw new Error('stale_tidro_connection')
    if (this.#connection?.link.transport.isCurrent() === false) throw new Error('stale_ble_session')
  }

  /**
   * Leaves `#generation` alone, because `#begin` also calls it and would otherwise fail its own
   * check afterwards. `disconnect` raises it itself.
   */
  #disconnect(): Promise<void> {
    const end = async () => {
      this.#feed.publish({ state: 'disconnecting', error: null })
      await this.#closeLink()
      this.#feed.publish({ state: 'disconnected' })
    }
    this.#disconnecting ??= end().finally(() => {
      this.#disconnecting = null
    })
    return this.#disconnecting
  }

  /**
   * Does nothing without a connection, so an end that follows `#closeConnection` isn't taken for a
   * loss. An ended state counts only under another generation than the link was opened with: for a
   * link of generation 7, "disconnected" with 7 is passed over and with 8 is a loss.
   */
  #followLink(session: BleSessionSnapshot) {
    const { driverId, peripheralId, generation, state, errorCode, endedByApp } = session
    const link = this.#connection?.link.snapshot
    const isOurs = driverId === TIDRO_DRIVER_ID && link && sameBleId(peripheralId, link.peripheralId)
    const hasEnded = state === 'disconnected' || state === 'error'
    if (isOurs && hasEnded && generation !== link.generation) {
      // Makes a running `reconnectWithBackoff` give up, just as `disconnect` does.
      if (endedByApp) this.#disconnects += 1
      void this.#loseLink(errorCode === null ? null : new Error(errorCode))
    }
  }

  #loseNotifications(error: Error) {
    this.#feed.emit({ type: 'protocol-error', error })
    void this.#loseLink(error)
  }

  /** The second news of one loss changes nothing. */
  async #loseLink(cause: Error | null) {
    if (this.#disconnecting || this.#feed.snapshot.state === 'disconnected') return
    // Ends an attempt in progress as well; finding itself overtaken, it neither closes the link
    // nor publishes an error over this one.
    this.#generation += 1
    const generation = this.#generation
    // Started but not yet awaited: `#connection` is null at once, and the listeners hear of the
    // loss without waiting for the close.
    const closed = this.#closeConnection()
    this.#feed.publish({ state: 'disconnected', error: cause?.message ?? null })
    await closed
    // A connect or disconnect that came in during the close has raised the generation, and then no
    // reconnect is asked for.
    if (generation === this.#generation) this.#feed.emit({ type: 'reconnect-requested', reason: cause })
  }

  async #closeLink() {
    // Read before the await, since `#target` may change while the connection closes.
    const peripheralId = this.#target?.peripheral.peripheralId
    await this.#closeConnection()
    try {
      if (peripheralId) await this.#central.disconnect(peripheralId)
    } catch {
      // There is nothing more to close.
    }
  }

  /** The link itself stays. */
  async #closeConnection() {
    const connection = this.#connection
    // Cleared before the close is awaited, so a second call finds nothing to close and no command
    // starts on a closing connection.
    this.#connection = null
    await connection?.close()
  }
}

/**
 * Checked before anything is sent over the link: driver and peripheral must be the ones asked for,
 * and the transport must still be current.
 */
function assertLinkOf({ peripheral }: TidroSessionTarget, { snapshot, transport }: BleConnection) {
  const isOurs = snapshot.driverId === TIDRO_DRIVER_ID && snapshot.peripheralId === peripheral.peripheralId
  if (!isOurs || !transport.isCurrent()) throw new Error('tidro_shared_ble_session_mismatch')
}
