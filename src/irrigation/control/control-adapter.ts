// Carries irrigation commands to controllers over Bluetooth.

import {
  type CommandReceipt,
  type CommandTarget,
  type ControlAdapter,
  ControlAdapterError,
  type ControlExecuteOptions,
  type DeviceCommand,
  failureText,
  type IrrigationAction,
  LinkProtections,
  type ProbeResult,
  type ProtectingCentral,
} from '../../device-control/core'
import type { DeviceObservation } from '../../domain'
import { trueNow } from '../../platform/clock'
import { remainingSecondsAt } from '../model/countdown'
import { isDeviceResult, isNotOpened } from '../session/command-failures'
import { awaited, giveWay } from '../session/give-way'
import type { TidroSessionController } from '../session/session-controller'
import type { TidroSessionTarget } from '../session/session-snapshot'
import { type PinUpdateResolver, runAction } from './actions'
import { observationFromSession } from './session-observation'
import type { TidroSessionRegistry } from './session-registry'

/** Null for a controller that can't be reached over Bluetooth. */
type TidroTargetResolver = { resolve(localDeviceId: string): Promise<TidroSessionTarget | null> }

/**
 * Lower bound for a run, so that a valve reported with 0 seconds left still keeps its link for a
 * while.
 */
const shortestRunSeconds = 5
/** For the news of the valve's end to arrive. */
const extraMs = 5000

/**
 * Each command finds its target by device id, takes that controller's session from the registry,
 * connects it where needed and runs the action on it. What the session's snapshot then says about
 * open valves decides whether the link stays protected or is released.
 */
export class TidroBleControlAdapter implements ControlAdapter {
  readonly route = 'ble'
  readonly #bindings: TidroTargetResolver
  readonly #sessions: TidroSessionRegistry
  readonly #pinUpdates: PinUpdateResolver | null
  readonly #protections: LinkProtections | null
  /**
   * Sessions that already have a subscriber from here. Being weak, the set doesn't keep a session
   * alive after the registry has dropped it.
   */
  readonly #watched = new WeakSet<TidroSessionController>()
  /** How often each valve was to be closed: an opening from before that no longer counts. */
  readonly #closings = new Map<string, number>()

  constructor(
    bindings: TidroTargetResolver,
    sessions: TidroSessionRegistry,
    pinUpdates: PinUpdateResolver | null = null,
    central: ProtectingCentral | null = null,
  ) {
    this.#bindings = bindings
    this.#sessions = sessions
    this.#pinUpdates = pinUpdates
    // Without a central there is nothing to protect, and every later call through `?.` does
    // nothing.
    this.#protections = central && new LinkProtections(central, () => 'itself')
  }

