// The phone's microphone, with the question whether the app may use it.

import { tx } from '../../../i18n'
import { type AudioCapture, type AudioChunk, audioCapture } from '../../../platform/audio-capture'
import { system } from '../../../platform/system'

export type PhoneMicrophoneListener = {
  /** Little-endian samples of 16 bits, 16,000 a second. */
  onPcm16(bytes: Uint8Array): void
  /**
   * Gets the microphone's errors as well as whatever `onPcm16` throws.
   */
  onError(error: unknown): void
}

export type PhoneMicrophoneCapture = {
  /** Completes when the phone listens. */
  start(listener: PhoneMicrophoneListener): Promise<void>
  stop(): Promise<void>
  dispose(): Promise<void>
  openSettings(): Promise<void>
}

/**
 * The message is already translated when the error is made, so it can be shown as it is.
 */
export class PhoneMicrophonePermissionError extends Error {
  override name = 'PhoneMicrophonePermissionError'
  /** Only the system settings can change it. */
  readonly permanentlyDenied: boolean

  constructor(permanentlyDenied: boolean) {
    super(tx(permanentlyDenied ? 'light.micDeniedForever' : 'light.micNeeded'))
    this.permanentlyDenied = permanentlyDenied
  }
}

/**
 * `#run` is also the token of the current capture: callbacks of a run that is no longer in it are
 * ignored.
 */
export class NativePhoneMicrophoneCapture implements PhoneMicrophoneCapture {
  readonly #microphone: AudioCapture | null
  readonly #openSettings: () => Promise<void>
  /** The start of what runs now. */
  #run: Promise<void> | null = null

  constructor(microphone = audioCapture, openSettings = () => system.openSettings()) {
    this.#microphone = microphone
    this.#openSettings = openSettings
  }

  async start(listener: PhoneMicrophoneListener): Promise<void> {
    // While a run exists, a further call changes nothing and its listener hears nothing.
    if (this.#run) return
    const microphone = this.#microphone
    if (!microphone) throw new Error('garden_audio_capture_unavailable')
    await requirePermission(microphone)

    let run: Promise<void> | null = null
    // The null check is needed: until `run` is assigned, both sides could be null and would count
    // as equal.
    const isRunning = () => run !== null && this.#run === run
    run = microphone.start({
      onChunk: (chunk) => isRunning() && hear(chunk, listener),
      onError: ({ code, message }) => isRunning() && listener.onError(new Error(`${code}:${message}`)),
    })
    this.#run = run
    try {
      await run
    } catch (error) {
      // Only its own run is cleared, since `stop` may have ended it and a new start taken its
      // place.
      if (isRunning()) this.#run = null
      throw error
    }
  }

  async stop(): Promise<void> {
    const run = this.#run
    if (!run) return
    // Cleared before waiting, so that chunks arriving from now on are dropped.
    this.#run = null
    // A microphone that is just being opened would stay open.
    const isOpen = await run.then(
      () => true,
      () => false,
    )
    // After a failed start there is nothing to close; its error goes to the caller of `start`.
    if (isOpen) await this.#microphone?.stop()
  }

  dispose(): Promise<void> {
    return this.stop()
  }

  openSettings(): Promise<void> {
    return this.#openSettings()
  }
}

async function requirePermission(microphone: AudioCapture) {
  if (await microphone.isPermitted()) return
  const answer = await microphone.requestPermission()
  // Any answer but 'granted' throws, and only 'never_ask_again' counts as permanent.
  if (answer !== 'granted') throw new PhoneMicrophonePermissionError(answer === 'never_ask_again')
}

/**
 * The format is checked with each chunk, because samples of another rate or width would be misread
 * without any error. The `try` also covers the listener, so its exceptions end in `onError` and
 * not in the microphone's callback.
 */
function hear({ bytes, ...format }: AudioChunk, { onPcm16, onError }: PhoneMicrophoneListener) {
  const isExpected = format.sampleRate === 16_000 && format.channels === 1 && format.bitsPerSample === 16
  try {
    if (!isExpected) throw new Error('garden_audio_capture_format_mismatch')
    onPcm16(bytes)
  } catch (error) {
    onError(error)
  }
}
