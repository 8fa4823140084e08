// Commands for light strips that are bound to the cloud. Each is journalled, written, and followed until the strip has
// carried it out. Whoever sends them sees to it that a strip gets one at a time.

import { CorvaneError, type LightCloudApi } from '../../cloud'
import {
  type CommandReceipt,
  type ControlAdapter,
  ControlAdapterError,
  type DeliveryPhase,
  type DeviceCommand,
  isCancellation,
  isOutdatedWish,
  type ProbeResult,
  type ScopeCheck,
  throwIfAborted,
} from '../../device-control'
import { steadyNow } from '../../platform/clock'
import { wait } from '../../platform/wait'
import { cloudActionUnavailableReason, dispatch, isCloudAction } from './commands/dispatch'
import {
  PendingStripCommands,
  pendingKey,
  type StripCommandJournal,
  type UnsettledStripCommand,
} from './commands/pending-strip-commands'
import { receiptOfFailure } from './commands/receipts'
import { pollAcceptedCommand, type StatusPolling } from './commands/status-polling'
import {
  type StripCommandRun,
  type StripExecuteOptions,
  traceFields,
  unavailable,
} from './commands/strip-command'
import type { LightCloudBinding } from './light-cloud-binding'
import { lightCloudCommandTracer } from './tracers'

export type LightCloudAdapterOptions = Partial<StatusPolling> & {
  /** Whether the build knows a backend. */
  configured?: () => boolean
  /** Without it, unsettled commands are forgotten when the app ends. */
  journal?: StripCommandJournal
}

/**
 * An entry that lacks an execution id is answered 'ambiguous', and a run that the cloud calls
 * cancelled counts as 'failed'.
 */
export type PendingStripCommandStatus = 'none' | 'pending' | 'ambiguous' | 'executed' | 'failed'

type Bindings = { resolve(localDeviceId: string): Promise<LightCloudBinding | null> }

export class LightCloudControlAdapter implements ControlAdapter {
  readonly route = 'cloud'
  readonly #bindings: Bindings
  readonly #lightApi: () => LightCloudApi
  readonly #configured: () => boolean
  readonly #polling: StatusPolling
  readonly #now: () => number
  readonly #pending: PendingStripCommands
  /** Strips with a command under way, by their journal keys. */
  readonly #busy = new Set<string>()

  constructor(
    bindings: Bindings,
    /** Asked anew for every command, so that a rebuilt client is picked up. */
    lightApi: () => LightCloudApi,
    {
      configured = () => true,
      journal,
      diagnostics = lightCloudCommandTracer,
      maxStatusAttempts = 20,
      statusPollDelayMs = 250,
      sleep = wait,
      now = steadyNow,
    }: LightCloudAdapterOptions = {},
  ) {
    this.#bindings = bindings
    this.#lightApi = lightApi
    this.#configured = configured
    this.#polling = { diagnostics, maxStatusAttempts, statusPollDelayMs, sleep, now }
    this.#now = now
    this.#pending = new PendingStripCommands(journal ?? null, now)
  }

  /**
   * Answers from the refusal and the binding alone. The journal isn't asked, so a strip with a
   * command under way still probes as ready. The binding is looked up only when nothing else
   * speaks against the command.
   */
  async probe(command: DeviceCommand): Promise<ProbeResult> {
    const observedAt = this.#now()
    const refusal = this.#refusal(command)
    const binding = refusal === null ? await this.#bindings.resolve(command.target.deviceId) : null
    const result: ProbeResult = binding
      ? { available: true, readiness: 'ready', observedAt }
      : {
          available: false,
          readiness: 'unavailable',
          reason: refusal ?? 'cloud_binding_missing',
          observedAt,
        }
    this.#logProbe(command, result, binding)
    return result
  }

