/*
 * Takes a strip that is already bound through its last step: it connects, reads the capabilities
 * from the strip's session, and then shows the Wi-Fi form, a retry or a plain way on to the
 * device. One stage value, moved by useStripSetup, decides what is shown, whether work is under
 * way and what leaving now would mean. The last two reach the parent through effects, on mount and
 * after each change.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTx } from '../../../i18n'
import { LightCapabilityFeature, lightFeatureSupport } from '../../../light-protocol'
import { useDevicesStore } from '../../../state/devices'
import { PrimaryButton, SpokenText, useErrorFeedback } from '../../../ui'
import { OperationProgress } from '../../light-controls'
import { LightWifiProvisioningContent } from '../wifi/light-wifi-provisioning-content'
import type { StripSetupOutcome } from './scan-flow'

type ScannedLightStripSetupProps = {
  /** The strip's id on this phone. */
  deviceId: string
  /** Nothing is connected for somebody who is in another app. */
  isWatched: boolean
  /**
   * May be called again while an earlier call still runs, since coming back from another app
   * starts a new attempt; the flow's handoff joins such calls into one.
   */
  connect: () => Promise<void>
  onComplete: (outcome: StripSetupOutcome) => void
  onBusyChange: (isBusy: boolean) => void
  /** What leaving now would mean. */
  onCloseOutcomeChange: (outcome: StripSetupOutcome) => void
}

type Stage = 'connecting' | 'failed' | 'unsupported' | 'wifi'

/** Connects a strip that is in the garden already, and offers to bring it into the Wi-Fi. */
export function ScannedLightStripSetup(props: ScannedLightStripSetupProps) {
  const { deviceId, onComplete, onBusyChange, onCloseOutcomeChange } = props
  const t = useTx()
  const { stage, reconnect } = useStripSetup(props)
  // Starts as true so that the step from 'connecting' to 'wifi' stays busy until the form itself
  // reports otherwise.
  const [isWifiBusy, setIsWifiBusy] = useState(true)
  const [hasWifi, setHasWifi] = useState(false)

  const isBusy = stage === 'connecting' || (stage === 'wifi' && isWifiBusy)
  const laterOutcome = stage === 'unsupported' ? 'added' : 'skipped'
  // Success counts only while the form is shown: 'wifi' with hasWifi gives 'connected', 'wifi'
  // without it 'skipped', and 'unsupported' gives 'added'.
  const closeOutcome = stage === 'wifi' && hasWifi ? 'connected' : laterOutcome
  // As effect events, the callbacks may be new on every render without being called again for an
  // unchanged value.
  const reportBusy = useEffectEvent(onBusyChange)
  const reportOutcome = useEffectEvent(onCloseOutcomeChange)
  useEffect(() => reportBusy(isBusy), [isBusy])
  useEffect(() => reportOutcome(closeOutcome), [closeOutcome])

  if (stage === 'wifi') {
    return (
      <LightWifiProvisioningContent
        deviceId={deviceId}
        canEdit
        connected
        onDone={() => onComplete('connected')}
        onSkip={() => onComplete('skipped')}
        onBusyChange={setIsWifiBusy}
        onSucceededChange={setHasWifi}
      />
    )
  }
  if (stage === 'connecting') {
    return <OperationProgress state="working" message={t('management.stripSetupConnecting')} />
  }
  return (
    <>
      <SpokenText>
        {t(stage === 'failed' ? 'management.stripSetupRetryHint' : 'management.stripSetupUnsupported')}
      </SpokenText>
      {stage === 'failed' && <PrimaryButton label={t('management.reconnect')} onPress={reconnect} />}
      <PrimaryButton
        kind="secondary"
        label={t('management.stripSetupOpenDevice')}
        onPress={() => onComplete(laterOutcome)}
      />
    </>
  )
}

function useStripSetup({ deviceId, isWatched, connect }: ScannedLightStripSetupProps) {
  const t = useTx()
  const hub = useDevicesStore()
  const reportError = useErrorFeedback()
  const [attempt, setAttempt] = useState(0)
  const [stage, setStage] = useState<Stage>('connecting')

  function fail(failure: unknown) {
    setStage('failed')
    reportError(failure, { fallbackMessage: t('management.stripSetupRetryHint') })
  }

  const connectAndAsk = useEffectEvent(async (isLatest: () => boolean) => {
    // The form stays as it was for whoever has just looked up the Wi-Fi's password elsewhere.
    if (stage === 'wifi') return
    setStage('connecting')
    try {
      await connect()
      if (!isLatest()) return
      const capabilities = hub.getState().getLightSession(deviceId)?.snapshot?.capabilities
      const support = lightFeatureSupport(
        { featureBits: capabilities?.featureBits },
        LightCapabilityFeature.wifiProvisioning,
      )
      // Without an answer about the feature the strip isn't called unsupported: the throw lands in
      // the catch below, which sets 'failed' and so offers to reconnect.
      if (support === 'unknown') throw new Error('light_capabilities_missing')
      setStage(support === 'supported' ? 'wifi' : 'unsupported')
    } catch (failure) {
      if (isLatest()) fail(failure)
    }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies(attempt): each attempt connects anew.
  useEffect(() => {
    if (!isWatched) return
    let isLatest = true
    void connectAndAsk(() => isLatest)
    // Leaving the app, a new attempt or unmounting doesn't stop the connection, but its late
    // result may no longer change the stage or report an error.
    return () => {
      isLatest = false
    }
  }, [attempt, isWatched])

  // The new number reruns the effect; two presses from one render both turn 0 into 1 and start a
  // single attempt.
  return { stage, reconnect: () => setAttempt(attempt + 1) }
}
