// biome-ignore lint/correctness/useReactNativePlatformComponents: iPhones have it too, and need no permission from it.
import { type Permission, PermissionsAndroid, Platform } from 'react-native'
import type { PermissionAnswer, PermissionReason } from './permission'
import { askForPermission } from './permission-line'

/** Android's permissions by their full names. iPhones ask by themselves, each ability in its own way. */
export type AndroidPermissions = {
  apiLevel: number
  isGranted(permission: string): Promise<boolean>
  /** Asks for all of them at once; one alone can have a reason, which the user reads first. */
  request(
    permissions: readonly string[],
    reason?: PermissionReason,
  ): Promise<Partial<Record<string, PermissionAnswer>>>
}

export const androidPermissions: AndroidPermissions = {
  apiLevel: Number(Platform.Version),
  isGranted: (permission) => PermissionsAndroid.check(permission as Permission),
  request: (permissions, reason) =>
    askForPermission(permissions.join(), async () => {
      const [only, ...others] = permissions as Permission[]
      if (!reason || !only || others.length > 0) {
        return PermissionsAndroid.requestMultiple([...permissions] as Permission[])
      }
      const { title, message, accept, refuse } = reason
      const texts = { title, message, buttonPositive: accept, buttonNegative: refuse }
      return { [only]: await PermissionsAndroid.request(only, texts) }
    }),
}
