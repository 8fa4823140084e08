import {
  CameraType,
  getPendingResultAsync,
  type ImagePickerAsset,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
} from 'expo-image-picker'
import { whilePickingPhoto } from './app-state'
import { keyValueStorage } from './key-value'
import { askForPermission } from './permissions/permission-line'

export type PhotoSource = 'camera' | 'library'

/** A photo that the user has just picked. `files.copy` keeps it; the address itself may soon be gone. */
type PickedPhoto = { uri: string; fileName: string | null }

/**
 * Lets the user take a photo of the subject, or choose one; null when they leave without. Asks for the camera first where
 * that is needed. Fails with "camera_permission_denied" or "photo_unavailable".
 */
export type PickPhoto = (source: PhotoSource, subject: string) => Promise<PickedPhoto | null>

/**
 * Android may end the app while its user takes the photo, and keeps it for the next start. Gives it once, to whoever asks
 * for the same subject; null when there is none.
 */
export type TakeKeptPhoto = (subject: string) => Promise<PickedPhoto | null>

const lastSubjectKey = '@garden/photo-subject/v1'

export const pickPhoto: PickPhoto = (source, subject) =>
  whilePickingPhoto(async () => {
    if (source === 'camera' && !(await isCameraAllowed())) throw new Error('camera_permission_denied')
    keyValueStorage.setItem(lastSubjectKey, subject).catch(() => {})
    const { assets } = await openPicker(source)
    return photoOf(assets)
  })

export const takeKeptPhoto: TakeKeptPhoto = async (subject) => {
  const lastSubject = await keyValueStorage.getItem(lastSubjectKey).catch(() => null)
  if (lastSubject !== subject) return null
  const result = await getPendingResultAsync()
  return result && 'assets' in result ? photoOf(result.assets) : null
}

function photoOf(assets: readonly ImagePickerAsset[] | null): PickedPhoto | null {
  const photo = assets?.[0]
  return photo ? { uri: photo.uri, fileName: photo.fileName ?? null } : null
}

const isCameraAllowed = async () => (await askForPermission('camera', requestCameraPermissionsAsync)).granted

async function openPicker(source: PhotoSource) {
  const open = source === 'camera' ? launchCameraAsync : launchImageLibraryAsync
  try {
    return await open({ mediaTypes: ['images'], quality: 0.8, cameraType: CameraType.back })
  } catch (cause) {
    throw new Error('photo_unavailable', { cause })
  }
}
