/*
 * Keeps the drivers under their normalised ids and asks each of them about an advertisement. Every
 * answer is brought to one form, a match with a confidence from 0 to 100, before the matches are
 * sorted. A driver that throws or declines is left out.
 */
import type { BleAdvertisement } from './advertisement'
import type { BleDriver, BleDriverMatch } from './driver'
import { normalizeBleId } from './peripheral-id'

const usualConfidence = 50

/** The drivers by id. It ranks those that claim an advertisement. */
export class BleDriverRegistry {
  readonly #drivers = new Map<string, BleDriver>()

  /** Gives the function that unregisters the driver. */
  register(driver: BleDriver): () => void {
    const id = requiredId(driver.id)
    if (this.#drivers.has(id)) throw new Error(`ble_driver_already_registered:${id}`)
    this.#drivers.set(id, driver)
    return () => {
      // The id may have been taken by another driver since, so only the driver registered here is
      // removed.
      if (this.#drivers.get(id) === driver) this.#drivers.delete(id)
    }
  }

  get(driverId: string): BleDriver | null {
    // An unknown id gives null, but an empty one throws.
    return this.#drivers.get(requiredId(driverId)) ?? null
  }

  /** In the order of registration. */
  list(): BleDriver[] {
    return [...this.#drivers.values()]
  }

  /** Best first. */
  match(advertisement: BleAdvertisement): BleDriverMatch[] {
    // `list` makes a new array, so sorting leaves the order of registration alone.
    return this.list()
      .map((driver) => matchOf(driver, advertisement))
      .filter((match) => match !== null)
      .sort(
        (first, second) =>
          second.confidence - first.confidence ||
          (second.driver.priority ?? 0) - (first.driver.priority ?? 0) ||
          first.driver.id.localeCompare(second.driver.id),
      )
  }
}

function requiredId(driverId: string) {
  const id = normalizeBleId(driverId)
  if (!id) throw new Error('ble_driver_id_required')
  return id
}

function matchOf(driver: BleDriver, advertisement: BleAdvertisement): BleDriverMatch | null {
  const claim = claimOf(driver, advertisement)
  if (!claim) return null
  if (claim === true) return { driver, confidence: usualConfidence }
  const { confidence } = claim
  const isGiven = confidence !== undefined && Number.isFinite(confidence)
  // Limits the number: 150 becomes 100 and -5 becomes 0, while NaN or none at all gives 50. The
  // claim is spread first so that it can't override these two members.
  return { ...claim, driver, confidence: isGiven ? Math.min(100, Math.max(0, confidence)) : usualConfidence }
}

function claimOf(driver: BleDriver, advertisement: BleAdvertisement) {
  try {
    return driver.match(advertisement)
  } catch {
    // An advertisement that one driver can't read may still be another's.
    return null
  }
}
