// What stands between the app and Bluetooth: permissions that are missing, a radio that is off.

import type { BluetoothState } from '../platform/bluetooth'
import { bluetoothPermissions } from '../platform/bluetooth-permissions'

type BlePlatform = 'android' | 'ios' | 'other'

/** "blocked" is a refusal that the system no longer asks the user about. */
export type BlePermissionStatus = 'granted' | 'denied' | 'blocked'

type BlePermissionStatuses = Readonly<Partial<Record<string, BlePermissionStatus>>>

/** What the user has to do before Bluetooth can be used. */
export type BleAccessDecision =
  | { kind: 'ready' }
  | { kind: 'request-permission'; permissions: string[] }
  | { kind: 'open-settings'; reason: 'permission-blocked' | 'unauthorized' }
  | { kind: 'enable-bluetooth' }
  | { kind: 'wait-for-state' }
  | { kind: 'unsupported' }

const scanPermission = 'android.permission.BLUETOOTH_SCAN'
const connectPermission = 'android.permission.BLUETOOTH_CONNECT'
const locationPermission = 'android.permission.ACCESS_FINE_LOCATION'

export const normalizePlatform = (value: unknown): BlePlatform =>
  value === 'android' || value === 'ios' ? value : 'other'

/** The OS version is Android's API level. */
export function requiredBlePermissions(platform: BlePlatform, osVersion: number): string[] {
  if (platform !== 'android') return []
  if (osVersion >= 31) return [scanPermission, connectPermission]
  return osVersion >= 23 ? [locationPermission] : []
}

export function decideBleAccess({
  platform,
  osVersion,
  managerState,
  permissionStatuses = {},
}: {
  platform: BlePlatform
  osVersion: number
  managerState: BluetoothState
  permissionStatuses?: BlePermissionStatuses
}): BleAccessDecision {
  const required = requiredBlePermissions(platform, osVersion)
  if (required.some((permission) => permissionStatuses[permission] === 'blocked')) {
    return { kind: 'open-settings', reason: 'permission-blocked' }
  }
  const missing = required.filter((permission) => permissionStatuses[permission] !== 'granted')
  return missing.length > 0
    ? { kind: 'request-permission', permissions: missing }
    : decisionByState[managerState]
}

const decisionByState: Record<BluetoothState, BleAccessDecision> = {
  PoweredOn: { kind: 'ready' },
  PoweredOff: { kind: 'enable-bluetooth' },
  Unauthorized: { kind: 'open-settings', reason: 'unauthorized' },
  Unknown: { kind: 'wait-for-state' },
  Resetting: { kind: 'wait-for-state' },
  Unsupported: { kind: 'unsupported' },
}

/** Doesn't ask the user, and can't tell a refusal for good from another. */
export async function readRuntimePermissionStatuses(
  phone = bluetoothPermissions,
): Promise<BlePermissionStatuses> {
  const entries = requiredBlePermissions(...systemOf(phone)).map(async (permission) => {
    const status: BlePermissionStatus = (await phone.isGranted(permission)) ? 'granted' : 'denied'
    return [permission, status] as const
  })
  return Object.fromEntries(await Promise.all(entries))
}

export async function requestRuntimeBlePermissions(
  phone = bluetoothPermissions,
): Promise<BlePermissionStatuses> {
  const required = requiredBlePermissions(...systemOf(phone))
  if (required.length === 0) return {}
  const answers = await phone.request(required)
  return Object.fromEntries(
    required.map((permission) => [permission, statusByAnswer[answers[permission] ?? 'denied']]),
  )
}

const statusByAnswer = { granted: 'granted', denied: 'denied', never_ask_again: 'blocked' } as const

/** Asks the user for missing permissions, once, only where that is allowed. */
export async function decideRuntimeBleAccess(
  { managerState, mayAsk = false }: { managerState: BluetoothState; mayAsk?: boolean },
  phone = bluetoothPermissions,
): Promise<BleAccessDecision> {
  const [platform, osVersion] = systemOf(phone)
  const decide = (permissionStatuses: BlePermissionStatuses) =>
    decideBleAccess({ platform, osVersion, managerState, permissionStatuses })

  const decision = decide(await readRuntimePermissionStatuses(phone))
  if (!mayAsk || decision.kind !== 'request-permission') return decision
  return decide(await requestRuntimeBlePermissions(phone))
}

export const openBlePermissionSettings = (phone = bluetoothPermissions) => phone.openSettings()

/** Completes when the system has been asked, not when Bluetooth is on. */
export const requestAndroidBluetoothEnable = (phone = bluetoothPermissions) => phone.requestEnable()

function systemOf(phone: typeof bluetoothPermissions): [BlePlatform, number] {
  const version = Number(phone.osVersion)
  return [normalizePlatform(phone.platform), Number.isFinite(version) ? version : 0]
}
