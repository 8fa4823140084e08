/*
 * Lets the user hand the phone's Wi-Fi to a device nearby, and follows the attempt on screen. A
 * controller does the work and publishes snapshots; the component draws from the latest one and
 * calls the controller when buttons are pressed. The network is read as soon as the form appears,
 * and the password can be typed once a network is known. The password lives in the component and
 * goes to the controller only on start. Success replaces the form, while the other states keep it.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTx } from '../../../i18n'
import { appState } from '../../../platform/app-state'
import { Field, PasswordField, PrimaryButton, stillMissing, Text } from '../../../ui'
import { InlineNotice, OperationProgress } from '../../light-controls'
import { espTouchErrorKey } from './esp-touch-error'
import {
  EspTouchProvisioningController,
  type EspTouchProvisioningSnapshot,
} from './esp-touch-provisioning-controller'

type EspTouchProvisioningContentProps = {
  canEdit: boolean
  /**
   * Gets true while provisioning runs, and false when it ends or the form goes away.
   */
  onBusyChange: (isBusy: boolean) => void
  /** After a running task was cancelled. */
  onCancelled: () => void
  onDone: () => void
}

/** Leaving it ends a running task. */
export function EspTouchProvisioningContent(props: EspTouchProvisioningContentProps) {
  const { canEdit, onBusyChange, onCancelled, onDone } = props
  const t = useTx()
  const { controller, snapshot } = useController()
  const [password, setPassword] = useState('')
  // Grows whenever the password is emptied, so that the next one starts hidden.
  const [passwordTurn, setPasswordTurn] = useState(0)
  const { status, network, result } = snapshot
  const isReading = status === 'reading-network'
  const isProvisioning = status === 'provisioning'

  // The effect event calls the newest `onBusyChange` without being a dependency, so a parent that
  // passes a new function on each render doesn't set the effect off again.
  const reportBusy = useEffectEvent(onBusyChange)
  useEffect(() => {
    reportBusy(isProvisioning)
    // Without this cleanup, the parent would go on thinking it busy when the form is removed in
    // the middle of a task.
    return () => reportBusy(false)
  }, [isProvisioning])

  // A failure isn't counted, so the password stays for another try.
  const isOver = status === 'succeeded' || status === 'cancelled'
  useEffect(() => {
    if (!isOver) return
    setPassword('')
    setPasswordTurn((turn) => turn + 1)
  }, [isOver])

  // Serves the button only. A task cancelled by leaving the foreground doesn't pass here, so
  // `onCancelled` isn't called then.
  function cancel() {
    controller.cancel()
    onCancelled()
  }

  if (status === 'succeeded') {
    // A missing result and a result without an address both lead to the general success text.
    const { deviceIp: ip } = result ?? {}
    return (
      <>
        <OperationProgress state="confirmed" message={t('espTouch.successTitle')} />
        <InlineNotice
          title={t('espTouch.successTitle')}
          body={ip ? t('espTouch.successWithIp', { ip }) : t('espTouch.successBody')}
        />
        <PrimaryButton label={t('common.done')} onPress={onDone} />
      </>
    )
  }
  return (
    <>
      <Progress status={status} />
      <InlineNotice title={t('espTouch.broadcastTitle')} body={t('espTouch.broadcastBody')} tone="warning" />
      {!canEdit && (
        <InlineNotice title={t('espTouch.readOnlyTitle')} body={t('espTouch.readOnlyBody')} tone="warning" />
      )}
      {status === 'failed' && (
        <InlineNotice
          title={t('espTouch.failedTitle')}
          body={t(espTouchErrorKey(snapshot.errorCode))}
          tone="warning"
        />
      )}
      <Field
        label={t('espTouch.currentWifi')}
        placeholder={t('espTouch.noWifi')}
        value={network?.ssid ?? ''}
        editable={false}
      />
      <PrimaryButton
        kind="secondary"
        label={t(isReading ? 'espTouch.readingWifi' : 'espTouch.refreshWifi')}
        disabled={!canEdit || isProvisioning || isReading}
        onPress={() => controller.loadNetwork(true)}
      />
      <PasswordField
        key={passwordTurn}
        label={t('espTouch.password')}
        value={password}
        onChangeText={setPassword}
        maxLength={63}
        autoComplete="off"
        editable={canEdit && !isProvisioning && network !== null}
      />
      <Text>{t('espTouch.pairingHint')}</Text>
      {isProvisioning ? (
        <PrimaryButton kind="secondary" label={t('espTouch.cancel')} onPress={cancel} />
      ) : (
        <PrimaryButton
          label={t('espTouch.start')}
          disabled={!canEdit}
          whyNot={
            canEdit &&
            stillMissing(network === null && t('espTouch.currentWifi'), !password && t('espTouch.password'))
          }
          onPress={() => controller.start(password)}
        />
      )}
    </>
  )
}

function useController() {
  // The initializer makes one controller for the life of the component; `new` in the render itself
  // would make one each time.
  const [controller] = useState(() => new EspTouchProvisioningController())
  const [snapshot, setSnapshot] = useState(controller.snapshot)

  // Subscribing comes before the first read, so that the snapshots it brings reach the screen.
  useEffect(() => {
    controller.subscribe(setSnapshot)
    void controller.loadNetwork(true)
    // Nobody sees in the background what happens to the password.
    const unsubscribe = appState.subscribe((phase) => {
      // The status is read from the controller because this handler is made once and would see the
      // `snapshot` of the first render forever.
      if (phase !== 'active' && controller.snapshot.status === 'provisioning') controller.cancel()
    })
    // The phase listener goes first, so that it can't call a controller already disposed of.
    return () => {
      unsubscribe()
      controller.dispose()
    }
  }, [controller])

  return { controller, snapshot }
}

function Progress({ status }: Pick<EspTouchProvisioningSnapshot, 'status'>) {
  const t = useTx()
  if (status === 'failed') return <OperationProgress state="failed" message={t('espTouch.failedTitle')} />
  if (status === 'reading-network') {
    return <OperationProgress state="working" message={t('espTouch.readingWifi')} />
  }
  // Idle and cancelled states show no progress; success never gets here, as the form returns its
  // own view before.
  if (status !== 'provisioning') return null
  return <OperationProgress state="working" message={t('espTouch.provisioning')} />
}
