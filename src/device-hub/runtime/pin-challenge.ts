import { isTidroPin, type TidroPinChallenge } from '../../irrigation'

/**
 * Holds the PIN that the user has just typed until the controller's session asks for it. It's handed out once, so a
 * wrong one is tried once and the user is asked again.
 */
export class OneShotPinChallenge implements TidroPinChallenge {
  /** By local device id. */
  readonly #pins = new Map<string, string>()

  supply(challengeKey: string, pin: string) {
    if (!isTidroPin(pin)) throw new Error('invalid_legacy_pin')
    this.#pins.set(challengeKey, pin)
  }

  clear(challengeKey: string) {
    this.#pins.delete(challengeKey)
  }

  async request({ challengeKey }: { challengeKey: string }): Promise<string> {
    const pin = this.#pins.get(challengeKey)
    this.#pins.delete(challengeKey)
    if (pin === undefined) throw new Error('tidro_pin_required')
    return pin
  }
}
