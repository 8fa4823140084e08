/*
 * Checks what is asked for below API level 31 and from it on, and that only the fine location
 * counts as permission. The fake phone grants just the listed names and records its requests in
 * one flat list, the names first and then the reason, if one came along.
 */
import { expect, test } from 'vitest'
import type { PermissionAnswer } from './permission'
import { coarseLocation, createWifiNamePermission, fineLocation } from './wifi-permission'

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

// At 30 the fine location is asked for alone, so the reason follows it. At 31 both names go
// together without a reason, and the coarse grant leaves the fine answer at "denied", hence false.
test.each([
  { apiLevel: 30, granted: [fineLocation], asked: [fineLocation, reason], isGiven: true },
  { apiLevel: 31, granted: [coarseLocation], asked: [coarseLocation, fineLocation], isGiven: false },
])('Android $apiLevel with $granted: $isGiven', async ({ apiLevel, granted, asked, isGiven }) => {
  const android = phone(apiLevel, granted)
  const permission = createWifiNamePermission(android)
  expect(await permission.requestPermission(reason)).toBe(isGiven)
  expect(android.asked).toEqual(asked)
  expect(await permission.isPermitted()).toBe(isGiven)
})
