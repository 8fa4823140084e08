/*
 * Checks how Bluetooth and cloud reports combine into a strip's connection, its power and the age
 * of that power, without React or a real hub. One builder makes a fake hub and the matching
 * Bluetooth sessions as a pair, which the tests spread into the functions as their first two
 * arguments. Its defaults describe two strips that are on and reachable, so a case names only what
 * differs.
 */
import { expect, test } from 'vitest'
import {
  isStripConnected,
  oldStripGroupPowerAt,
  oldStripPowerAt,
  stripConnection,
  stripGroupPower,
} from './strips'

/** What the phone and the cloud know of two strips, of which the first is in Bluetooth range. */
function garden({
  isUsable = true,
  localOn = true,
  cloudOn = true as boolean | null,
  cloudAt = 100,
  poolPresence = 'online',
  error = null as string | null,
  isCloudSilent = false,
  openWishes = {},
} = {}) {
  // The snapshot only has to be there, so `isUsable` alone decides whether the strip takes
  // commands.
  const session = { snapshot: {}, transport: { isCurrent: () => isUsable } }
  const hub = {
    openWishes,
    isCloudSilent,
    devices: ['fence', 'pool'].map((id) => ({ id, cloudBindingStatus: 'bound', cloudDeviceId: id })),
    cloudPresence: { pool: poolPresence },
    error,
    bleBindings: { fence: { peripheralLocator: 'aa' } },
    getLightSession: (id: string) => (id === 'fence' ? session : null),
    deviceStateSnapshots: {
      fence: {
        observation: { observedAt: 100, state: { kind: 'light-strip', power: localOn } },
        updatedAt: 100,
      },
    },
    cloudPower: { fence: cloudOn, pool: cloudOn },
    cloudPowerObservedAt: { fence: cloudAt, pool: cloudAt },
  }
  // Keyed by peripheral locator, not device id. It says "ready" in every case, even when the
  // transport is no longer current.
  const sessions = { sessions: new Map([['aa', { state: 'ready' }]]) }
  return [hub, sessions] as unknown as [
    Parameters<typeof stripConnection>[0] & Parameters<typeof stripGroupPower>[0],
    Parameters<typeof stripConnection>[1],
  ]
}

test('a strip is ready only while it can take commands', () => {
  expect(stripConnection(...garden(), 'fence')).toBe('ready')
  expect(stripConnection(...garden({ isUsable: false }), 'fence')).toBe('reconnecting')
  expect(stripConnection(...garden(), 'pool')).toBeNull()
})

// Local news is from 100. A cloud report from 600 is 500 ms later and wins; one from 130 lies
// within the 250 ms allowance, so the fence stays on while the pool is off: mixed. An offline pool
// isn't counted beside a reachable fence.
test.each([
  { name: 'both ways agree', known: {}, power: 'on' },
  { name: 'the cloud knows something newer', known: { cloudOn: false, cloudAt: 600 }, power: 'off' },
  {
    name: 'hardly later by another clock, the strip in range knows better',
    known: { cloudOn: false, cloudAt: 130 },
    power: 'mixed',
  },
  { name: 'at the same time, the strip in range knows better', known: { cloudOn: false }, power: 'mixed' },
  {
    name: 'one that can’t be reached stays off',
    known: { cloudOn: false, poolPresence: 'offline' },
    power: 'on',
  },
  { name: 'nobody knows of one', known: { cloudOn: null }, power: 'unknown' },
])('$name: $power', ({ known, power }) => {
  expect(stripGroupPower(...garden(known), ['fence', 'pool'])).toBe(power)
})

// Without a ready session the allowance doesn't apply, so 100 beats 90. No member is connected
// here, so the group falls back to all of them.
test('of a strip that has left the range the newer report counts, however close they are', () => {
  const known = garden({ cloudOn: false, cloudAt: 90, isUsable: false })
  expect(stripGroupPower(...known, ['fence'])).toBe('on')
})

// The pool has no local snapshot, so an age can only be the cloud's 100. An open wish hides it,
// since the outcome is still awaited.
test.each([
  { name: 'the cloud reaches it', known: {}, isConnected: true, oldAt: null },
  { name: 'it has left the cloud', known: { poolPresence: 'offline' }, isConnected: false, oldAt: 100 },
  { name: 'the cloud has yet to tell', known: { poolPresence: 'unknown' }, isConnected: false, oldAt: null },
  {
    name: 'the cloud refuses to tell',
    known: { poolPresence: 'unknown', error: 'unauthenticated' },
    isConnected: false,
    oldAt: 100,
  },
  { name: 'the phone has no network', known: { isCloudSilent: true }, isConnected: false, oldAt: 100 },
  {
    name: 'nothing was ever told of it',
    known: { isCloudSilent: true, cloudOn: null },
    isConnected: false,
    oldAt: null,
  },
  {
    name: 'it was just switched',
    known: { isCloudSilent: true, openWishes: { pool: { on: true } } },
    isConnected: false,
    oldAt: null,
  },
])('a strip beyond Bluetooth, when $name', ({ known, isConnected, oldAt }) => {
  expect(isStripConnected(...garden(known), 'pool')).toBe(isConnected)
  expect(oldStripPowerAt(...garden(known), 'pool')).toBe(oldAt)
})

test('what a strip in range shows is never old', () => {
  expect(oldStripPowerAt(...garden({ isCloudSilent: true }), 'fence')).toBeNull()
  // The later of the two reports counts: heard at 100, told at 50.
  expect(oldStripPowerAt(...garden({ isCloudSilent: true, isUsable: false, cloudAt: 50 }), 'fence')).toBe(100)
})

test('what a group shows is as old as the last word of its quietest strip, unless one can be reached', () => {
  const away = { isCloudSilent: true, isUsable: false, cloudAt: 50 }
  const oldAt = (known: Parameters<typeof garden>[0]) =>
    oldStripGroupPowerAt(...garden(known), ['fence', 'pool'])
  // The fence gives 100 and the pool 50, and the group takes the smaller. One member without an
  // age makes the whole answer null, as in the next two cases.
  expect(oldAt(away)).toBe(50)
  expect(oldAt({ ...away, isUsable: true })).toBeNull()
  expect(oldAt({ ...away, cloudOn: null })).toBeNull()
})
