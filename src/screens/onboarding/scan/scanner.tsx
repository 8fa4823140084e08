/*
 * Gets access to the camera on mount and shows a wait, the live picture with its window, or what
 * can be done without a camera. The access value picks between them: useCameraAccess sets it from
 * the permission answer, and an error from the running camera turns it to 'failed'. From there, as
 * from a refusal, the retry button asks anew. Codes go straight to onReadCode; whether one counts
 * is decided by the caller.
 */
import { FlashlightIcon } from 'phosphor-react-native/src/icons/Flashlight'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { type ReactNode, useEffect, useState } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { system } from '../../../platform/system'
import { DeviceQrCamera, hasCamera, requestCameraPermission } from '../../../platform/views/qr-camera'
import {
  darkColors,
  GlassCard,
  IconButton,
  Message,
  PrimaryButton,
  radii,
  settingsAction,
  Text,
  useErrorFeedback,
} from '../../../ui'

type ScannerProps = {
  /** Only then the camera runs. */
  isWatched: boolean
  /**
   * Handed to the camera view, which keeps its place while this is false; only isWatched takes the
   * view away.
   */
  isScanning: boolean
  isLookingUp: boolean
  onReadCode: (text: string) => void
}

/**
 * 'checking' holds before the first answer and during a retry. 'denied' also covers a permission
 * request that threw, and 'failed' comes only from a camera that was already granted.
 */
type CameraAccess = 'checking' | 'granted' | 'denied' | 'missing' | 'failed'

/** The camera's picture with a window for the code; without a camera, what can be done about it. */
export function Scanner({ isWatched, isScanning, isLookingUp, onReadCode }: ScannerProps) {
  const t = useTx()
  const { access, ask, fail } = useCameraAccess()
  // Kept here and not in the camera view, so the choice outlives the view when isWatched takes it
  // away and brings it back.
  const [isTorchOn, setIsTorchOn] = useState(false)

  if (access === 'checking') {
    return (
      <GlassCard flat style={styles.checking}>
        <ActivityIndicator aria-hidden color={darkColors.amberBright} />
        <Text style={styles.centered}>{t('management.cameraChecking')}</Text>
      </GlassCard>
    )
  }
  // With 'checking' and 'granted' ruled out, access is narrowed to the keys of titleKeys; a new
  // kind of access without a title there wouldn't compile.
  if (access !== 'granted') return <WithoutCamera reason={access} onRetry={ask} />

  return (
    <View style={styles.scanner}>
      {isWatched && (
        <DeviceQrCamera
          style={StyleSheet.absoluteFill}
          scanning={isScanning}
          torchOn={isTorchOn}
          onReadCode={onReadCode}
          onError={fail}
        />
      )}
      <Mask>
        <View role="status" style={styles.guide}>
          <Text kind="name" style={styles.centered}>
            {t(isLookingUp ? 'management.findingBySn' : 'management.scanGuide')}
          </Text>
          <Text color="textWarm" style={styles.centered}>
            {t('management.scanGuideHint')}
          </Text>
        </View>
      </Mask>
      <IconButton
        icon={FlashlightIcon}
        variant={isTorchOn ? 'amber' : 'glass'}
        aria-label={t('management.torch')}
        aria-selected={isTorchOn}
        onPress={() => setIsTorchOn(!isTorchOn)}
        style={styles.torch}
      />
      {isLookingUp && (
        <View style={styles.dim}>
          <ActivityIndicator aria-hidden size="large" color={darkColors.amberBright} />
        </View>
      )}
    </View>
  )
}

function useCameraAccess() {
  const [access, setAccess] = useState<CameraAccess>('checking')
  // The void keeps the promise from being returned, as React would take an effect's return value
  // for its cleanup. This runs for the mount only; later answers come through ask.
  useEffect(() => void readAccess().then(setAccess), [])

  function ask() {
    // Going back to 'checking' first replaces the retry button with the wait, so it can't be
    // pressed again until the answer is in.
    setAccess('checking')
    void readAccess().then(setAccess)
  }
  return { access, ask, fail: () => setAccess('failed') }
}

