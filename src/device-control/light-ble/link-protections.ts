// The phone holds only a few links and gives one up when another device needs its place. A strip keeps its link
// while music plays on it, while it shows a new length as a preview, and while it joins a Wi-Fi network.

import type { SharedBleCentral } from '../../ble'
import type { PlainRecord } from '../../domain/plain-values'
import type { DeviceCommand } from '../core'
import { isMusicWanted } from './actions/music-action'

export type BoundStrip = { deviceId: string; peripheralId: string }

type Activity = 'music' | 'topology' | 'wifi-provisioning'

type HeldProtection = BoundStrip & {
  activity: Activity
  /** Of the connection; the next one starts without protections. */
  generation: number | undefined
  release: () => void
  /** Ends what nobody tells the end of. */
  timer?: ReturnType<typeof setTimeout>
}

/** Of a preview and of an attempt to join a network, when the strip doesn't tell. */
const usualSeconds = 120

export class LinkProtections {
  readonly #central: Pick<SharedBleCentral, 'getSessionSnapshot' | 'protectSession'>
  readonly #held = new Map<string, HeldProtection>()

  constructor(
    central: Pick<SharedBleCentral, 'getSessionSnapshot' | 'protectSession' | 'subscribeSessions'>,
  ) {
    this.#central = central
    central.subscribeSessions(() => this.#drop((held) => held.generation !== this.#generationOf(held)))
  }

  /** To be called before the request: the preview runs even if its answer is lost. */
  previewBegins(strip: BoundStrip) {
    this.#hold(strip, 'topology', usualSeconds * 1000)
  }

  commandSucceeded(strip: BoundStrip, { action, parameters }: DeviceCommand, result: PlainRecord = {}) {
    if (action === 'light.music.configure' && isMusicWanted(parameters)) this.#hold(strip, 'music')
    else if (endsMusic(action, parameters)) this.#release(strip, 'music')

    if (action === 'light.topology.preview') {
      this.#hold(strip, 'topology', remainingMs(result.previewRemainingSeconds) + 5000)
    } else if (action.startsWith('light.topology.')) {
      this.#release(strip, 'topology')
    }

    if (action.startsWith('light.wifi.provisioning.')) this.followProvisioning(strip, result)
  }

  commandRefused(strip: BoundStrip, action: string) {
    if (action === 'light.music.configure') this.#release(strip, 'music')
    if (action.startsWith('light.topology.')) this.#release(strip, 'topology')
    if (action === 'light.wifi.provisioning.cancel') this.#release(strip, 'wifi-provisioning')
  }

  /** Takes the strip's provisioning state. */
  followProvisioning(strip: BoundStrip, { hasCandidate, remainingSeconds }: PlainRecord) {
    if (hasCandidate) this.#hold(strip, 'wifi-provisioning', remainingMs(remainingSeconds) + 15_000)
    else this.#release(strip, 'wifi-provisioning')
  }

  releaseDevice(deviceId: string) {
    this.#drop((held) => held.deviceId === deviceId)
  }

  releaseAll() {
    this.#drop(() => true)
  }

  /** Holding again renews the time. */
  #hold(strip: BoundStrip, activity: Activity, durationMs?: number) {
    const held = this.#held.get(keyOf(strip, activity)) ?? this.#protect(strip, activity)
    if (!held) return
    clearTimeout(held.timer)
    const end = () => this.#release(strip, activity)
    held.timer = durationMs === undefined ? undefined : setTimeout(end, durationMs)
  }

  #protect(strip: BoundStrip, activity: Activity): HeldProtection | null {
    try {
      const release = this.#central.protectSession(strip.peripheralId, activity)
      const held: HeldProtection = { ...strip, activity, generation: this.#generationOf(strip), release }
      this.#held.set(keyOf(strip, activity), held)
      return held
    } catch {
      // The link has gone in the meantime.
      return null
    }
  }

  #release({ deviceId }: BoundStrip, activity: Activity) {
    this.#drop((held) => held.deviceId === deviceId && held.activity === activity)
  }

  #drop(concerns: (held: HeldProtection) => boolean) {
    for (const [key, held] of this.#held) {
      if (!concerns(held)) continue
      this.#held.delete(key)
      clearTimeout(held.timer)
      held.release()
    }
  }

  #generationOf({ peripheralId }: BoundStrip) {
    return this.#central.getSessionSnapshot(peripheralId)?.generation
  }
}

const keyOf = ({ deviceId }: BoundStrip, activity: Activity) => `${activity} ${deviceId}`

/** Another show, one colour or darkness takes the music's place. */
const endsMusic = (action: string, { on }: PlainRecord) =>
  /^light\.(color|scene|effect|music)\./.test(action) || (action === 'light.power.set' && on === false)

const remainingMs = (seconds: unknown) =>
  Math.max(1, typeof seconds === 'number' ? seconds : usualSeconds) * 1000
