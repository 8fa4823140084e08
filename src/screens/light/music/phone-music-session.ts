// The phone listens to music and tells a light what it hears: one small frame at a time, and never more than the light's
// connection can carry.

import { failureText } from '../../../device-control'
import { tx } from '../../../i18n'
import type { MusicFeatureFrame } from '../../../light-protocol'
import { type AppStateSource, appState } from '../../../platform/app-state'
import { callListeners } from '../../../platform/listeners'
import { createQueue } from '../../../platform/queue'
import { type MusicAnalysisFrame, MusicFeatureAnalyzer, wholePercent } from './music-feature-analyzer'
import {
  NativePhoneMicrophoneCapture,
  type PhoneMicrophoneCapture,
  PhoneMicrophonePermissionError,
} from './phone-microphone'

export type PhoneMusicState =
  'idle' | 'requestingPermission' | 'streaming' | 'stopping' | 'permissionDenied' | 'error'

export type PhoneMusicSessionSnapshot = {
  state: PhoneMusicState
  latestAnalysis: MusicAnalysisFrame | null
  errorMessage: string | null
  /** Only the system settings can give the microphone back. */
  permanentlyDenied: boolean
  /** Percent. */
  sensitivity: number
}

export type PhoneMusicSessionOptions = {
  /** The light's session. */
  sink: { pushMusicFeatures(frame: MusicFeatureFrame): unknown }
  capture?: PhoneMicrophoneCapture
  analyzer?: MusicFeatureAnalyzer
  appState?: AppStateSource
  sendIntervalMs?: number
}

type Listener = (snapshot: PhoneMusicSessionSnapshot) => void

/** The sound that one frame tells of. */
const frameMs = 20

const nothingHeard = { latestAnalysis: null, errorMessage: null, permanentlyDenied: false }

export class PhoneMusicSession {
  readonly #sink: PhoneMusicSessionOptions['sink']
  readonly #capture: PhoneMicrophoneCapture
  readonly #analyzer: MusicFeatureAnalyzer
  readonly #appState: AppStateSource
  readonly #sendIntervalMs: number

  readonly #listeners = new Set<Listener>()
  #snapshot: PhoneMusicSessionSnapshot = { ...nothingHeard, state: 'idle', sensitivity: 70 }
  /** Rises with every start and every end: what belongs to an older number counts no more. */
  #operation = 0
  #isDisposed = false
  /** Goes on from stream to stream, so that the light can tell how many frames it missed. */
  #frameSequence = 0
  /** What was heard last and wasn't sent yet, oldest first. An iPhone brings the sound of 100 ms at once. */
  #waiting: MusicFeatureFrame[] = []
  #sendInFlight: Promise<void> | null = null
  #sendTimer: ReturnType<typeof setInterval> | null = null
  #unfollowApp = () => {}
  readonly #startInTurn = createQueue()
  readonly #endInTurn = createQueue()

  constructor(options: PhoneMusicSessionOptions) {
    const { sendIntervalMs = 40 } = options
    if (!(Number.isFinite(sendIntervalMs) && sendIntervalMs > 0)) {
      throw new RangeError('sendIntervalMs must be positive')
    }
    this.#sink = options.sink
    this.#capture = options.capture ?? new NativePhoneMicrophoneCapture()
    this.#analyzer = options.analyzer ?? new MusicFeatureAnalyzer()
    this.#appState = options.appState ?? appState
    this.#sendIntervalMs = sendIntervalMs
  }

  get snapshot(): PhoneMusicSessionSnapshot {
    return this.#snapshot
  }

  get isStreaming(): boolean {
    return this.#snapshot.state === 'streaming'
  }

