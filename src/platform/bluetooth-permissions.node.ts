import type { BluetoothPermissionAnswer, BluetoothPermissions } from './bluetooth-permissions'

export type * from './bluetooth-permissions'

/** A phone whose user gives the chosen answers, "granted" where none is chosen. */
export function createBluetoothPermissions({
  platform = 'node',
  osVersion = 0,
  granted = [],
  answers = {},
}: {
  platform?: string
  osVersion?: string | number
  granted?: readonly string[]
  answers?: Partial<Record<string, BluetoothPermissionAnswer>>
} = {}) {
  const grantedNow = new Set(granted)
  const asked: string[] = []
  return {
    platform,
    osVersion,
    /** What the user was asked for, in order: permissions, "settings", "enable". */
    asked,
    isGranted: async (permission) => grantedNow.has(permission),
    async request(permissions) {
      asked.push(...permissions)
      const given = permissions.map((permission) => [permission, answers[permission] ?? 'granted'] as const)
      for (const [permission, answer] of given) if (answer === 'granted') grantedNow.add(permission)
      return Object.fromEntries(given)
    },
    openSettings: async () => void asked.push('settings'),
    requestEnable: async () => void asked.push('enable'),
  } satisfies BluetoothPermissions & { asked: string[] }
}

export const bluetoothPermissions = createBluetoothPermissions()
