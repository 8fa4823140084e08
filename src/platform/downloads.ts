import { FileSystem } from 'react-native-file-access'
import { androidPermissions } from './permissions/android-permissions'
import type { PermissionAnswer } from './permissions/permission'
import { type System, system } from './system'

/** The folder in which the user finds what they downloaded. */
export type Downloads = {
  /** Android before 10 asks; everywhere else the answer is "granted" at once. */
  requestPermission(): Promise<PermissionAnswer>
  /** Copies a file there, under a name of its own. */
  add(path: string, fileName: string): Promise<void>
}

const writing = 'android.permission.WRITE_EXTERNAL_STORAGE'

export const requiresLegacyAndroidStoragePermission = ({
  platform,
  version,
}: Pick<System, 'platform' | 'version'>) => platform === 'android' && version < 29

const androidDownloads: Downloads = {
  async requestPermission() {
    if (!requiresLegacyAndroidStoragePermission(system)) return 'granted'
    return (await androidPermissions.request([writing]))[writing] ?? 'denied'
  },
  add: (path, fileName) => FileSystem.cpExternal(path, fileName, 'downloads'),
}

/** null on iPhones: there the app's documents folder shows in the Files app. */
export const downloads: Downloads | null = system.platform === 'android' ? androidDownloads : null