  /**
   * Never connects: it only looks at a session that exists already. Without a ready one the route
   * still counts as available, with readiness 'unknown', because `execute` connects by itself.
   */
  async probe(command: DeviceCommand): Promise<ProbeResult> {
    const { target } = command
    const refuse = (reason: string): ProbeResult => ({
      available: false,
      readiness: 'unavailable',
      reason,
      observedAt: trueNow(),
    })
    if (!isForIrrigation(command)) return refuse('tidro_action_unsupported')
    if (!(await this.#bindings.resolve(target.deviceId))) return refuse('tidro_ble_binding_missing')
    const isReady = this.#sessions.get(target.deviceId)?.getSnapshot().state === 'ready'
    return { available: true, readiness: isReady ? 'ready' : 'unknown', observedAt: trueNow() }
  }

  /**
   * How a failure is told depends on whether writing had begun. Before that it is thrown as
   * 'not-started'; after that it becomes a 'failed' or 'ambiguous' receipt, or an error with the
   * phase 'written'.
   */
  async execute(command: DeviceCommand, options: ControlExecuteOptions): Promise<CommandReceipt> {
    const { action, operationId } = command
    const { deviceId } = command.target
    if (!isForIrrigation(command)) {
      throw notStarted(`tidro_action_unsupported:${action}`, 'tidro_action_unsupported')
    }
    const target = await this.#bindings.resolve(deviceId)
    if (!target) throw notStarted('TIDRO BLE binding is missing', 'tidro_ble_binding_missing')

    // Taken before the session connects, so that a closing which comes during a slow connect
    // already counts against this opening.
    const assertWanted = this.#questionOf(command, options)
    let isWritten = false
    let isGivenUp = () => false
    try {
      const session = await this.#connectedSession(target, options)
      // The counter as it stood before the action. A different value in the catch block means that
      // the link was ended while the command was under way.
      const { disconnects } = session
      isGivenUp = () => session.disconnects !== disconnects
      const outcome = await runAction({
        session,
        command,
        pinUpdates: this.#pinUpdates,
        assertWanted,
        // From here on a failure no longer proves that nothing was sent. The protection starts now
        // and not after the confirmation, because the valve may open even if the answer gets lost.
        markWriting: (valveSeconds) => {
          options.onDeliveryPhase('writing')
          isWritten = true
          if (valveSeconds !== undefined) this.#protectRun(deviceId, session, valveSeconds)
        },
      })
      // The session's own knowledge now replaces the planned run time: an open valve renews the
      // protection, and no open valve releases it.
      this.#followValves(deviceId, session)
      options.onDeliveryPhase('acknowledged')
      return { operationId, route: this.route, status: 'confirmed', ...outcome }
    } catch (failure) {
      const message = failureText(failure)
      if (!isWritten) throw notStarted(message, 'tidro_command_not_sent')
      if (isNotOpened(failure)) {
        // The session of the try block is out of scope here, so it is looked up again. If it is
        // gone, null counts as no open valve and releases the protection.
        this.#followValves(deviceId, this.#sessions.get(deviceId))
        return { operationId, route: this.route, status: 'failed', errorCode: message, errorMessage: message }
      }
      // The valve may be running: its protection stays until somebody knows better.
      if (!isDeviceResult(failure)) {
        const errorCode = 'tidro_command_outcome_unknown'
        // After a failure the router reads the state, which would open the link again that the app has ended.
        if (isGivenUp()) {
          return { operationId, route: this.route, status: 'ambiguous', errorCode, errorMessage: message }
        }
        throw new ControlAdapterError(message, this.route, 'written', errorCode)
      }
      // The controller has answered, so the outcome is known and the snapshot may decide about the
      // protection again.
      this.#followValves(deviceId, this.#sessions.get(deviceId))
      return {
        operationId,
        route: this.route,
        status: 'failed',
        errorCode: 'tidro_device_rejected',
        errorMessage: message,
      }
    }
  }

  /**
   * Connects the session if needed, without a currency check or a timeout of its own. Null means
   * that the controller has no binding, or that the session still lacks what an observation needs.
   */
  async readState({ deviceId }: CommandTarget): Promise<DeviceObservation | null> {
    const target = await this.#bindings.resolve(deviceId)
    if (!target) return null
    const session = await this.#connectedSession(target)
    await giveWay(() => session.readRuntime(awaited))
    this.#followValves(deviceId, session)
    return observationFromSession(deviceId, session, 'reported')
  }

  /**
   * The registry drops the session, so a later command gets a new one, which `#watch` then
   * subscribes to afresh.
   */
  async disconnect(localDeviceId: string): Promise<void> {
    this.#protections?.releaseDevice(localDeviceId)
    await this.#sessions.release(localDeviceId)
  }

  /** The sessions stay, and later commands connect them again. */
  async disconnectAll(): Promise<void> {
    this.#protections?.releaseAll()
    // One session that fails to disconnect neither rejects the whole call nor cuts short the wait
    // for the others.
    await Promise.allSettled(this.#sessions.all().map((session) => session.disconnect()))
  }

  /**
   * Asks `assertCurrent` at the start and again after each wait, since a command may lapse while a
   * session is being created or connected. A session that is ready is used as it is.
   */
  async #connectedSession(
    target: TidroSessionTarget,
    { assertCurrent = () => {}, connectTimeoutMs }: Partial<ControlExecuteOptions> = {},
  ): Promise<TidroSessionController> {
    assertCurrent()
    const session = await this.#sessions.getOrCreate(target)
    // Subscribed before connecting, so that valve news arriving during the connect isn't missed.
    this.#watch(target.localDeviceId, session)
    if (session.getSnapshot().state !== 'ready') {
      assertCurrent()
      await session.connect(target, connectTimeoutMs)
    }
    assertCurrent()
    return session
  }

  /** To be taken as soon as the command comes: whoever closes a valve also means an opening that is still on its way. */
  #questionOf(
    { action, parameters, target }: DeviceCommand<IrrigationAction>,
    options: ControlExecuteOptions,
  ) {
    // The key names one valve: zone 2 of device "a" gives "a 2".
    const valve = `${target.deviceId} ${'zone' in parameters ? parameters.zone : ''}`
    // Counted up before the count is read below, so a closing passes its own check. If an opening
    // has kept 1 and a closing makes it 2, the opening throws at its next check.
    if (action === 'irrigation.zone.close') this.#closings.set(valve, (this.#closings.get(valve) ?? 0) + 1)
    const closings = this.#closings.get(valve)
    // For a valve that was never closed both sides are undefined, which passes.
    return () => {
      if (this.#closings.get(valve) !== closings) throw new Error('valve_closed_meanwhile')
      options.assertCurrent()
    }
  }

  /** While a valve runs, its controller's link is not given up to make room for another device. */
  #protectRun(deviceId: string, session: TidroSessionController, seconds: number) {
    const { peripheralId } = session.getSnapshot()
    // A run of 600 seconds gives 605000 ms. One of 0 seconds is raised to 5 and gives 10000 ms.
    const durationMs = Math.max(shortestRunSeconds, seconds) * 1000 + extraMs
    if (peripheralId) this.#protections?.extend({ deviceId, peripheralId }, 'valve', durationMs)
  }

  /** Somebody may close a valve at the controller. */
  #watch(deviceId: string, session: TidroSessionController) {
    // Commands to one controller share its session, so without this each of them would add another
    // subscriber.
    if (this.#watched.has(session)) return
    this.#watched.add(session)
    session.subscribe((event) => {
      const isOfValves = event.type === 'observation' && event.observation.category === 'runtime'
      if (isOfValves) this.#followValves(deviceId, session)
    })
  }

  #followValves(deviceId: string, session: TidroSessionController | null) {
    // A missing session gives no runtime and a mask of 0, which leads to the release below.
    const { runtime = null, uncertainSiteMask = 0 } = session?.getSnapshot() ?? {}
    // A valve may be running: what protects its run stays.
    if (uncertainSiteMask) return
    if (session && runtime?.openSiteMask) {
      // With several valves the longest remaining time counts: 120 and 45 seconds protect the link
      // for 120. The 0 keeps an empty list from giving -Infinity.
      this.#protectRun(deviceId, session, Math.max(0, ...remainingSecondsAt(runtime, trueNow())))
    } else {
      this.#protections?.releaseDevice(deviceId)
    }
  }
}

/**
 * Looks only at the prefix of the action, and narrows the command's type for `#questionOf` and
 * `runAction`.
 */
const isForIrrigation = (command: DeviceCommand): command is DeviceCommand<IrrigationAction> =>
  command.action.startsWith('irrigation.')

/**
 * For failures before anything was written; the phase 'not-started' sets them apart from those
 * with an unknown outcome.
 */
const notStarted = (message: string, code: string) =>
  new ControlAdapterError(message, 'ble', 'not-started', code)
