// Tells a strip how long it is now. The strip shows the new end for some seconds, and only a length that was seen there
// is saved. After every step the strip is read again: an answer may get lost, and what it has then counts.

import {
  type CommandAction,
  type CommandParameters,
  type CommandReceipt,
  failureText,
} from '../../../device-control'
import { isWholeNumberWithin } from '../../../domain'
import {
  isTopologyPreviewActive,
  type LightTopology,
  logicalSegmentsForCutUnits,
  type StripProfile,
} from '../../../light-protocol'
import { steadyNow } from '../../../platform/clock'
import { callListeners } from '../../../platform/listeners'

export type LengthConfiguration = {
  topology: LightTopology
  profile: StripProfile
  /** The largest length that the user may choose. */
  maxCutUnits: number
}

type TopologyAction = Extract<CommandAction, `light.topology.${string}`>

export type LengthCalibrationPort = {
  read(): Promise<LengthConfiguration>
  execute<Action extends TopologyAction>(
    action: Action,
    parameters: CommandParameters[Action],
  ): Promise<CommandReceipt>
}

export type LengthCalibrationState = {
  /** As last read. */
  configuration: LengthConfiguration | null
  draftCutUnits: number
  busy: boolean
  operation: 'read' | 'preview' | 'save' | 'cancel' | null
  /** The strip shows a length on trial. */
  preview: boolean
  /** It was begun here: nobody else's may be saved or cancelled. */
  ownsPreview: boolean
  /** It was read back, too. */
  canSave: boolean
  /** Nobody knows what the strip has now. */
  uncertain: boolean
  /** The strip may show a length on trial: it does, or was asked to and has not been read since. */
  mayPreview: boolean
  canAdjust: boolean
  remainingSeconds: number
  outcome: 'idle' | 'saved' | 'cancelled' | 'expired'
  /** The code of what failed last. */
  error: string | null
}

type Change = Partial<Omit<LengthCalibrationState, 'ownsPreview' | 'mayPreview' | 'canAdjust'>>
type Operation = NonNullable<LengthCalibrationState['operation']>
/** Whether the length that the user is choosing outlives a read. */
type DraftOptions = { keepDraft?: boolean; allowDuringPreview?: boolean }

export const unreadStrip: LengthCalibrationState = {
  configuration: null,
  draftCutUnits: 0,
  busy: false,
  operation: null,
  preview: false,
  ownsPreview: false,
  canSave: false,
  uncertain: false,
  mayPreview: false,
  canAdjust: false,
  remainingSeconds: 0,
  outcome: 'idle',
  error: null,
}

/** Lives as long as one connection. While an operation runs, others are ignored; their failures stand in the state. */
export class LightLengthCalibration {
  readonly #port: LengthCalibrationPort
  readonly #now: () => number
  readonly #listeners = new Set<(state: LengthCalibrationState) => void>()
  #state = unreadStrip
  #isCurrent = true
  /** Names the preview that was begun here. */
  #token: string | null = null
  #wasPreviewSent = false
  /** When the preview ends, in epoch milliseconds. */
  #deadline: number | null = null
  #isExpiryReadStarted = false

  constructor(port: LengthCalibrationPort, now = steadyNow) {
    this.#port = port
    this.#now = now
  }

  get state(): LengthCalibrationState {
    return this.#state
  }

  get canAdjust(): boolean {
    return this.#state.canAdjust
  }

  get ownsPreview(): boolean {
    return this.#token !== null
  }

