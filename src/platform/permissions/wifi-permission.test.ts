import { expect, test } from 'vitest'
import type { PermissionAnswer } from './permission'
import {
  coarseLocation,
  createNearbyWifiPermission,
  createWifiNamePermission,
  fineLocation,
  nearbyWifiDevices,
} from './wifi-permission'

const reason = { title: 'Wi-Fi', message: 'Why', accept: 'Yes', refuse: 'No' }

function phone(apiLevel: number, granted: string[]) {
  const asked: unknown[] = []
  return {
    asked,
    apiLevel,
    isGranted: async (permission: string) => granted.includes(permission),
    async request(permissions: readonly string[], why?: typeof reason) {
      asked.push(...permissions, ...(why ? [why] : []))
      const answer = (name: string): PermissionAnswer => (granted.includes(name) ? 'granted' : 'denied')
      return Object.fromEntries(permissions.map((name) => [name, answer(name)]))
    },
  }
}

const name = createWifiNamePermission
const nearby = createNearbyWifiPermission

test.each([
  { create: name, apiLevel: 30, granted: [fineLocation], asked: [fineLocation, reason], isGiven: true },
  {
    create: name,
    apiLevel: 31,
    granted: [coarseLocation],
    asked: [coarseLocation, fineLocation],
    isGiven: false,
  },
  {
    create: nearby,
    apiLevel: 32,
    granted: [coarseLocation],
    asked: [coarseLocation, fineLocation],
    isGiven: false,
  },
  {
    create: nearby,
    apiLevel: 33,
    granted: [nearbyWifiDevices],
    asked: [nearbyWifiDevices, fineLocation],
    isGiven: true,
  },
  {
    create: nearby,
    apiLevel: 33,
    granted: [fineLocation],
    asked: [nearbyWifiDevices, fineLocation],
    isGiven: true,
  },
])('Android $apiLevel with $granted: $isGiven', async ({ create, apiLevel, granted, asked, isGiven }) => {
  const android = phone(apiLevel, granted)
  const permission = create(android)
  expect(await permission.requestPermission(reason)).toBe(isGiven)
  expect(android.asked).toEqual(asked)
  expect(await permission.isPermitted()).toBe(isGiven)
})

test('nearby Wi-Fi devices are unknown to Android 12', async () => {
  expect(await nearby(phone(32, [nearbyWifiDevices])).isPermitted()).toBe(false)
})