async function readAccess(): Promise<CameraAccess> {
  // A request that throws counts as a refusal, and hasCamera then tells why there is no picture: a
  // rejection on a device without a camera becomes 'denied' here and 'missing' below.
  const answer = await requestCameraPermission().catch(() => 'denied')
  if (answer === 'granted') return 'granted'
  return (await hasCamera()) ? 'denied' : 'missing'
}

type WithoutCameraProps = { reason: keyof typeof titleKeys; onRetry: () => void }

const titleKeys = {
  denied: 'management.cameraRequired',
  missing: 'management.cameraMissing',
  failed: 'management.cameraUnavailable',
} as const

function WithoutCamera({ reason, onRetry }: WithoutCameraProps) {
  const t = useTx()
  const reportError = useErrorFeedback()
  // Offered for 'denied' and 'failed' but not for 'missing', where no setting brings a camera. A
  // rejection goes to the error feedback.
  const openSettings = () => void system.openSettings().catch(reportError)

  return (
    <Message
      icon={WarningCircleIcon}
      title={t(titleKeys[reason])}
      body={t(reason === 'missing' ? 'management.cameraMissingHint' : 'management.cameraRequiredHint')}
    >
      <View style={styles.remedies}>
        <PrimaryButton kind="secondary" label={t('management.cameraRetry')} onPress={onRetry} />
        {reason !== 'missing' && (
          <PrimaryButton kind="secondary" label={t(settingsAction)} onPress={openSettings} />
        )}
      </View>
    </Message>
  )
}

/** Shade around the square in which the code belongs. */
const Mask = ({ children }: { children: ReactNode }) => (
  <View style={styles.mask}>
    <View style={styles.shadeAbove} />
    <View style={styles.middle}>
      <View style={styles.shade} />
      <View style={styles.window}>
        {corners.map((corner) => (
          <View key={corner} style={[styles.corner, styles[corner]]} />
        ))}
      </View>
      <View style={styles.shade} />
    </View>
    <View style={styles.shadeBelow}>{children}</View>
  </View>
)

/**
 * Each name is also a key in styles, where it places the corner and draws its two edges; as const
 * keeps the names literal so that styles[corner] type-checks.
 */
const corners = ['topLeft', 'topRight', 'bottomLeft', 'bottomRight'] as const

const shade = 'rgba(8,13,18,0.62)'

/**
 * The camera fills its parent absolutely and adds no height, so the mask gives the scanner its
 * size: 48 above, 208 for the window, then the guide with 18 of padding on each side. The window
 * has no background and lets the picture through, and the mask takes no touches.
 */
const styles = StyleSheet.create({
  scanner: { overflow: 'hidden', borderRadius: radii.lg, backgroundColor: darkColors.cardSecondary },
  checking: { alignItems: 'center', justifyContent: 'center', gap: 12, minHeight: 200, padding: 14 },
  remedies: { alignSelf: 'stretch', gap: 8 },
  torch: { position: 'absolute', top: 12, right: 12 },
  dim: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(8,13,18,0.5)',
  },
  mask: { pointerEvents: 'none' },
  shadeAbove: { height: 48, backgroundColor: shade },
  middle: { flexDirection: 'row' },
  shade: { flex: 1, backgroundColor: shade },
  shadeBelow: { alignItems: 'center', padding: 18, backgroundColor: shade },
  window: { width: 208, height: 208 },
  corner: { position: 'absolute', width: 28, height: 28, borderColor: darkColors.amberBright },
  topLeft: { top: 0, left: 0, borderTopWidth: 3, borderLeftWidth: 3 },
  topRight: { top: 0, right: 0, borderTopWidth: 3, borderRightWidth: 3 },
  bottomLeft: { bottom: 0, left: 0, borderBottomWidth: 3, borderLeftWidth: 3 },
  bottomRight: { bottom: 0, right: 0, borderBottomWidth: 3, borderRightWidth: 3 },
  guide: { gap: 2 },
  centered: { textAlign: 'center' },
})
