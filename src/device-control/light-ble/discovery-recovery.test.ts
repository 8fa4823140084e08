/*
 * Checks how a strip is found again, from the inside out. First come searches over a simulated
 * radio with two strips in range, ending in a find, in nothing or in an error. The last table
 * replaces connecting, searching and storing with recorders and compares the order of the calls.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScannedPeripheral } from '../../ble'
import { stripInRange } from '../../simulator/connected-strip.fixture'
import { SimulatedLightStrip } from '../../simulator/light-strip/light-strip'
import {
  connectLightWithDiscoveryRecovery,
  discoverLightPeripheralByHardwareId,
  discoverVerifiedLightPeripheral,
} from './discovery-recovery'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

/**
 * Both addresses begin with the same byte, and the strip that is sought is the one added second.
 */
function twoStrips() {
  const garden = stripInRange({ id: 'hedge', mac: [0xaa, 1, 1, 1, 1, 1] })
  garden.radio.add(new SimulatedLightStrip({ id: 'pond', mac: [0xaa, 0xbb, 0xcc, 0xdd, 0xee, 0xff] }))
  return garden
}

// Colons, dashes, letter case and outer spaces do not matter, as the twelve digits are compared.
test.each(['aa:bb:cc:dd:ee:ff', ' AA-BB-CC-DD-EE-FF', 'AABBCCDDEEFF'])(
  'the strip %s is found, and the scan ends',
  async (hardwareId) => {
    const { central, radio } = twoStrips()
    const search = discoverLightPeripheralByHardwareId(central, hardwareId)
    await vi.advanceTimersByTimeAsync(1000)
    expect((await search).peripheralId).toBe('pond')
    // After 1000 of 6000 ms the scan can have ended just because the strip was found.
    expect(radio.isScanning).toBe(false)
  },
)

test('a search without a result ends with the scan and the last check', async () => {
  const { central } = twoStrips()
  const failed = vi.fn()
  discoverLightPeripheralByHardwareId(central, 'aa:bb:cc:dd:ee:00').catch(failed)
  // Takes 8000 ms, longer than the scan of 6000, so the checks are still running when the scan
  // stops.
  const slowCheck = vi.fn(() => new Promise<boolean>((resolve) => setTimeout(() => resolve(false), 8000)))
  // The expectation is attached before time moves on, so the rejection has a handler when it
  // comes.
  const slow = expect(discoverVerifiedLightPeripheral(central, slowCheck)).rejects.toThrow(
    'ble_device_not_found',
  )
  // Just short of the 6000 ms, the search must not have given up yet.
  await vi.advanceTimersByTimeAsync(5900)
  expect(failed).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(200)
  expect(failed).toHaveBeenCalledWith(new Error('ble_device_not_found'))
  // Brings the clock to 9100 ms, past the end of the slow checks. The search fails after them, not
  // with the scan.
  await vi.advanceTimersByTimeAsync(3000)
  await slow
  // Once for each of the two strips.
  expect(slowCheck).toHaveBeenCalledTimes(2)
})

test('a search fails with whatever keeps it from going on', async () => {
  const { central, radio } = twoStrips()
  // A blank address is refused before a scan starts.
  await expect(discoverLightPeripheralByHardwareId(central, ' ')).rejects.toThrow(
    'ble_hardware_identity_missing',
  )
  const failingCheck = () => Promise.reject(new Error('strip_unreadable'))
  const unreadable = expect(discoverVerifiedLightPeripheral(central, failingCheck)).rejects.toThrow(
    'strip_unreadable',
  )
  await vi.advanceTimersByTimeAsync(1000)
  await unreadable

  // Not twelve digits, so 'x' is compared as plain text and matches neither strip. The search
  // keeps running until the radio is switched off.
  const interrupted = expect(discoverLightPeripheralByHardwareId(central, 'x')).rejects.toThrow(/^ble_/)
  await vi.advanceTimersByTimeAsync(1000)
  radio.setState('PoweredOff')
  await interrupted
  // With the radio off, it is the start of the scan that fails.
  await expect(discoverLightPeripheralByHardwareId(central, 'x')).rejects.toThrow('ble_powered_off')
})

test.each([
  { locator: 'old', hardwareId: 'mac', reachable: 'old', steps: ['connect old'] },
  {
    locator: ' ',
    hardwareId: ' mac ',
    reachable: 'new',
    steps: ['discover mac', 'store new', 'connect new'],
  },
  {
    locator: 'old',
    hardwareId: 'mac',
    reachable: 'new',
    steps: ['connect old', 'discover mac', 'store new', 'connect new'],
  },
  {
    locator: 'old',
    hardwareId: '',
    reachable: 'none',
    steps: ['connect old', 'ble_hardware_identity_missing'],
  },
  {
    locator: null,
    hardwareId: 'mac',
    reachable: 'none',
    steps: ['discover mac', 'store new', 'connect new', 'ble_not_connected'],
  },
])('with $locator, $hardwareId and $reachable of both in reach: $steps', async (strip) => {
  // Collects the calls in order and, if it comes to that, the final error.
  const steps: string[] = []
  await connectLightWithDiscoveryRecovery({
    peripheralLocator: strip.locator,
    hardwareId: strip.hardwareId,
    connect: async (id) => {
      steps.push(`connect ${id}`)
      // A failure with the old id is swallowed, so it shows up as an error just when the newly
      // found id fails too.
      if (id !== strip.reachable) throw new Error('ble_not_connected')
    },
    discover: async (hardwareId) => {
      steps.push(`discover ${hardwareId}`)
      return { peripheralId: 'new' } as ScannedPeripheral
    },
    // Must come before 'connect new', so that the new id is kept even if connecting then fails.
    persistRecoveredIdentity: async ({ peripheralId }) => steps.push(`store ${peripheralId}`),
  }).catch((error: Error) => steps.push(error.message))
  expect(steps).toEqual(strip.steps)
})
