// What couldn't be read of the controllers. Each part is missing until it was read itself, whatever else comes meanwhile.

import { failureText } from '../../device-control'

/** "details" are the lamps and what a controller can do. */
export type ControllerPart = 'details' | 'groups'

export class UnreadParts {
  /** By controller id, why it's missing. */
  readonly #failures = { details: new Map<string, string>(), groups: new Map<string, string>() }

  get ids(): string[] {
    return [...new Set([...this.#failures.details.keys(), ...this.#failures.groups.keys()])]
  }

  get firstFailure(): string | null {
    const [failure = null] = [...this.#failures.details.values(), ...this.#failures.groups.values()]
    return failure
  }

  has(controllerId: string, part: ControllerPart): boolean {
    return this.#failures[part].has(controllerId)
  }

  add(controllerId: string, part: ControllerPart, failure: unknown) {
    this.#failures[part].set(controllerId, failureText(failure))
  }

  delete(controllerId: string, part: ControllerPart) {
    this.#failures[part].delete(controllerId)
  }

  /** Nobody asks any more about controllers that are gone. */
  keepOnly(controllerIds: readonly string[]) {
    for (const id of this.ids) {
      if (controllerIds.includes(id)) continue
      this.delete(id, 'details')
      this.delete(id, 'groups')
    }
  }
}
