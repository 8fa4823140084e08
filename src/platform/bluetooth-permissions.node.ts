import type { BluetoothPermissionAnswer, BluetoothPermissions } from './bluetooth-permissions'
import { createPermissionLine } from './permissions/permission-line'
import { wait } from './wait'

export type * from './bluetooth-permissions'

/** A phone whose user gives the chosen answers, "granted" where none is chosen. */
export function createBluetoothPermissions({
  platform = 'node',
  osVersion = 0,
  granted = [],
  answers = {},
  answersAfterMs = 0,
}: {
  platform?: string
  osVersion?: string | number
  granted?: readonly string[]
  answers?: Partial<Record<string, BluetoothPermissionAnswer>>
  answersAfterMs?: number
} = {}) {
  const grantedNow = new Set(granted)
  const asked: string[] = []
  const askForPermission = createPermissionLine()
  let questions = 0

  async function ask(permissions: readonly string[]) {
    asked.push(...permissions)
    questions += 1
    const question = questions
    await wait(answersAfterMs)
    // Android answers only the last of the questions that are open.
    if (question !== questions) await new Promise(() => {})
    const given = permissions.map((permission) => [permission, answers[permission] ?? 'granted'] as const)
    for (const [permission, answer] of given) if (answer === 'granted') grantedNow.add(permission)
    return Object.fromEntries(given)
  }

  return {
    platform,
    osVersion,
    /** What the user was asked for, in order: permissions, "settings", "enable". */
    asked,
    isGranted: async (permission) => grantedNow.has(permission),
    request: (permissions) => askForPermission(permissions.join(), () => ask(permissions)),
    openSettings: async () => void asked.push('settings'),
    requestEnable: async () => void asked.push('enable'),
  } satisfies BluetoothPermissions & { asked: string[] }
}

export const bluetoothPermissions = createBluetoothPermissions()
