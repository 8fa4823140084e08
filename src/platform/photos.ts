import {
  CameraType,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
} from 'expo-image-picker'
import { whileSystemAsks } from './app-state'
import { askForPermission } from './permissions/permission-line'

export type PhotoSource = 'camera' | 'library'

/** A photo that the user has just picked. `files.copy` keeps it; the address itself may soon be gone. */
type PickedPhoto = { uri: string; fileName: string | null }

/**
 * Lets the user take a photo, or choose one; null when they leave without. Asks for the camera first where that is
 * needed. Fails with "camera_permission_denied" or "photo_unavailable".
 */
export type PickPhoto = (source: PhotoSource) => Promise<PickedPhoto | null>

export const pickPhoto: PickPhoto = (source) =>
  whileSystemAsks(async () => {
    if (source === 'camera' && !(await isCameraAllowed())) throw new Error('camera_permission_denied')
    const { assets } = await openPicker(source)
    const photo = assets?.[0]
    return photo ? { uri: photo.uri, fileName: photo.fileName ?? null } : null
  })

const isCameraAllowed = async () => (await askForPermission('camera', requestCameraPermissionsAsync)).granted

async function openPicker(source: PhotoSource) {
  const open = source === 'camera' ? launchCameraAsync : launchImageLibraryAsync
  try {
    return await open({ mediaTypes: ['images'], quality: 0.8, cameraType: CameraType.back })
  } catch (cause) {
    throw new Error('photo_unavailable', { cause })
  }
}
