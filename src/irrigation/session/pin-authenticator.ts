// A controller tells its PIN to whoever asks. The app compares it with the one kept on this phone, else with what
// the user enters, and never shows or logs either.

import { type DecodedFrame, isTidroPin, parseDevicePassword } from '../protocol'
import { supportAfterFailure } from './command-failures'

/** The phone's secure store. An alias names the controller, not the phone's record of it. */
export type TidroCredentialStore = {
  get(alias: string): Promise<string | null>
  /** Those before it, while nobody knows which changes the controller took. */
  getFormer?(alias: string): Promise<string[]>
  setTidroPin(alias: string, pin: string): Promise<void>
  remove(alias: string): Promise<void>
}

export type TidroPinChallenge = {
  /** Null when the user gives up. */
  request(question: {
    challengeKey: string
    deviceName: string
    /** The last answer was wrong. */
    invalidAttempt: boolean
  }): Promise<string | null>
}

type TidroAuthenticationRequest = {
  challengeKey: string
  deviceName: string
  credentialAlias: string | null
  readPassword(): Promise<DecodedFrame>
}

export type TidroAuthenticationResult = {
  /** True: the controller has a PIN and it was proven. False: it has none. Null: nobody knows. */
  configured: boolean | null
  readbackSupported: boolean | null
  /** The PIN is kept on this phone now. */
  credentialPersisted: boolean
}

export class LegacyPinAuthenticator {
  readonly #credentials: TidroCredentialStore
  readonly #challenge: TidroPinChallenge

  constructor(credentials: TidroCredentialStore, challenge: TidroPinChallenge) {
    this.#credentials = credentials
    this.#challenge = challenge
  }

  async authenticate(request: TidroAuthenticationRequest): Promise<TidroAuthenticationResult> {
    let pin: string | null
    try {
      pin = parseDevicePassword(await request.readPassword())
    } catch (failure) {
      const readbackSupported = supportAfterFailure(failure)
      return { configured: null, readbackSupported, credentialPersisted: false }
    }
    const alias = request.credentialAlias?.trim() || null
    if (pin === null) {
      await this.#tryToForget(alias)
      return { configured: false, readbackSupported: true, credentialPersisted: false }
    }
    const isProven = await this.#isKept(alias, pin)
    if (!isProven) {
      await this.#askUntilRight(request, pin)
      if (alias) await this.#credentials.setTidroPin(alias, pin)
    }
    return { configured: true, readbackSupported: true, credentialPersisted: alias !== null }
  }

  async remember(alias: string, pin: string): Promise<void> {
    if (!alias.trim()) throw new Error('stable_credential_alias_required')
    if (!isTidroPin(pin)) throw new Error('invalid_legacy_pin')
    await this.#credentials.setTidroPin(alias.trim(), pin)
  }

  async forget(alias: string): Promise<void> {
    if (alias.trim()) await this.#credentials.remove(alias.trim())
  }

  /** A kept PIN that the controller no longer has is forgotten. */
  async #isKept(alias: string | null, pin: string): Promise<boolean> {
    if (!alias) return false
    const kept = await this.#credentials.get(alias).catch(() => null)
    const former = (await this.#credentials.getFormer?.(alias).catch(() => [])) ?? []
    if (pin !== kept && !former.includes(pin)) {
      if (kept) await this.#tryToForget(alias)
      return false
    }
    // Now it is known which of them the controller has.
    if (former.length > 0) await this.#credentials.setTidroPin(alias, pin)
    return true
  }

  async #tryToForget(alias: string | null) {
    if (alias) await this.#credentials.remove(alias).catch(() => {})
  }

  async #askUntilRight({ challengeKey, deviceName }: TidroAuthenticationRequest, pin: string) {
    let answer: string | null = null
    for (let invalidAttempt = false; answer !== pin; invalidAttempt = true) {
      answer = await this.#challenge.request({ challengeKey, deviceName, invalidAttempt })
      if (answer === null) throw new Error('tidro_pin_challenge_cancelled')
    }
  }
}
