import { type BarcodeScanningResult, Camera, CameraView } from 'expo-camera'
import { useEffect, useRef } from 'react'
import type { ViewProps } from 'react-native'
import { answerOf, type PermissionAnswer } from '../permissions/permission'
import { askForPermission } from '../permissions/permission-line'
import { useQrDecoder } from './qr-decoder'

type DeviceQrCameraProps = ViewProps & {
  scanning: boolean
  torchOn: boolean
  /** A code that stays in sight is read again and again. */
  onReadCode(text: string): void
  onError(): void
}

/** Asks for the camera, where it isn't allowed yet. */
export const requestCameraPermission = async (): Promise<PermissionAnswer> =>
  answerOf(await askForPermission('camera', Camera.requestCameraPermissionsAsync))

/** A computer may lack one, and then refuses it like somebody who doesn't allow it. */
export const hasCamera = (): Promise<boolean> => CameraView.isAvailableAsync().catch(() => true)

/** The picture of the back camera, in which QR codes are read. */
export function DeviceQrCamera({ scanning, torchOn, onReadCode, onError, ...view }: DeviceQrCameraProps) {
  const canDecode = useQrDecoder()
  // In a browser the view keeps the first function that it gets.
  const latestOnReadCode = useRef(onReadCode)
  useEffect(() => {
    latestOnReadCode.current = onReadCode
  })
  const read = ({ data }: BarcodeScanningResult) => latestOnReadCode.current(data)

  return (
    <CameraView
      {...view}
      facing="back"
      enableTorch={torchOn}
      barcodeScannerSettings={qrCodesOnly}
      onBarcodeScanned={scanning && canDecode ? read : undefined}
      onMountError={onError}
    />
  )
}

const qrCodesOnly = { barcodeTypes: ['qr' as const] }
