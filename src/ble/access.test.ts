/*
 * Checks what the user has to do before Bluetooth can be used: first the plain decision from given
 * statuses, then the path that reads and requests permissions on a simulated phone.
 */
import { expect, test } from 'vitest'
import { createBluetoothPermissions } from '../platform/bluetooth-permissions.node'
import { decideBleAccess, decideRuntimeBleAccess } from './access'

const scan = 'android.permission.BLUETOOTH_SCAN'
const connect = 'android.permission.BLUETOOTH_CONNECT'
const location = 'android.permission.ACCESS_FINE_LOCATION'

const android = (
  osVersion: number,
  permissionStatuses: Record<string, 'granted' | 'denied' | 'blocked'> = {},
) => ({
  platform: 'android' as const,
  osVersion,
  permissionStatuses,
  managerState: 'PoweredOn' as const,
})
const ios = { platform: 'ios' as const, osVersion: 26 }

// Permissions are judged before the radio: API 33 with the radio off still leads to a request, and
// one blocked permission outweighs one merely denied. API 30 needs just the location, API 22 and
// iOS nothing, so there the radio's state decides.
test.each([
  {
    given: android(31, { [scan]: 'granted', [connect]: 'denied' }),
    decision: { kind: 'request-permission', permissions: [connect] },
  },
  {
    given: { ...android(33), managerState: 'PoweredOff' as const },
    decision: { kind: 'request-permission', permissions: [scan, connect] },
  },
  {
    given: android(33, { [scan]: 'denied', [connect]: 'blocked' }),
    decision: { kind: 'open-settings', reason: 'permission-blocked' },
  },
  { given: android(30, { [location]: 'granted' }), decision: { kind: 'ready' } },
  { given: android(22), decision: { kind: 'ready' } },
  {
    given: { ...ios, managerState: 'Unauthorized' as const },
    decision: { kind: 'open-settings', reason: 'unauthorized' },
  },
  { given: { ...ios, managerState: 'PoweredOff' as const }, decision: { kind: 'enable-bluetooth' } },
  { given: { ...ios, managerState: 'Resetting' as const }, decision: { kind: 'wait-for-state' } },
  { given: { ...ios, managerState: 'Unsupported' as const }, decision: { kind: 'unsupported' } },
])('$given leads to $decision.kind', ({ given, decision }) => {
  expect(decideBleAccess(given)).toEqual(decision)
})

test.each([
  { answer: 'granted', kind: 'ready' },
  { answer: 'denied', kind: 'request-permission' },
  { answer: 'never_ask_again', kind: 'open-settings' },
] as const)('a user who answers "$answer" leads to "$kind"', async ({ answer, kind }) => {
  const phone = createBluetoothPermissions({
    platform: 'android',
    osVersion: 33,
    granted: [scan],
    answers: { [connect]: answer },
  })
  const managerState = 'PoweredOn'
  // Without `mayAsk` the permissions are only read, so the missing one is reported and the user
  // isn't bothered.
  expect((await decideRuntimeBleAccess({ managerState }, phone)).kind).toBe('request-permission')
  expect(phone.asked).toEqual([])
  // Reading can't tell "blocked" from "denied"; only the answer to a request can lead to the
  // settings.
  expect((await decideRuntimeBleAccess({ managerState, mayAsk: true }, phone)).kind).toBe(kind)
  // The request names every required permission, also the one already granted.
  expect(phone.asked).toEqual([scan, connect])
})