  subscribe = (listener: (state: LengthCalibrationState) => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  refresh(): Promise<void> {
    return this.#run('read', () => this.#read({ keepDraft: true }))
  }

  adjust(delta: number): void {
    this.setDraftCutUnits(this.#state.draftCutUnits + delta)
  }

  /** Ignores what the strip can't have, and everything while it is busy or shows a preview. */
  setDraftCutUnits(cutUnits: number): void {
    const { canAdjust, configuration } = this.#state
    if (!canAdjust || !isWholeNumberWithin(cutUnits, 1, configuration?.maxCutUnits ?? 0)) return
    this.#patch({ draftCutUnits: cutUnits, error: null, outcome: 'idle' })
  }

  /** Shows the chosen length on the strip. */
  async start(): Promise<void> {
    const { canAdjust, configuration: chosenFor, draftCutUnits } = this.#state
    if (!canAdjust || !chosenFor) return
    await this.#run('preview', async () => {
      const configuration = await this.#read({ keepDraft: true })
      if (this.#state.preview) throw new Error('length_preview_unowned')
      const isSameLength = committedCutUnits(configuration) === committedCutUnits(chosenFor)
      if (!isSameRevision(configuration, chosenFor) || !isSameLength) {
        throw new Error('length_revision_changed')
      }
      await this.#preview(configuration, draftCutUnits)
    })
  }

  async #preview(configuration: LengthConfiguration, cutUnits: number) {
    const { profile, topology, maxCutUnits } = configuration
    if (profile.logicalSegmentsPerCutUnit < 1 || !isWholeNumberWithin(cutUnits, 1, maxCutUnits)) {
      throw new Error('length_profile_unavailable')
    }
    this.#wasPreviewSent = true
    const { transactionId, result } = await this.#execute('light.topology.preview', {
      totalSegments: logicalSegmentsForCutUnits(profile, cutUnits),
      profileId: profile.id,
      expectedRevision: topology.topologyRevision,
    })
    this.#token = transactionId ?? null
    const seconds = Number(result?.previewRemainingSeconds)
    const isShown = Number.isFinite(seconds) && seconds > 0 && Number(result?.effectiveCutUnits) === cutUnits
    if (!this.#token || !isShown) throw new Error('length_preview_unconfirmed')

    const flags = topology.flags | 1
    const shown = { ...topology, effectiveCutUnits: cutUnits, flags, previewRemainingSeconds: seconds }
    const previewed = { ...configuration, topology: shown }
    this.#expectEndIn(seconds)
    this.#patch({
      configuration: previewed,
      preview: true,
      draftCutUnits: cutUnits,
      canSave: false,
      uncertain: false,
      remainingSeconds: seconds,
      outcome: 'idle',
    })

    const read = await this.#read()
    const isStillShown =
      this.#state.preview &&
      this.#token !== null &&
      isSameRevision(read, previewed) &&
      read.topology.effectiveCutUnits === cutUnits &&
      read.topology.previewRemainingSeconds > 0
    if (!isStillShown) throw new Error('length_preview_not_active')
    this.#patch({ canSave: true })
  }

  /** Keeps the length that the strip shows. Never sent twice: the strip may have taken it although it didn't say so. */
  async save(): Promise<void> {
    const { canSave, uncertain, configuration: previewed } = this.#state
    if (!canSave || uncertain || !previewed) return
    await this.#run('save', async () => {
      const isOver = this.#deadline === null || this.#now() >= this.#deadline
      if (!this.#token || isOver) throw new Error('length_preview_expired')
      this.#patch({ canSave: false })
      const { effectiveCutUnits, topologyRevision } = previewed.topology
      await this.#execute('light.topology.commit', {
        transactionId: this.#token,
        expectedRevision: topologyRevision,
      })

      const { profile, topology } = await this.#read()
      const isSaved =
        !this.#state.preview &&
        profile.id === previewed.profile.id &&
        topology.committedCutUnits === effectiveCutUnits &&
        topology.topologyRevision === (topologyRevision + 1) % 0x10000
      if (!isSaved) throw new Error('length_save_unconfirmed')
      this.#patch({ outcome: 'saved' })
    })
  }

  /** Gives whether the strip is known to show no preview any more. */
  cancel(): Promise<boolean> {
    return this.#finishPreview({ keepDraft: false })
  }

  /** The same, and the length stays chosen. */
  continueAdjusting(): Promise<boolean> {
    return this.#finishPreview({ keepDraft: true })
  }

  async #finishPreview({ keepDraft }: { keepDraft: boolean }): Promise<boolean> {
    if (this.#state.busy) return false
    const draft = { keepDraft, allowDuringPreview: keepDraft }
    const finish = async () => {
      const transactionId = this.#state.preview ? this.#token : null
      if (transactionId !== null) await this.#execute('light.topology.cancel', { transactionId })
      await this.#read(draft)
      if (this.#state.preview) {
        throw new Error(transactionId === null ? 'length_preview_unowned' : 'length_cancel_unconfirmed')
      }
      this.#patch({ outcome: keepDraft ? 'idle' : 'cancelled' })
    }
    await this.#run('cancel', finish, draft)
    return this.#isCurrent && !this.#state.preview && !this.#state.uncertain
  }

  /** To be called every second: counts down, and reads the strip when the time is up. */
  tick(): void {
    if (!this.#isCurrent || this.#deadline === null || !this.#state.preview) return
    const remainingSeconds = Math.max(0, Math.ceil((this.#deadline - this.#now()) / 1000))
    this.#patch({ remainingSeconds })
    if (remainingSeconds > 0 || this.#isExpiryReadStarted || this.#state.busy) return
    this.#isExpiryReadStarted = true
    this.#patch({ canSave: false, uncertain: true })
    void this.refresh()
  }

  /** Operations under way end at their next step, and nobody hears of them. */
  dispose(): void {
    this.#isCurrent = false
    this.#listeners.clear()
    this.#token = null
  }

  async #run(operation: Operation, work: () => Promise<unknown>, draft: DraftOptions = {}) {
    if (!this.#isCurrent || this.#state.busy) return
    this.#patch({ busy: true, operation, error: null })
    try {
      await work()
    } catch (failure) {
      if (this.#isCurrent) {
        this.#patch({ error: failureText(failure), uncertain: true, canSave: false })
        const isStillChoosing = operation === 'preview' || operation === 'read'
        await this.#read({ ...draft, keepDraft: draft.keepDraft || isStillChoosing }).catch(() => {})
      }
    }
    this.#patch({ busy: false, operation: null })
  }

  async #read({ keepDraft = false, allowDuringPreview = false }: DraftOptions = {}) {
    const configuration = await this.#port.read()
    this.#assertCurrent()
    const { configuration: previous, preview: wasPreviewing, draftCutUnits, canSave, outcome } = this.#state
    const { topology, maxCutUnits } = configuration
    const preview = isTopologyPreviewActive(topology)
    const remainingSeconds = preview ? topology.previewRemainingSeconds : 0

    const isDraftValid =
      previous !== null &&
      isSameRevision(previous, configuration) &&
      committedCutUnits(previous) === committedCutUnits(configuration) &&
      isWholeNumberWithin(draftCutUnits, 1, maxCutUnits)
    const keepsDraft = keepDraft && isDraftValid && !preview && (!wasPreviewing || allowDuringPreview)

    const isForeign =
      previous !== null &&
      (!isSameRevision(previous, configuration) ||
        previous.topology.effectiveCutUnits !== topology.effectiveCutUnits)
    if (!preview || isForeign) this.#token = null
    if (preview) this.#expectEndIn(remainingSeconds)
    else this.#deadline = null
    this.#wasPreviewSent = false

    this.#patch({
      configuration,
      draftCutUnits: keepsDraft ? draftCutUnits : topology.effectiveCutUnits,
      preview,
      uncertain: false,
      canSave: canSave && this.#token !== null && remainingSeconds > 0,
      remainingSeconds,
      outcome: wasPreviewing && !preview ? 'expired' : outcome,
    })
    return configuration
  }

  #expectEndIn(seconds: number) {
    this.#deadline = this.#now() + seconds * 1000
    this.#isExpiryReadStarted = seconds <= 0
  }

  /** Only what the strip has confirmed counts as done. */
  async #execute<Action extends TopologyAction>(
    action: Action,
    parameters: CommandParameters[Action],
  ): Promise<CommandReceipt> {
    this.#assertCurrent()
    const receipt = await this.#port.execute(action, parameters)
    this.#assertCurrent()
    if (receipt.status !== 'confirmed') throw new Error(receipt.errorCode || 'length_result_uncertain')
    return receipt
  }

  #assertCurrent() {
    if (!this.#isCurrent) throw new Error('length_session_changed')
  }

  #patch(change: Change) {
    if (!this.#isCurrent) return
    const state = { ...this.#state, ...change }
    const { configuration, busy, uncertain, preview } = state
    this.#state = {
      ...state,
      ownsPreview: this.#token !== null,
      mayPreview: preview || this.#wasPreviewSent,
      canAdjust: configuration !== null && !busy && !uncertain && !preview,
    }
    callListeners(this.#listeners, this.#state)
  }
}

const isSameRevision = (a: LengthConfiguration, b: LengthConfiguration) =>
  a.profile.id === b.profile.id && a.topology.topologyRevision === b.topology.topologyRevision

const committedCutUnits = ({ topology }: LengthConfiguration) => topology.committedCutUnits
