// Controllers whose outputs wait for a device list that is newer than their last command.

import type { ControllersSurroundings } from './surroundings'

export class InventoryWaits {
  /** By controller id. Those that began to wait together share one refresh. */
  readonly #refreshes = new Map<string, symbol>()
  readonly #surroundings: Pick<ControllersSurroundings, 'hub' | 'wait'>
  /** The outputs follow the hub's list again. */
  readonly #onEnded: () => void

  constructor(surroundings: Pick<ControllersSurroundings, 'hub' | 'wait'>, onEnded: () => void) {
    this.#surroundings = surroundings
    this.#onEnded = onEnded
  }

  has(controllerId: string): boolean {
    return this.#refreshes.has(controllerId)
  }

  begin(controllerIds: readonly string[]) {
    const refresh = Symbol('refresh')
    for (const id of controllerIds) this.#refreshes.set(id, refresh)
    void this.#run(refresh)
  }

  forget(controllerIds: readonly string[]) {
    for (const id of controllerIds) this.#refreshes.delete(id)
  }

  /** Asks the device hub for a fresh list, twice at most. One that was on its way before doesn't count. */
  async #run(refresh: symbol) {
    const { hub, wait } = this.#surroundings
    const waitingIds = () => [...this.#refreshes].flatMap(([id, other]) => (other === refresh ? [id] : []))
    const list = hub.getState().cloudDevices
    const isWanted = () => waitingIds().length > 0 && hub.getState().cloudDevices === list

    await hub.getState().refreshHomeDeviceList()
    if (isWanted()) {
      await wait(250)
      await hub.getState().refreshHomeDeviceList()
    }
    if (waitingIds().length === 0) return
    this.forget(waitingIds())
    this.#onEnded()
  }
}