  /** Calls the listener at once, and gives the function that removes it. */
  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener)
    listener(this.#snapshot)
    return () => void this.#listeners.delete(listener)
  }

  setSensitivity(percent: number): void {
    this.#publish({ sensitivity: wholePercent(percent) })
  }

  /** Never fails: the snapshot tells how it went. */
  async start(sensitivity = this.#snapshot.sensitivity): Promise<void> {
    if (this.#isDisposed || busyStates.has(this.#snapshot.state)) return
    this.setSensitivity(sensitivity)
    this.#operation += 1
    const operation = this.#operation
    this.#waiting = []
    this.#analyzer.reset()
    this.#publish({ ...nothingHeard, state: 'requestingPermission' })
    // An earlier start may still wait for the user's permission, and would then take the microphone away from this one.
    await this.#startInTurn(() => this.#listen(operation))
  }

  async #listen(operation: number) {
    const isCurrent = () => this.#operation === operation
    if (!isCurrent()) return
    try {
      if (this.#appState.current() !== 'active') throw new Error(tx('light.phoneMicForeground'))
      await this.#capture.start({
        onPcm16: (bytes) => isCurrent() && this.#hear(bytes),
        onError: (error) => void this.#fail(error, operation),
      })
    } catch (error) {
      await this.#stopCapture()
      if (isCurrent()) this.#publish(failedStart(error))
      return
    }
    if (!isCurrent()) return this.#stopCapture()

    this.#unfollowApp = this.#appState.subscribe((phase) => {
      if (phase !== 'active') void this.stop()
    })
    this.#sendTimer = setInterval(() => this.#sendNext(), this.#sendIntervalMs)
    this.#publish({ state: 'streaming' })
    if (this.#appState.current() === 'background') await this.stop()
  }

  /** Unless the light is out of reach, it is told that the music has ended. */
  async stop({ sendGateClose = true }: { sendGateClose?: boolean } = {}): Promise<void> {
    const isAtRest = this.#snapshot.state === 'idle' && !this.#sendTimer && !this.#sendInFlight
    if (!this.#isDisposed && !isAtRest) await this.#end({ ...nothingHeard, state: 'idle' }, sendGateClose)
  }

  handlePageLeft(): Promise<void> {
    return this.stop()
  }

  handleDisconnected(): Promise<void> {
    return this.stop({ sendGateClose: false })
  }

  openSettings(): Promise<void> {
    return this.#capture.openSettings()
  }

  retryAfterPermissionChange(sensitivity?: number): Promise<void> {
    return this.start(sensitivity)
  }

  async dispose(): Promise<void> {
    if (this.#isDisposed) return
    await this.stop()
    this.#isDisposed = true
    this.#operation += 1
    this.#unfollowApp()
    await this.#capture.dispose().catch(() => {})
    this.#listeners.clear()
  }

  #hear(bytes: Uint8Array) {
    const frames = this.#analyzer.addPcm16(bytes, this.#snapshot.sensitivity)
    if (frames.length > 0) this.#waiting = frames.map((frame) => this.#featuresOf(frame))
    const latestAnalysis = frames.at(-1)
    if (latestAnalysis) this.#publish({ latestAnalysis })
  }

  #featuresOf({ gateOpen, visualSequence, ...levels }: MusicAnalysisFrame): MusicFeatureFrame {
    return {
      frameSequence: this.#nextFrameNumber(),
      visualSequence,
      gateOpen,
      volume: toByte(levels.volume),
      bass: toByte(levels.bass),
      mid: toByte(levels.mid),
      high: toByte(levels.high),
      visualConfidence: toByte(levels.visualConfidence),
    }
  }

  #nextFrameNumber(): number {
    const number = this.#frameSequence
    this.#frameSequence = (number + 1) % 0x10000
    return number
  }

  /** The light follows the sound as it was heard, and newer sound takes the place of what still waits. */
  #sendNext() {
    if (!this.isStreaming || this.#sendInFlight) return
    const frame = this.#waiting.splice(0, Math.max(1, Math.round(this.#sendIntervalMs / frameMs))).at(-1)
    if (!frame) return
    const operation = this.#operation
    this.#sendInFlight = this.#push(frame)
      .catch((error) => void this.#fail(error, operation))
      .finally(() => {
        this.#sendInFlight = null
      })
  }

  async #push(frame: MusicFeatureFrame) {
    await this.#sink.pushMusicFeatures(frame)
  }

  async #fail(error: unknown, operation: number) {
    const { state } = this.#snapshot
    if (operation !== this.#operation || (state !== 'streaming' && state !== 'requestingPermission')) return
    await this.#end({ latestAnalysis: null, state: 'error', errorMessage: failureText(error) }, true)
  }

  /** Publishes the outcome once all is quiet, unless another end or start came in between. */
  async #end(outcome: Partial<PhoneMusicSessionSnapshot>, sendGateClose: boolean) {
    this.#operation += 1
    const operation = this.#operation
    if (this.#sendTimer) clearInterval(this.#sendTimer)
    this.#sendTimer = null
    this.#unfollowApp()
    this.#publish({ state: 'stopping' })
    await this.#endInTurn(async () => {
      await this.#stopCapture()
      await this.#sendInFlight
      this.#waiting = []
      if (sendGateClose) await this.#push(this.#gateCloseFrame()).catch(() => {})
    })
    if (operation === this.#operation) this.#publish(outcome)
  }

  #gateCloseFrame(): MusicFeatureFrame {
    const visualSequence = this.#snapshot.latestAnalysis?.visualSequence ?? 0
    const silence = { volume: 0, bass: 0, mid: 0, high: 0, visualConfidence: 0 }
    return { ...silence, frameSequence: this.#nextFrameNumber(), visualSequence, gateOpen: false }
  }

  async #stopCapture() {
    await this.#capture.stop().catch(() => {})
  }

  #publish(change: Partial<PhoneMusicSessionSnapshot>) {
    if (this.#isDisposed) return
    this.#snapshot = { ...this.#snapshot, ...change }
    callListeners(this.#listeners, this.#snapshot)
  }
}

const busyStates: ReadonlySet<PhoneMusicState> = new Set(['requestingPermission', 'streaming', 'stopping'])

const failedStart = (error: unknown): Partial<PhoneMusicSessionSnapshot> =>
  error instanceof PhoneMicrophonePermissionError
    ? {
        state: 'permissionDenied',
        permanentlyDenied: error.permanentlyDenied,
        errorMessage: error.message,
      }
    : { state: 'error', errorMessage: failureText(error) }

const toByte = (level: number) => Math.round(Math.min(1, Math.max(0, level)) * 255)
