/*
 * Checks how the registry ranks the drivers that claim an advertisement and how it guards their
 * ids. Each driver is an echo device whose `match` is replaced by a fixed answer.
 */
import { expect, test } from 'vitest'
import { echoDriver } from '../simulator/radio/echo-device'
import { emptyAdvertisement } from './advertisement'
import type { BleDriver } from './driver'
import { BleDriverRegistry } from './driver-registry'

const advertisement = emptyAdvertisement('A1', 0)
const driver = (id: string, answer: ReturnType<BleDriver['match']>, priority?: number): BleDriver => ({
  ...echoDriver(undefined, id),
  match: () => answer,
  ...(priority !== undefined && { priority }),
})

test('claims are ranked by confidence, then priority, then id', () => {
  const registry = new BleDriverRegistry()
  const broken = {
    ...echoDriver(undefined, 'broken'),
    // A driver that throws must not spoil the match for the others; it is merely absent from the
    // result.
    match() {
      throw new Error('unreadable')
    },
  }
  // Registered out of order on purpose. Three claims end at 50: "prior" leads through its
  // priority, and "a" comes before "b" by id.
  const claims = [
    broken,
    driver('none', null),
    driver('below', { confidence: -5 }),
    driver('b', true),
    driver('a', { confidence: Number.NaN }),
    driver('prior', {}, 1),
    driver('exact', { confidence: 99.5 }),
    driver('above', { confidence: 150, hardwareMac: 'D4:C1:38:F0:1B:2E' }),
  ]
  for (const claim of claims) registry.register(claim)
  const matches = registry.match(advertisement)
  expect(matches.map(({ driver: { id }, confidence }) => [id, confidence])).toEqual([
    ['above', 100],
    ['exact', 99.5],
    ['prior', 50],
    ['a', 50],
    ['b', 50],
    ['below', 0],
  ])
  expect(matches[0]?.hardwareMac).toBe('D4:C1:38:F0:1B:2E')
})

test('an id belongs to one driver, however it is written', () => {
  const registry = new BleDriverRegistry()
  const first = driver('Strip', true)
  const unregister = registry.register(first)
  expect(() => registry.register(driver(' strip ', true))).toThrow('ble_driver_already_registered:strip')
  expect(() => registry.register(driver(' ', true))).toThrow('ble_driver_id_required')
  expect(registry.get(' STRIP')).toBe(first)

  unregister()
  const second = driver('strip', true)
  registry.register(second)
  // The first driver's function is called again after its id has passed to another driver, which
  // must stay registered.
  unregister()
  expect(registry.list()).toEqual([second])
})
