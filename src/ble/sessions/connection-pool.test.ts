/*
 * Checks which link `BleConnectionPool` gives up and how it counts protections, on a clock set by
 * hand. `fullPool` fills all three places at time 0.
 */
import { expect, test } from 'vitest'
import { BleConnectionPool } from './connection-pool'

function fullPool() {
  let now = 0
  const pool = new BleConnectionPool({ now: () => now })
  for (const id of ['c', 'B', 'a']) pool.add(id)
  return {
    pool,
    touchAt(time: number, id: string) {
      now = time
      pool.touch(id)
    },
  }
}

test('the link used longest ago gives way, unless an activity protects it', () => {
  const { pool, touchAt } = fullPool()
  // All three are equally old, so the name decides and not the order in which they were added.
  expect(pool.selectEviction('d')).toBe('a')
  touchAt(1, ' A ')
  // Only "a" has moved to time 1, so "b" and "c" are left at 0 and "b" comes first.
  expect(pool.selectEviction('d')).toBe('b')
  expect(pool.selectEviction('C')).toBeNull()
  expect(() => pool.add('d')).toThrow('ble_connection_pool_requires_eviction')

  const releases = ['a', 'b', 'c'].map((id) => pool.protect(id, 'valve'))
  expect(() => pool.selectEviction('d')).toThrow('ble_connection_pool_all_protected')
  releases[2]?.()
  expect(pool.selectEviction('d')).toBe('c')
  pool.remove('b')
  expect(pool.selectEviction('d')).toBeNull()
})

test('protections are counted, and each is released once', () => {
  const { pool } = fullPool()
  const first = pool.protect('a', 'wifi-provisioning')
  const second = pool.protect('a', 'wifi-provisioning')
  pool.protect('a', 'valve')
  first()
  // Counts for nothing. Otherwise both holds would be gone and only "valve" would be left.
  first()
  expect(pool.protectedActivities('a')).toEqual(['valve', 'wifi-provisioning'])
  second()
  expect(pool.protectedActivities('a')).toEqual(['valve'])
  expect(() => pool.protect('d', 'valve')).toThrow('ble_connection_pool_unknown_session')
  expect(() => pool.touch(' ')).toThrow('ble_connection_pool_id_required')
  expect(() => new BleConnectionPool({ maximumConnections: 0 })).toThrow('ble_connection_pool_invalid_limit')
})
