import { GardenError } from '../../domain'
import { createQueue } from '../../platform/queue'

type Device = {
  inTurn: ReturnType<typeof createQueue>
  /** Why it takes no writes. */
  block: 'unknown-outcome' | 'frozen' | null
}

/**
 * One write at a time for each key. After one whose outcome is unknown, the next could undo or repeat it, so all
 * fail until `resolveTerminal`, or until the write is given up.
 */
export class DeviceWriteQueue {
  readonly #devices = new Map<string, Device>()
  readonly #isGivenUp: (key: string) => boolean

  constructor(isGivenUp: (key: string) => boolean = () => false) {
    this.#isGivenUp = isGivenUp
  }

  run<Result>(key: string, write: () => Promise<Result>): Promise<Result> {
    const device = this.#deviceOf(key)
    return device.inTurn(async () => {
      if (device.block === 'unknown-outcome' && this.#isGivenUp(key)) device.block = null
      if (device.block) throw new GardenError('command_ambiguous')
      try {
        return await write()
      } catch (error) {
        if (hasUnknownOutcome(error)) device.block ??= 'unknown-outcome'
        throw error
      }
    })
  }

  freeze(key: string): void {
    this.#deviceOf(key).block = 'frozen'
  }

  /** The outcome is known by now. */
  resolveTerminal(key: string): void {
    const device = this.#devices.get(key)
    if (device) device.block = null
  }

  #deviceOf(key: string): Device {
    const device = this.#devices.get(key) ?? { inTurn: createQueue(), block: null }
    this.#devices.set(key, device)
    return device
  }
}

export const hasUnknownOutcome = (error: unknown) =>
  error instanceof Error && (error.message === 'command_ambiguous' || error.message === 'command_cancelled')
