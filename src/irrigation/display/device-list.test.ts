/*
 * Pins the rules of the device list that its callers lean on: when a merge gives back the same
 * map, which connection states hold back a scan or a card, and how the navigation gate keeps the
 * first tap. One sample device serves the merge test; the others need only states and ids. Results
 * go straight into the next call, with no setup between tests.
 */
import { expect, test } from 'vitest'
import {
  canPressDeviceScanButton,
  canStartDeviceScan,
  type DiscoveredTidroDevice,
  isDeviceConnectionBusy,
  mergeDiscoveredDevices,
  reduceDeviceNavigationGate,
  replaceDiscoveredDevices,
} from './device-list'

const discovered: DiscoveredTidroDevice = {
  peripheralId: 'near',
  displayAddress: '02:11:22:33:44:55',
  advertisedName: 'RQ164TN',
  model: 'RQ164TN',
  channelCount: 4,
  firmwareVersion: '',
  rssi: -60,
  isConnectable: true,
  lastSeenAt: 1_000,
}

test('a scan changes the list only when it brings something new', () => {
  const current = replaceDiscoveredDevices([discovered])
  // The copy is another object with equal fields, so this passes only if fields are compared and
  // the very same map returns.
  expect(mergeDiscoveredDevices(current, [{ ...discovered }])).toBe(current)

  const seenAgain = { ...discovered, lastSeenAt: 2_000 }
  const merged = mergeDiscoveredDevices(current, [seenAgain])
  expect(merged.get('near')).toBe(seenAgain)
  expect(current.get('near')).toBe(discovered)
})

test('a connection under way holds back the scan and its own card', () => {
  expect(canStartDeviceScan('ready')).toBe(true)
  expect(canStartDeviceScan('disconnecting')).toBe(false)
  // No scan may start in this state, but a running one may still be stopped.
  expect(canPressDeviceScanButton('disconnecting', true)).toBe(true)
  expect(canPressDeviceScanButton('authenticating', true)).toBe(false)

  const connection = { state: 'authenticating', activePeripheralId: 'near' } as const
  expect(isDeviceConnectionBusy('near', connection)).toBe(true)
  expect(isDeviceConnectionBusy('far', connection)).toBe(false)
  expect(isDeviceConnectionBusy('near', { ...connection, state: 'ready' })).toBe(false)
  // An id that is being disconnected is busy even though the state says 'ready'.
  expect(isDeviceConnectionBusy('far', { state: 'ready', disconnectingPeripheralId: 'far' })).toBe(true)
})

test('one tap opens one device', () => {
  const held = reduceDeviceNavigationGate(null, { type: 'acquire', deviceId: 'first' })
  expect(reduceDeviceNavigationGate(held, { type: 'acquire', deviceId: 'second' })).toBe('first')
  expect(reduceDeviceNavigationGate(held, { type: 'blur' })).toBe('first')
  expect(reduceDeviceNavigationGate(held, { type: 'focus' })).toBeNull()
})
