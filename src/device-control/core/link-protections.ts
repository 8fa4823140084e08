// The phone holds only a few links and gives one up when another device needs its place. Some activities keep their
// device's link: a running valve, music, a length shown as a preview, the way into a Wi-Fi network.

import type { LinkImportance, SharedBleCentral } from '../../ble'
import { steadyNow } from '../../platform/clock'

/** A device and the peripheral that it is on Bluetooth. */
export type LinkedDevice = { deviceId: string; peripheralId: string }

export type ProtectingCentral = Pick<
  SharedBleCentral,
  'getSessionSnapshot' | 'protectSession' | 'subscribeSessions'
>

type HeldProtection = LinkedDevice & {
  activity: string
  /** Of the connection; the next one starts without protections. */
  generation: number | undefined
  release: () => void
  endsAt: number
  /** Ends what nobody tells the end of. */
  timer?: ReturnType<typeof setTimeout>
}

export class LinkProtections {
  readonly #central: ProtectingCentral
  readonly #importanceOf: (activity: string) => LinkImportance
  readonly #held = new Map<string, HeldProtection>()

  constructor(central: ProtectingCentral, importanceOf: (activity: string) => LinkImportance) {
    this.#central = central
    this.#importanceOf = importanceOf
    central.subscribeSessions(() => this.#drop((held) => held.generation !== this.#generationOf(held)))
  }

  /** For this long from now on, or until released when left out. */
  hold(device: LinkedDevice, activity: string, durationMs = Number.POSITIVE_INFINITY) {
    const held = this.#held.get(keyOf(device, activity)) ?? this.#protect(device, activity)
    if (!held) return
    clearTimeout(held.timer)
    held.endsAt = steadyNow() + durationMs
    const end = () => this.release(device, activity)
    held.timer = Number.isFinite(durationMs) ? setTimeout(end, durationMs) : undefined
  }

  /** As `hold`, but never shortens what is held already. */
  extend(device: LinkedDevice, activity: string, durationMs: number) {
    const endsAt = this.#held.get(keyOf(device, activity))?.endsAt ?? 0
    this.hold(device, activity, Math.max(durationMs, endsAt - steadyNow()))
  }

  release({ deviceId }: Pick<LinkedDevice, 'deviceId'>, activity: string) {
    this.#drop((held) => held.deviceId === deviceId && held.activity === activity)
  }

  releaseDevice(deviceId: string) {
    this.#drop((held) => held.deviceId === deviceId)
  }

  releaseAll() {
    this.#drop(() => true)
  }

  #protect(device: LinkedDevice, activity: string): HeldProtection | null {
    try {
      const release = this.#central.protectSession(
        device.peripheralId,
        activity,
        this.#importanceOf(activity),
      )
      const generation = this.#generationOf(device)
      const held: HeldProtection = { ...device, activity, generation, release, endsAt: 0 }
      this.#held.set(keyOf(device, activity), held)
      return held
    } catch {
      // The link has gone in the meantime.
      return null
    }
  }

  #drop(concerns: (held: HeldProtection) => boolean) {
    for (const [key, held] of this.#held) {
      if (!concerns(held)) continue
      this.#held.delete(key)
      clearTimeout(held.timer)
      held.release()
    }
  }

  #generationOf({ peripheralId }: LinkedDevice) {
    return this.#central.getSessionSnapshot(peripheralId)?.generation
  }
}

const keyOf = ({ deviceId }: LinkedDevice, activity: string) => `${activity} ${deviceId}`
