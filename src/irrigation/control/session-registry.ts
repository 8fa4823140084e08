import type { TidroSessionController } from '../session/session-controller'
import type { TidroSessionTarget } from '../session/session-snapshot'

/** Keeps one session for each controller, by its local device id. */
export class TidroSessionRegistry {
  readonly #create: (target: TidroSessionTarget) => TidroSessionController | Promise<TidroSessionController>
  readonly #sessions = new Map<string, TidroSessionController>()
  readonly #creating = new Map<string, Promise<TidroSessionController>>()
  readonly #ending = new Map<string, Promise<void>>()

  constructor(
    factory: (target: TidroSessionTarget) => TidroSessionController | Promise<TidroSessionController>,
  ) {
    this.#create = factory
  }

  async getOrCreate(target: TidroSessionTarget): Promise<TidroSessionController> {
    const { localDeviceId } = target
    await this.#ending.get(localDeviceId)
    const existing = this.#sessions.get(localDeviceId) ?? this.#creating.get(localDeviceId)
    if (existing) return existing
    const creating = this.#register(target)
    this.#creating.set(localDeviceId, creating)
    try {
      return await creating
    } finally {
      this.#creating.delete(localDeviceId)
    }
  }

  get(localDeviceId: string): TidroSessionController | null {
    return this.#sessions.get(localDeviceId) ?? null
  }

  /** In the order of their registration. */
  all(): TidroSessionController[] {
    return [...this.#sessions.values()]
  }

  /** Ends the session for good. Whoever asks for one meanwhile gets a new one afterwards. */
  release(localDeviceId: string): Promise<void> {
    const ending = this.#ending.get(localDeviceId) ?? this.#end(localDeviceId)
    this.#ending.set(localDeviceId, ending)
    return ending
  }

  async #end(localDeviceId: string) {
    const session = this.#sessions.get(localDeviceId)
    try {
      // Screens follow it, and want to hear that the link is gone.
      await session?.disconnect()
      await session?.destroy()
    } finally {
      this.#sessions.delete(localDeviceId)
      this.#ending.delete(localDeviceId)
    }
  }

  async #register(target: TidroSessionTarget) {
    const session = await this.#create(target)
    this.#sessions.set(target.localDeviceId, session)
    return session
  }
}
