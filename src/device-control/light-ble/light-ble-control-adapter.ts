// Commands to light strips over Bluetooth. Each strip gets one command at a time. Where a broken connection comes in
// between, a command that may arrive twice is tried once more over a fresh one.

import { BleCommandExecutionError, BleCommandScheduler, type SharedBleCentral } from '../../ble'
import { isNumberWithin } from '../../domain'
import { OrvoBleProtocolError, QelStatusError, WifiProvisioningProtocolError } from '../../light-protocol'
import { appState } from '../../platform/app-state'
import { steadyNow } from '../../platform/clock'
import {
  type CommandAction,
  type CommandReceipt,
  type CommandTarget,
  type ControlAdapter,
  ControlAdapterError,
  type ControlExecuteOptions,
  type DeviceCommand,
  failureText,
  type LinkedDevice,
  LinkProtections,
  type ProbeResult,
} from '../core'
import { isLightCommand, type LightActionOutcome, runLightAction } from './actions/light-actions'
import { commandPolicy, shouldRecoverIdempotentCommand } from './command-policy'
import type { LightBleDriverRuntime } from './driver'
import { isLightOtaExclusive } from './firmware-update'
import {
  followCommand,
  followMusic,
  followProvisioning,
  followRefusal,
  importanceOf,
  protectPreview,
} from './protected-activities'
import type { LightStripSessionController } from './session/light-strip-session-controller'

/** How long a strip counts as near after it was heard. */
export const DEFAULT_BLE_RECENTLY_SEEN_WINDOW_MS = 8000

/**
 * Applies to `readState`. Commands bring their own `connectTimeoutMs` in the options.
 */
const readingConnectTimeoutMs = 10_000

export type LightBleBindingResolver = {
  /** Null for a device that isn't a light strip known on Bluetooth. */
  resolve(deviceId: string): Promise<{ peripheralId: string } | null>
}

export type LightBleReadinessOptions = {
  /**
   * Must run on the same clock as the `lastSeenAt` of advertisements, because the two are
   * subtracted from each other.
   */
  now?: () => number
  isAppActive?: () => boolean
  recentlySeenWindowMs?: number
}

/**
 * Includes `subscribeSessions` and `protectSession` because the same object is handed on to
 * `LinkProtections`.
 */
type Central = Pick<
  SharedBleCentral,
  | 'subscribeSessions'
  | 'getSessionSnapshot'
  | 'getLastAdvertisement'
  | 'protectSession'
  | 'disconnect'
  | 'disconnectAll'
>

/** One command on its way to a strip. */
type Delivery = {
  command: DeviceCommand
  strip: LinkedDevice
  options: ControlExecuteOptions
  /** Throws when the command may no longer be written. */
  markWriting: () => void
}

/**
 * The form a delivery takes once it is queued. Its `markWriting` also informs the scheduler, and
 * `assertWanted` is tied to the scheduler that took the command.
 */
type ScheduledDelivery = Delivery & {
  /** Throws when neither the command nor a link to the strip is wanted any more. */
  assertWanted: () => void
}

/**
 * `execute` looks up the strip, and `#deliver` opens a session and queues the command. When its
 * turn comes, `#runOrRecover` runs it, if need be a second time over a new link. `#endOf` then
 * turns a failure into a receipt or an error, depending on whether anything was written.
 */
export class LightBleControlAdapter implements ControlAdapter {
  readonly route = 'ble'
  readonly #central: Central
  readonly #runtime: Pick<LightBleDriverRuntime, 'connect' | 'get' | 'subscribe'>
  readonly #bindings: LightBleBindingResolver
  readonly #readiness: Required<LightBleReadinessOptions>
  readonly #protections: LinkProtections
  /**
   * By device id. The identity of an entry also matters: a command whose scheduler is no longer
   * the one in this map knows that its strip was disconnected.
   */
  readonly #schedulers = new Map<string, BleCommandScheduler>()

