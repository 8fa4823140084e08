// Controllers whose outputs wait for a device list that is newer than their last command.

import type { ControllersSurroundings } from './surroundings'

type DeviceList = readonly unknown[]

/** What was the newest list when the wait began. */
type Wait = { before: DeviceList }

export class InventoryWaits {
  readonly #waits = new Map<string, Wait>()
  readonly #surroundings: Pick<ControllersSurroundings, 'hub' | 'wait'>
  /** Nobody gets a fresh list any more: the outputs follow the one that there is. */
  readonly #onOverdue: () => void

  constructor(surroundings: Pick<ControllersSurroundings, 'hub' | 'wait'>, onOverdue: () => void) {
    this.#surroundings = surroundings
    this.#onOverdue = onOverdue
  }

  has(controllerId: string): boolean {
    return this.#waits.has(controllerId)
  }

  /** Asks the device hub for a fresh list, twice at most. */
  begin(controllerIds: readonly string[]) {
    const newIds = controllerIds.filter((id) => !this.has(id))
    if (newIds.length === 0) return
    const wait: Wait = { before: this.#surroundings.hub.getState().cloudDevices }
    for (const id of newIds) this.#waits.set(id, wait)
    void this.#refresh(wait)
  }

  /** Whatever list the hub publishes counts as a new one. */
  endWith(list: DeviceList) {
    this.#end(({ before }) => before !== list)
  }

  forget(controllerIds: readonly string[]) {
    for (const id of controllerIds) this.#waits.delete(id)
  }

  async #refresh(wait: Wait) {
    const { hub, wait: pause } = this.#surroundings
    const isOpen = () => [...this.#waits.values()].includes(wait)
    for (let attempt = 1; attempt <= 2 && isOpen(); attempt += 1) {
      const isRefreshed = await succeeds(hub.getState().refreshHomeDeviceList())
      if (attempt === 1 || isRefreshed) await pause(250)
    }
    if (!isOpen()) return
    this.#end((other) => other === wait)
    this.#onOverdue()
  }

  #end(isOver: (wait: Wait) => boolean) {
    for (const [id, wait] of this.#waits) if (isOver(wait)) this.#waits.delete(id)
  }
}

const succeeds = (work: Promise<void>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  )
