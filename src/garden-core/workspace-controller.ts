import { GardenError, isOneOf } from '../domain'
import { callListeners } from '../platform/listeners'
import { createQueue } from '../platform/queue'
import type { GardenPort, RegistrationResult, WorkspaceAuthRequest, WorkspaceMutation } from './garden-port'
import type { LightCommandProgress, LightCommandRequest, LightIntent } from './light-command'
import { emptyWorkspace, type WorkspaceSnapshot } from './workspace'

export type WorkspaceView = {
  snapshot: WorkspaceSnapshot
  loading: boolean
  /** While a sign-in step, a change or a command runs. */
  busy: boolean
  error: string | null
  notice: 'check_email' | 'saved' | null
  command: LightCommandProgress | null
}

/**
 * "superseded" commands weren't sent: something newer made them pointless, or a sign-in, a change or another command was
 * running.
 */
export type CommandResult =
  { status: 'completed' } | { status: 'superseded' } | { status: 'failed'; error: string }

export type WorkspaceControllerOptions = {
  /** One command at a time, and of a moving control's values only the newest. */
  serializeCommands?: boolean
}

const completed: CommandResult = { status: 'completed' }
const superseded: CommandResult = { status: 'superseded' }

/** What a user interface shows of a workspace, and does to it. The newest operation cancels the one before. */
export class WorkspaceController {
  readonly #port: GardenPort
  readonly #serializesCommands: boolean
  readonly #listeners = new Set<() => void>()
  readonly #inTurn = createQueue()
  #view: WorkspaceView = {
    snapshot: emptyWorkspace,
    loading: true,
    busy: false,
    error: null,
    notice: null,
    command: null,
  }
  #epoch = 0
  #current = new AbortController()

  /** Commands and epochs from before its last change no longer count. */
  #commandScope = 0
  readonly #writeCounts = new Map<string, number>()
  readonly #effectCounts = new Map<string, number>()
  /** How many values a control of a light has queued, by light and operation. */
  readonly #queuedVersions = new Map<string, number>()

  constructor(port: GardenPort, { serializeCommands = false }: WorkspaceControllerOptions = {}) {
    this.#port = port
    this.#serializesCommands = serializeCommands
  }

  /** The same object until the next change. */
  readonly getSnapshot = (): WorkspaceView => this.#view

  /** Gives the function that ends the subscription. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  publish(changes: Partial<WorkspaceView>): void {
    if (changes.snapshot && !isSameWorkspace(changes.snapshot, this.#view.snapshot)) this.#commandScope += 1
    this.#view = { ...this.#view, ...changes }
    callListeners(this.#listeners)
  }

  /** Cancels the running operation; the epoch that it gives is the next one's. */
  restart(): number {
    this.#current.abort()
    this.#current = new AbortController()
    this.#epoch += 1
    return this.#epoch
  }

  dispose(): void {
    this.restart()
    this.#listeners.clear()
  }

  clearFeedback(): void {
    this.publish({ error: null, notice: null })
  }

  /** The signed-in session has ended. */
  invalidateSession(): void {
    this.#commandScope += 1
    this.restart()
    this.publish({
      snapshot: emptyWorkspace,
      busy: false,
      loading: false,
      command: null,
      notice: null,
      error: 'unauthenticated',
    })
  }

  async refresh(): Promise<void> {
    if (this.#view.busy) return
    const epoch = this.restart()
    const { signal } = this.#current
    this.publish({ loading: true, error: null })
    try {
      const snapshot = await this.#port.load(signal)
      this.#publishFor(epoch, { snapshot, loading: false })
    } catch (error) {
      this.#publishFor(epoch, { loading: false, error: textOf(error) })
    }
  }

  /** Undefined also when the step failed or was overtaken. */
  async authenticate(request: WorkspaceAuthRequest): Promise<RegistrationResult | undefined> {
    this.#commandScope += 1
    const epoch = this.restart()
    const { signal } = this.#current
    this.publish({
      snapshot: emptyWorkspace,
      busy: true,
      loading: false,
      error: null,
      notice: null,
      command: null,
    })
    try {
      const result = await this.#port.auth(request, signal)
      if (epoch !== this.#epoch) return undefined
      if (request.operation === 'register' && !result) throw new GardenError('registration_result_missing')

      const isUnconfirmed = result?.registration === 'confirmation-required'
      const snapshot = isUnconfirmed ? emptyWorkspace : await this.#port.load(signal)
      if (epoch !== this.#epoch) return undefined
      if (result?.registration === 'signed-in' && !snapshot.account) throw new GardenError('unauthenticated')

      const isMailSent = isUnconfirmed || isOneOf(request.operation, ['sendOtp', 'forgot'])
      this.publish({ snapshot, busy: false, notice: isMailSent ? 'check_email' : null })
      return result
    } catch (error) {
      this.#publishFor(epoch, { busy: false, error: textOf(error) })
      return undefined
    }
  }

  /** Whether the change was made and the workspace read again since. */
  async mutate(mutation: WorkspaceMutation, requestId: string): Promise<boolean> {
    if (this.#view.busy) return false
    const changesYard = mutation.operation === 'selectYard'
    if (changesYard) this.#commandScope += 1
    const epoch = this.restart()
    const { signal } = this.#current
    // The refresh that this overtakes can't say any more that it has ended.
    this.publish({
      busy: true,
      loading: false,
      error: null,
      notice: null,
      ...(changesYard && { command: null }),
    })
    try {
      await this.#port.mutate(mutation, requestId, signal)
      const snapshot = await this.#port.load(signal)
      return this.#publishFor(epoch, { snapshot, busy: false, notice: 'saved' })
    } catch (error) {
      this.#publishFor(epoch, { busy: false, error: textOf(error) })
      return false
    }
  }

  async execute(request: LightCommandRequest): Promise<void> {
    await this.executeWithResult(request)
  }

  async executeWithResult(request: LightCommandRequest): Promise<CommandResult> {
    if (!this.#serializesCommands) return this.executeNow(request)

    const { yardId, deviceId, intent, writeEpoch, producerSignal } = request
    const isOutdated = () =>
      writeEpoch !== undefined && writeEpoch !== this.deviceWriteEpoch(yardId, deviceId)
    if (producerSignal?.aborted || isOutdated()) return superseded

    const scope = this.#commandScope
    const { snapshot } = this.#view
    const endsShow = isStopping(intent)
    if (endsShow || changesEffect(intent)) this.beginDeviceEffectSelection(yardId, deviceId)
    const control = `${keyOf(yardId, deviceId)}:${intent.operation}`
    const version = isLatestOnly(intent) ? countUp(this.#queuedVersions, control) : null
    if (endsShow) this.#outdateValues(yardId, deviceId)

    return this.#inTurn(async () => {
      const isSuperseded =
        producerSignal?.aborted ||
        scope !== this.#commandScope ||
        !isSameWorkspace(snapshot, this.#view.snapshot) ||
        (version !== null && version !== this.#queuedVersions.get(control)) ||
        (!endsShow && isOutdated())
      return isSuperseded ? superseded : this.executeNow(request)
    })
  }

  /** Drops the command while another operation runs: the user interface waits for the end of `busy`. */
  async executeNow(request: LightCommandRequest): Promise<CommandResult> {
    if (this.#view.busy) return superseded
    const epoch = this.restart()
    const { signal } = this.#current
    const { requestId } = request
    this.publish({
      busy: true,
      loading: false,
      error: null,
      notice: null,
      command: { requestId, state: 'pending' },
    })

    let lastState: LightCommandProgress['state'] = 'pending'
    let isDone = false
    try {
      await this.#port.command(request, signal, (command) => {
        lastState = command.state
        this.#publishFor(epoch, { command })
      })
      demandNotFailed(lastState)
      isDone = true
      if (epoch !== this.#epoch) return completed

      if (this.#view.command?.stateReadbackSkipped) this.publish({ busy: false })
      else this.#publishFor(epoch, { snapshot: await this.#port.load(signal), busy: false })
      return completed
    } catch (failure) {
      const error = textOf(failure)
      const { command } = this.#view
      const state = error === 'command_ambiguous' ? 'ambiguous' : 'failed'
      this.#publishFor(epoch, {
        busy: false,
        error,
        command: isDone ? command : { ...command, requestId, state },
      })
      return isDone ? completed : { status: 'failed', error }
    }
  }

  /** For `writeEpoch`: changes when the light is stopped or switched off. */
  deviceWriteEpoch(yardId: string, deviceId: string): string {
    return this.#epochOf(this.#writeCounts, yardId, deviceId)
  }

  /** Changes when another effect is chosen for the light. */
  deviceEffectEpoch(yardId: string, deviceId: string): string {
    return this.#epochOf(this.#effectCounts, yardId, deviceId)
  }

  beginDeviceEffectSelection(yardId: string, deviceId: string): string {
    countUp(this.#effectCounts, keyOf(yardId, deviceId))
    return this.deviceEffectEpoch(yardId, deviceId)
  }

  #epochOf(counts: ReadonlyMap<string, number>, yardId: string, deviceId: string): string {
    return `${this.#commandScope}:${counts.get(keyOf(yardId, deviceId)) ?? 0}`
  }

  /** Neither a queued value nor one that is still on its way may light up what was just switched off. */
  #outdateValues(yardId: string, deviceId: string) {
    const device = keyOf(yardId, deviceId)
    countUp(this.#writeCounts, device)
    for (const control of this.#queuedVersions.keys()) {
      if (control.startsWith(`${device}:`)) countUp(this.#queuedVersions, control)
    }
  }

  /** Whether the operation of that epoch may still speak. */
  #publishFor(epoch: number, changes: Partial<WorkspaceView>): boolean {
    const isCurrent = epoch === this.#epoch
    if (isCurrent) this.publish(changes)
    return isCurrent
  }
}

const keyOf = (yardId: string, deviceId: string) => `${yardId}:${deviceId}`

function countUp(counts: Map<string, number>, key: string): number {
  const count = (counts.get(key) ?? 0) + 1
  counts.set(key, count)
  return count
}

const isSameWorkspace = (one: WorkspaceSnapshot, other: WorkspaceSnapshot) =>
  one.account?.id === other.account?.id && one.activeYardId === other.activeYardId

const isStopping = (intent: LightIntent) =>
  intent.operation === 'stopColorShow' || (intent.operation === 'setPower' && !intent.on)

const effectOperations = ['paintSegments', 'applyPreset', 'configureMusic', 'applyRecipe'] as const

const changesEffect = ({ operation }: LightIntent) =>
  operation === 'setGlobalColor' || isOneOf(operation, effectOperations)

/** Every global colour is sent, also those in between. */
const isLatestOnly = ({ operation }: LightIntent) =>
  operation === 'setBrightness' || isOneOf(operation, effectOperations)

function demandNotFailed(state: LightCommandProgress['state']) {
  if (state === 'ambiguous' || state === 'failed') throw new GardenError(`command_${state}`)
}

const textOf = (error: unknown) => (error instanceof Error ? error.message : 'unexpected_error')