  constructor(
    central: Central,
    runtime: Pick<LightBleDriverRuntime, 'connect' | 'get' | 'subscribe'>,
    bindings: LightBleBindingResolver,
    {
      now = steadyNow,
      isAppActive = () => appState.current() === 'active',
      recentlySeenWindowMs = DEFAULT_BLE_RECENTLY_SEEN_WINDOW_MS,
    }: LightBleReadinessOptions = {},
  ) {
    this.#central = central
    this.#runtime = runtime
    this.#bindings = bindings
    this.#readiness = { now, isAppActive, recentlySeenWindowMs }
    this.#protections = new LinkProtections(central, importanceOf)
    // Music can end without a command from the app, for example by remote control, so its
    // protection follows the session's own updates. The device id is taken from each update, since
    // the subscription itself brings the peripheral id.
    runtime.subscribe((peripheralId, session) => {
      session?.subscribe(({ deviceId }) =>
        followMusic(this.#protections, { deviceId, peripheralId }, session),
      )
    })
  }

  /**
   * Answers without opening a link. The checks that need no lookup come first, and a strip that
   * hasn't been heard is still available, with readiness `unknown`.
   */
  async probe(command: DeviceCommand): Promise<ProbeResult> {
    const { deviceId } = command.target
    const { now } = this.#readiness
    const unavailable = (reason: string): ProbeResult => ({
      available: false,
      readiness: 'unavailable',
      reason,
      observedAt: now(),
    })
    if (!isLightCommand(command)) return unavailable('light_ble_action_unsupported')
    if (isLightOtaExclusive(deviceId)) return unavailable('light_ota_in_progress')
    const binding = await this.#bindings.resolve(deviceId)
    if (!binding) return unavailable('ble_binding_missing')

    // Read once, after the lookup, so that the age of the advertisement and the reported time
    // belong to the same moment.
    const observedAt = now()
    return { available: true, readiness: this.#readinessOf(binding.peripheralId, observedAt), observedAt }
  }

  /**
   * Failures from before the write are thrown as `not-started`. A receipt with status `failed` or
   * `ambiguous` is returned where trying elsewhere would be wrong or pointless.
   */
  async execute(command: DeviceCommand, options: ControlExecuteOptions): Promise<CommandReceipt> {
    const { operationId, action } = command
    const { deviceId } = command.target
    if (isLightOtaExclusive(deviceId)) throw notStarted('Light OTA is in progress', 'light_ota_in_progress')
    const binding = await this.#bindings.resolve(deviceId)
    if (!binding) throw notStarted('BLE binding is missing', 'ble_binding_missing')

    const strip = { deviceId, peripheralId: binding.peripheralId }
    let hasWritten = false
    const markWriting = () => {
      options.onDeliveryPhase('writing')
      hasWritten = true
      // Has to happen before the request goes out: the strip may show the preview even if its
      // answer is lost, and then no result would come to start the protection.
      if (action === 'light.topology.preview') protectPreview(this.#protections, strip)
    }
    let outcome: LightActionOutcome
    try {
      // A failure leaves through `#endOf`, which returns the rest of the receipt or throws. The
      // lines below the `catch` therefore run after success alone.
      outcome = await this.#deliver({ command, strip, options, markWriting })
    } catch (failure) {
      return { operationId, route: this.route, ...this.#endOf(failure, strip, action) }
    }
    followCommand(this.#protections, strip, command, outcome.result)
    // A command that succeeded without writing anything reports no phase at all.
    if (hasWritten) options.onDeliveryPhase('acknowledged')
    return { operationId, route: this.route, status: 'confirmed', ...outcome }
  }

  /**
   * Doesn't pass through the scheduler. A running command calls it by way of `#run`, and if it
   * queued here it would wait for itself.
   */
  async readState({ deviceId }: CommandTarget) {
    if (isLightOtaExclusive(deviceId)) return null
    const binding = await this.#bindings.resolve(deviceId)
    if (!binding) return null
    // Others wait for their turn.
    const { session } = await this.#runtime.connect(binding.peripheralId, undefined, readingConnectTimeoutMs)
    return session.readObservation(deviceId)
  }

  async disconnect(deviceId: string) {
    this.#protections.releaseDevice(deviceId)
    this.#schedulers.get(deviceId)?.cancelAll('device_disconnected')
    // The queue is removed before the first `await`. A command that is still running then fails in
    // `assertWanted` and can't reopen the link that is about to end.
    this.#schedulers.delete(deviceId)
    const binding = await this.#bindings.resolve(deviceId)
    if (binding) await this.#central.disconnect(binding.peripheralId)
  }

  /** Ends the links of all Bluetooth devices, not only those of light strips. */
  async disconnectAll() {
    // As in `disconnect`, the queues go first, so that no running command brings back a link after
    // the logout.
    for (const scheduler of this.#schedulers.values()) scheduler.cancelAll('logout')
    this.#schedulers.clear()
    this.#protections.releaseAll()
    await this.#central.disconnectAll('logout')
  }

  #readinessOf(peripheralId: string, observedAt: number) {
    if (this.#central.getSessionSnapshot(peripheralId)?.state === 'ready') return 'ready'
    const { isAppActive, recentlySeenWindowMs } = this.#readiness
    const lastSeenAt = this.#central.getLastAdvertisement(peripheralId)?.lastSeenAt
    // With the default window an age of 8000 gives `recently-seen`, while 8001 and -1 give
    // `unknown`. When the app isn't active, even a strip heard just now is `unknown`.
    const isNear =
      isAppActive() &&
      lastSeenAt !== undefined &&
      isNumberWithin(observedAt - lastSeenAt, 0, recentlySeenWindowMs)
    return isNear ? 'recently-seen' : 'unknown'
  }

  async #deliver(delivery: Delivery): Promise<LightActionOutcome> {
    const { command, strip, options } = delivery
    // Checked on both sides of the connecting, which can take long enough for the command to
    // become outdated.
    options.assertCurrent()
    const session = await this.#openSession(strip, options)
    options.assertCurrent()

    const scheduler = this.#schedulerOf(strip.deviceId)
    const assertWanted = () => {
      options.assertCurrent()
      // The updater would take a link that we end for the strip's restart.
      if (isLightOtaExclusive(strip.deviceId)) throw new Error('light_ota_in_progress')
      // Comparing the object, rather than asking whether an entry exists, also catches a
      // disconnect after which a newer command has already created another scheduler.
      if (this.#schedulers.get(strip.deviceId) !== scheduler) throw new Error('device_disconnected')
    }
    return scheduler.enqueue({
      policy: commandPolicy(command.action),
      execute: ({ markPhysicalWriteStarted }) => {
        // Both have to learn of the write: `execute` for the delivery phases, the scheduler so
        // that its error can tell `#endOf` whether the outcome is ambiguous.
        const markWriting = () => {
          delivery.markWriting()
          markPhysicalWriteStarted()
        }
        return this.#runOrRecover(session, { ...delivery, assertWanted, markWriting })
      },
    })
  }

  /**
   * Runs the command at most twice. The second run stands outside the `try`, so its failure goes
   * straight to the caller.
   */
  async #runOrRecover(session: LightStripSessionController, delivery: ScheduledDelivery) {
    const { command, strip, options, assertWanted } = delivery
    assertWanted()
    // The link may have been lost while the command waited.
    const current = session.transport.isCurrent() ? session : await this.#reopenSession(delivery)
    try {
      // The `await` is needed: without it a rejection would leave the method past the `catch`, and
      // nothing would be recovered.
      return await this.#run(current, delivery)
    } catch (failure) {
      const mayReconnect = options.connectionPolicy !== 'connected-only'
      // The first failure is passed on unchanged when a link may not be opened or the action must
      // not be repeated.
      if (!mayReconnect || !shouldRecoverIdempotentCommand(command.action, failure)) throw failure
    }
    // The run may have waited long for an answer. If an update or a disconnect began in that time,
    // the link has to be left as it is.
    assertWanted()
    // Takes `current` and not `session`, because the link may already have been replaced before
    // the first run.
    await this.#dropBrokenLink(strip, current)
    return this.#run(await this.#reopenSession(delivery), delivery)
  }

  #run(session: LightStripSessionController, { command, strip, markWriting }: Delivery) {
    return runLightAction(command, {
      session,
      deviceId: strip.deviceId,
      markWriting,
      readState: () => this.readState(strip),
    })
  }

  /**
   * The first check avoids opening a link nobody wants, the second catches what changed while it
   * was being opened.
   */
  async #reopenSession({ strip, options, assertWanted }: ScheduledDelivery) {
    assertWanted()
    // Something may have been written, and then no other route is left.
    const session = await this.#openSession(strip, { ...options, hasOtherRoute: false })
    assertWanted()
    return session
  }

  async #openSession(
    { deviceId, peripheralId }: LinkedDevice,
    { connectionPolicy, connectTimeoutMs, hasOtherRoute }: ControlExecuteOptions,
  ): Promise<LightStripSessionController> {
    // With another route at hand, `'now'` keeps the command from sitting out the whole time of an
    // attempt that somebody else began earlier.
    const waitsFrom = hasOtherRoute ? 'now' : undefined
    // `connected-only` takes a link that is already usable and doesn't start one. Where there is
    // none, the command ends as not started.
    const session =
      connectionPolicy === 'connected-only'
        ? this.#readySession(peripheralId)
        : (await this.#runtime.connect(peripheralId, undefined, connectTimeoutMs, waitsFrom)).session
    if (!session) throw notStarted('BLE session is not ready', 'ble_connected_session_required')
    // The session was found by its peripheral id, so it has to be told which device it serves.
    session.bindDeviceId(deviceId)
    return session
  }

  /**
   * The central's state alone isn't enough: the runtime must also hold a session with a snapshot,
   * on a transport that is still the current one.
   */
  #readySession(peripheralId: string): LightStripSessionController | null {
    if (this.#central.getSessionSnapshot(peripheralId)?.state !== 'ready') return null
    const session = this.#runtime.get(peripheralId)
    return session?.snapshot && session.transport.isCurrent() ? session : null
  }

  async #dropBrokenLink({ peripheralId }: LinkedDevice, { transport }: LightStripSessionController) {
    // It has ended by itself, and somebody else may be opening a new one.
    if (!transport.isCurrent()) return
    try {
      await this.#central.disconnect(peripheralId, 'orvoble_command_channel_unhealthy')
    } catch {
      // Connecting anew will tell.
    }
  }

  /**
   * Created on demand. After a disconnect the next command gets a new object, which the commands
   * of the old queue recognise as foreign.
   */
  #schedulerOf(deviceId: string): BleCommandScheduler {
    const scheduler = this.#schedulers.get(deviceId) ?? new BleCommandScheduler()
    this.#schedulers.set(deviceId, scheduler)
    return scheduler
  }

  /** What the receipt tells of a command that failed for good. Any other failure is thrown, for the router to judge. */
  #endOf(
    failure: unknown,
    strip: LinkedDevice,
    action: CommandAction,
  ): Omit<CommandReceipt, 'operationId' | 'route'> {
    if (failure instanceof ControlAdapterError) throw failure
    // Anything else was thrown before the scheduler ran the command, for instance while
    // connecting, so nothing can have been written.
    if (!(failure instanceof BleCommandExecutionError)) {
      throw notStarted(failureText(failure), 'light_ble_command_failed')
    }
    const { cause, message: errorMessage, ambiguous } = failure
    // Keeps the code and phase of an error that already has them, such as
    // `ble_connected_session_required` from reopening the session.
    if (cause instanceof ControlAdapterError) throw cause
    if (cause instanceof WifiProvisioningProtocolError) {
      // The rejection carries the strip's provisioning state, which decides how long the link
      // stays protected.
      followProvisioning(this.#protections, strip, cause.state)
      const errorCode = 'light_wifi_provisioning_rejected'
      return { status: 'failed', errorCode, errorMessage, result: { ...cause.state } }
    }
    // Ambiguous means here that something was written. As the strip itself answered with a
    // refusal, the outcome is known after all. The same errors without a write fall through to
    // `not-started` below.
    if (ambiguous && (cause instanceof OrvoBleProtocolError || cause instanceof QelStatusError)) {
      followRefusal(this.#protections, strip, action)
      return { status: 'failed', errorCode: 'light_device_rejected', errorMessage }
    }
    // The newer value is on its way. By another route the old one could arrive after it.
    if (errorMessage === 'ble_command_superseded') {
      return { status: 'failed', errorCode: errorMessage, errorMessage }
    }
    // Nothing was written, as with an invalid brightness of 100.5, so the command can still be
    // tried elsewhere.
    if (!ambiguous) throw notStarted(errorMessage, 'ble_command_failed')

    const errorCode = 'ble_command_ambiguous'
    // To read the strip's state would open the link again, although the app itself gave it up or has just tried in vain.
    const isGivenUp = errorMessage === 'orvoble_session_closed' || !this.#schedulers.has(strip.deviceId)
    if (isGivenUp || errorMessage === 'ble_connection_timeout')
      return { status: 'ambiguous', errorCode, errorMessage }
    // Thrown with phase `written`, unlike the return above: here the link wasn't given up, and the
    // strip's state may still settle what happened.
    throw new ControlAdapterError(errorMessage, this.route, 'written', errorCode)
  }
}

/**
 * Takes the readable message first and the code second. Meant for failures from before any write.
 */
const notStarted = (message: string, code: string) =>
  new ControlAdapterError(message, 'ble', 'not-started', code)