  /**
   * Null means that nothing stands in the way. The action comes first, since the later question is
   * put only for cloud actions.
   */
  #refusal(command: DeviceCommand): string | null {
    if (!isCloudAction(command.action)) return 'light_cloud_action_unsupported'
    return this.#configured() ? cloudActionUnavailableReason(command) : 'cloud_unconfigured'
  }

  #logProbe(command: DeviceCommand, result: ProbeResult, binding: LightCloudBinding | null) {
    if (command.action !== 'light.power.set') return
    const { available, readiness, reason } = result
    this.#polling.diagnostics.info('probe_result', {
      ...traceFields(command),
      available,
      readiness,
      ...(reason && { reason }),
      ...(binding && { cloudDeviceId: binding.cloudDeviceId, cachedPresence: binding.presence }),
    })
  }

  /**
   * The wish is checked on both sides of the lookup, as it may lapse while that runs. Without a
   * binding there is no journal key, so the command goes straight to `executeOrdered`, which looks
   * again, logs and throws if there's still none.
   */
  async execute(command: DeviceCommand, options: StripExecuteOptions): Promise<CommandReceipt> {
    const checked = { ...options, assertCurrent: currencyCheck(command, options.assertCurrent) }
    checked.assertCurrent()
    const binding = await this.#bindings.resolve(command.target.deviceId)
    checked.assertCurrent()
    if (!binding) return this.executeOrdered(command, checked)

    const key = pendingKey(binding)
    // Marked before the wait for the last command, so `queryPending` leaves the entry alone during
    // that wait too. The set keeps no count: with two runs on one key, the first to end would
    // clear the mark of both.
    this.#busy.add(key)
    return this.#executeJournalled(key, command, checked).finally(() => this.#busy.delete(key))
  }

  /**
   * The order matters: wait for the last command, note this one, send it, note its execution id,
   * and strike the entry once the outcome is certain. An app that ends in between leaves an entry
   * that `queryPending` can follow up, provided a journal was given.
   */
  async #executeJournalled(
    key: string,
    command: DeviceCommand,
    options: StripExecuteOptions,
  ): Promise<CommandReceipt> {
    const { operationId } = command
    options.assertCurrent()
    await this.#letLastEnd(key, options.assertCurrent)
    options.assertCurrent()

    // Decides in the catch below whether the strip may have got something. It has to be set before
    // the phase is passed on, because the caller's handler may throw.
    let hasBegunWriting = false
    const onDeliveryPhase: StripExecuteOptions['onDeliveryPhase'] = (phase) => {
      if (phase === 'writing' || phase === 'written') hasBegunWriting = true
      options.onDeliveryPhase(phase)
    }
    try {
      // Noted before anything is sent. If that fails, the command isn't sent at all, and the
      // caller gets `phone_storage_full`.
      await this.#pending.begin(key, operationId).catch(() => {
        throw unavailable('phone_storage_full')
      })
      const receipt = await this.executeOrdered(command, { ...options, onDeliveryPhase }, (executionId) =>
        this.#pending.accept(key, { operationId, executionId }),
      )
      // A receipt with another status leaves the entry in place, so that the next command waits
      // for this one and `queryPending` can still ask about it.
      const isSettled = receipt.status === 'confirmed' || receipt.status === 'failed'
      if (isSettled) await this.#pending.settle(key, command)
      return receipt
    } catch (failure) {
      // Only a command that surely never left is struck from the journal. If striking it fails as
      // well, that is swallowed, so the caller sees the first failure and not the second.
      const isUnsent = failure instanceof ControlAdapterError && failure.deliveryPhase === 'not-started'
      if (isUnsent || !hasBegunWriting) await this.#pending.settle(key, command).catch(() => {})
      throw failure
    }
  }

  /** Gives the strip's last command the seconds that it may still need. After that, only the next one counts. */
  async untilLastEnds(localDeviceId: string): Promise<void> {
    // The check passed on does nothing, so this wait can't be called off. It ends with the
    // command's outcome or its time.
    const binding = await this.#bindings.resolve(localDeviceId)
    if (binding) await this.#letLastEnd(pendingKey(binding), () => {})
  }

  /**
   * Returns at once when there's no last command or its time is up. Otherwise it waits at most
   * about `openForMs`, and it strikes nothing from the journal.
   */
  async #letLastEnd(key: string, assertCurrent: ScopeCheck): Promise<void> {
    const last = await this.#pending.find(key)
    if (!last || last.openForMs === 0) return
    const { entry, openForMs } = last
    const { sleep, statusPollDelayMs } = this.#polling
    // With no execution id there's nothing to ask the cloud about, so the whole remaining time is
    // slept through. `assertCurrent` isn't called meanwhile; the caller checks afterwards.
    if (entry === 'unreadable' || entry.executionId === null) return sleep(openForMs)
    // Fixed once, so slow answers use up the time too. With 1000 ms left, a delay of 250 ms and
    // instant answers, the cloud is asked at 0, 250, 500 and 750 ms.
    const end = this.#now() + openForMs
    while (this.#now() < end) {
      // Stands outside the catch below, so a lapsed wish ends the wait instead of passing for
      // 'pending'.
      assertCurrent()
      // What the cloud can't tell of may still arrive, and the next command may go another way.
      const status = await this.#statusOf(entry).catch(() => 'pending')
      if (status !== 'pending') return
      await sleep(statusPollDelayMs)
    }
  }

  /** Runs a command whose turn it is. `onAccepted` is awaited before the strip is asked for the outcome. */
  async executeOrdered(
    command: DeviceCommand,
    options: StripExecuteOptions,
    onAccepted: (commandExecutionId: string) => Promise<void> = async () => {},
  ): Promise<CommandReceipt> {
    const { action } = command
    if (!isCloudAction(action)) {
      const code = 'light_cloud_action_unsupported'
      throw new ControlAdapterError(`${code}:${action}`, 'cloud', 'not-started', code)
    }
    const binding = await this.#requireBinding(command)
    options.assertCurrent()

    // Failures above this point are thrown as they are. Those below go to `receiptOfFailure`
    // together with this phase, which stays 'not-started' until `markDispatched` is called.
    let deliveryPhase: DeliveryPhase = 'not-started'
    const markDispatched = () => {
      deliveryPhase = 'written'
    }
    try {
      // The `await` is needed: without it a rejected delivery would bypass the catch.
      return await this.#deliver(
        { light: this.#lightApi(), binding, command, options, markDispatched },
        onAccepted,
      )
    } catch (failure) {
      const fields = { ...traceFields(command), cloudDeviceId: binding.cloudDeviceId, deliveryPhase }
      this.#polling.diagnostics.failure('execute_failure', fields, failure)
      return receiptOfFailure(command, failure, deliveryPhase)
    }
  }

  async #requireBinding(command: DeviceCommand): Promise<LightCloudBinding> {
    const binding = await this.#bindings.resolve(command.target.deviceId)
    if (binding) return binding
    const code = 'cloud_binding_missing'
    const failure = new ControlAdapterError('Cloud binding is missing', 'cloud', 'not-started', code)
    this.#polling.diagnostics.failure('execute_failure', traceFields(command), failure)
    throw failure
  }

  async #deliver(
    run: StripCommandRun,
    onAccepted: (commandExecutionId: string) => Promise<void>,
  ): Promise<CommandReceipt> {
    const { light, command, options } = run
    const { accepted, desiredPower, resultMetadata } = await dispatch(run)
    const { commandExecutionId } = accepted
    // Reported before the journal is touched, so if noting the execution id fails, the command
    // already counts as written.
    options.onDeliveryPhase('written')
    // Without the noted id, a later look at the journal could only answer 'ambiguous'.
    await onAccepted(commandExecutionId)
    // It has left: what came of it is worth knowing also when its screen has gone, or when something newer is asked for,
    // which waits for its end.
    const assertCurrent = unlessGivenUp(command, options.assertCurrent)
    // `assertCurrent` has to come last, or the stricter one in `options` would replace it.
    const polling = { ...this.#polling, ...options, assertCurrent }
    return pollAcceptedCommand(light, command, commandExecutionId, desiredPower, polling, resultMetadata)
  }

  /** What became of the strip's last command. One that was given up is none. */
  async queryPending(localDeviceId: string, assertCurrent: ScopeCheck): Promise<PendingStripCommandStatus> {
    const binding = await this.#bindings.resolve(localDeviceId)
    assertCurrent()
    if (!binding) throw unavailable('cloud_binding_missing')

    const key = pendingKey(binding)
    const unsettled = await this.#pending.find(key)
    assertCurrent()
    if (!unsettled) return 'none'
    // The run under way strikes its own entry, so the cloud isn't asked here.
    if (this.#busy.has(key)) return 'pending'

    const { entry, openForMs } = unsettled
    const isGivenUp = openForMs === 0
    // While the command still has time, every failure is thrown on and the entry stays. Once it's
    // given up, only an unreachable cloud does that; other failures become 'ambiguous', which ends
    // as 'none' below.
    const status = await this.#statusOf(entry).catch((failure) => {
      // A cloud that can't be reached may still know the outcome.
      const isOutOfReach = failure instanceof CorvaneError && failure.code === 'runtime_unavailable'
      if (isGivenUp && !isOutOfReach) return 'ambiguous' as const
      throw failure
    })
    // Checked before settling, so a caller whose scope has changed doesn't strike the entry.
    assertCurrent()
    // With time left, 'pending' is returned and the entry kept. With `openForMs` at 0, 'pending'
    // strikes the entry and returns 'none', whereas 'executed' strikes it and is still returned.
    const isSettled = status === 'executed' || status === 'failed'
    if (isSettled || isGivenUp) await this.#pending.settle(key, entry)
    return isSettled || !isGivenUp ? status : 'none'
  }

  async #statusOf(entry: UnsettledStripCommand['entry']): Promise<PendingStripCommandStatus> {
    if (entry === 'unreadable') throw unavailable('cloud_command_journal_unreadable')
    const { operationId: requestId, executionId } = entry
    // No acceptance was noted, so the command may or may not have reached the cloud.
    if (executionId === null) return 'ambiguous'

    const light = this.#lightApi()
    const answer = await light.getCommandStatus({ commandExecutionId: executionId, requestId })
    // An answer about another execution must not settle this one.
    if (answer.commandExecutionId !== executionId) throw unavailable('cloud_invalid_response')
    if (answer.status === 'succeeded') return 'executed'
    return answer.status === 'cancelled' ? 'failed' : answer.status
  }
}

/**
 * Swallows two failures: the producing screen's own cancellation and an outdated wish. Everything
 * else, such as a changed scope, still ends the polling. Only effects carry a producer signal, so
 * for other commands just the outdated wish is let pass.
 */
const unlessGivenUp = (command: DeviceCommand, assertCurrent: ScopeCheck) => () => {
  try {
    assertCurrent()
  } catch (failure) {
    const producer = producerOf(command)
    const hasLeftScreen = producer && isCancellation(failure, producer)
    if (!hasLeftScreen && !isOutdatedWish(failure)) throw failure
  }
}

const producerOf = ({ action, parameters }: DeviceCommand): AbortSignal | undefined =>
  action === 'light.strip.execute' ? parameters.producerSignal : undefined

/** An effect is sent only while the screen that made it still wants it. */
const currencyCheck = (command: DeviceCommand, assertCurrent: ScopeCheck) => () => {
  // The caller's check goes first, so its failure is the one reported when the screen has gone
  // too.
  assertCurrent()
  throwIfAborted(producerOf(command))
}
