import { GardenError } from '../../domain'
import { createQueue } from '../../platform/queue'

type Device = { inTurn: ReturnType<typeof createQueue>; isUncertain: boolean }

/**
 * One write at a time for each key. After one whose outcome is unknown, the next could undo or repeat it, so all
 * fail until `resolveTerminal`.
 */
export class DeviceWriteQueue {
  readonly #devices = new Map<string, Device>()

  run<Result>(key: string, write: () => Promise<Result>): Promise<Result> {
    const device = this.#deviceOf(key)
    return device.inTurn(async () => {
      if (device.isUncertain) throw new GardenError('command_ambiguous')
      try {
        return await write()
      } catch (error) {
        if (hasUnknownOutcome(error)) device.isUncertain = true
        throw error
      }
    })
  }

  freeze(key: string): void {
    this.#deviceOf(key).isUncertain = true
  }

  /** The outcome is known by now. */
  resolveTerminal(key: string): void {
    const device = this.#devices.get(key)
    if (device) device.isUncertain = false
  }

  #deviceOf(key: string): Device {
    const device = this.#devices.get(key) ?? { inTurn: createQueue(), isUncertain: false }
    this.#devices.set(key, device)
    return device
  }
}

export const hasUnknownOutcome = (error: unknown) =>
  error instanceof Error && (error.message === 'command_ambiguous' || error.message === 'command_cancelled')
