// While a valve runs, its controller's link is not given up to make room for another device.

import type { SharedBleCentral } from '../../ble'
import { remainingSecondsAt } from '../model/countdown'
import type { TidroSessionController } from '../session/session-controller'

export type ConnectionProtection = Pick<SharedBleCentral, 'protectSession'>

type Protection = {
  /** The link that is held. */
  sessionId: string
  expiresAt: number
  release: () => void
  timer: ReturnType<typeof setTimeout>
}

const shortestRunSeconds = 5
/** For the news of the valve's end to arrive. */
const extraMs = 5000

export class ValveProtections {
  readonly #central: ConnectionProtection | null
  readonly #protections = new Map<string, Protection>()
  readonly #followed = new Map<string, { session: TidroSessionController; stop: () => void }>()

  constructor(central: ConnectionProtection | null) {
    this.#central = central
  }

  /** Holds the session's link for a run of this length, or for a longer one that is known already. */
  hold(deviceId: string, session: TidroSessionController, seconds: number): void {
    const { sessionId, peripheralId } = session.getSnapshot()
    if (!this.#central || !sessionId || !peripheralId) return
    if (this.#protections.get(deviceId)?.sessionId !== sessionId) this.release(deviceId)

    const kept = this.#protections.get(deviceId)
    const release = kept?.release ?? protect(this.#central, peripheralId)
    if (!release) return
    clearTimeout(kept?.timer)
    const now = Date.now()
    const runEndsAt = now + Math.max(shortestRunSeconds, seconds) * 1000
    const expiresAt = Math.max(kept?.expiresAt ?? 0, runEndsAt + extraMs)
    const timer = setTimeout(() => this.release(deviceId), expiresAt - now)
    this.#protections.set(deviceId, { sessionId, expiresAt, release, timer })
  }

  /** Holds the link while the session knows of an open valve. */
  reconcile(deviceId: string, session: TidroSessionController): void {
    const { runtime } = session.getSnapshot()
    if (runtime?.openSiteMask) {
      this.hold(deviceId, session, Math.max(0, ...remainingSecondsAt(runtime, Date.now())))
    } else {
      this.release(deviceId)
    }
  }

  release(deviceId: string): void {
    const protection = this.#protections.get(deviceId)
    if (!protection) return
    this.#protections.delete(deviceId)
    clearTimeout(protection.timer)
    protection.release()
  }

  /** Releases the link as soon as the session loses it. */
  follow(deviceId: string, session: TidroSessionController): void {
    if (this.#followed.get(deviceId)?.session === session) return
    this.unfollow(deviceId)
    const stop = session.subscribe((event) => {
      if (event.type !== 'snapshot') return
      const { state } = event.snapshot
      if (state === 'disconnected' || state === 'error') this.release(deviceId)
    })
    this.#followed.set(deviceId, { session, stop })
  }

  unfollow(deviceId: string): void {
    this.#followed.get(deviceId)?.stop()
    this.#followed.delete(deviceId)
  }

  releaseAll(): void {
    for (const deviceId of [...this.#protections.keys()]) this.release(deviceId)
  }

  unfollowAll(): void {
    for (const deviceId of [...this.#followed.keys()]) this.unfollow(deviceId)
  }
}

/** Null when the central has no such link; the valve runs all the same. */
function protect(central: ConnectionProtection, peripheralId: string) {
  try {
    return central.protectSession(peripheralId, 'valve')
  } catch {
    return null
  }
}
