/*
 * Draws the Wi-Fi form of one light strip and tells the parent what becomes of it. A single form
 * from `createWifiForm` holds the state that is shown: the parts below read it, the fields write
 * into its store, and the buttons call its methods. An effect starts the form, and the cleanup of
 * that effect ends it. As soon as the snapshot has succeeded, a confirmation takes the place of
 * all fields and buttons.
 */
import { WifiHighIcon } from 'phosphor-react-native/src/icons/WifiHigh'
import { useEffect, useEffectEvent, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'
import { userErrorMessage } from '../../../cloud'
import { useTx } from '../../../i18n'
import type { WifiProvisioningState } from '../../../light-protocol'
import { useDevices, useNeededLinks } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import {
  Field,
  GlassCard,
  Notice,
  PasswordField,
  PrimaryButton,
  SpokenText,
  SwitchRow,
  stillMissing,
} from '../../../ui'
import { InlineNotice, OperationProgress } from '../../light-controls'
import { createWifiForm, isWifiFormBusy, type WifiForm, type WifiFormState } from './wifi-form'
import { isTryingNetwork } from './wifi-state'

type LightWifiProvisioningContentProps = {
  /** The strip's id on this phone. */
  deviceId: string
  /**
   * False locks the fields and the connect and cancel buttons, and keeps the form from reading the
   * phone's network by itself.
   */
  canEdit: boolean
  /** The strip is reachable over Bluetooth now. */
  connected: boolean
  onDone: () => void
  /** Where Wi-Fi can wait until later. */
  onSkip?: () => void
  /**
   * First called with true on mount, because the form counts as loading until its first read has
   * ended.
   */
  onBusyChange?: (isBusy: boolean) => void
  onSucceededChange?: (hasSucceeded: boolean) => void
  /**
   * Gets null until the strip has told a state. Unlike the two above, it isn't reset on unmount.
   */
  onStateChange?: (state: WifiProvisioningState | null) => void
}

/** The form that brings a light strip into a Wi-Fi. Leaving it gives up a network that the strip still tries. */
export const LightWifiProvisioningContent = (props: LightWifiProvisioningContentProps) => (
  <WifiContent key={`${props.deviceId} ${props.canEdit}`} {...props} />
)

function WifiContent(props: LightWifiProvisioningContentProps) {
  const { deviceId, canEdit, onDone } = props
  const t = useTx()
  const execute = useDevices((hub) => hub.execute)
  // Made once per mount, so it keeps the `deviceId`, `canEdit` and `execute` of the first render.
  // That's why the `key` above holds the id and the right to edit: a change of either mounts a new
  // form.
  const [form] = useState(() => createWifiForm({ deviceId, canEdit, execute }))
  const state = useStore(form.store)
  // `start` gives the function that ends the form, which makes it the cleanup here. An arrow with
  // braces and no `return` would leave the controller open after unmount.
  useEffect(() => form.start(), [form])
  useReports(state, props)
  useNeededLinks(deviceId)

  if (state.snapshot.succeeded) {
    return (
      <>
        <OperationProgress state="confirmed" message={t('light.wifi.saved')} />
        <Notice
          tone="info"
          icon={WifiHighIcon}
          title={t('light.wifi.successTitle')}
          body={t('light.wifi.successBody')}
        />
        <PrimaryButton label={t('common.done')} onPress={onDone} />
      </>
    )
  }
  return (
    <>
      <Progress state={state} />
      <Problem state={state} onRetry={form.readState} />
      <NetworkFields form={form} state={state} canEdit={canEdit} />
      <Actions form={form} state={state} {...props} />
      {!canEdit && (
        <InlineNotice title={t('home.guestViewOnly')} body={t('light.wifi.guestBody')} tone="warning" />
      )}
    </>
  )
}

/**
 * Each value is reported on mount and then only when it changes. The effect events reach the
 * newest callbacks, so a parent that passes new functions with each render causes no extra
 * reports.
 */
function useReports(state: WifiFormState, props: LightWifiProvisioningContentProps) {
  const isBusy = isWifiFormBusy(state)
  const { succeeded, state: stripState } = state.snapshot
  const reportBusy = useEffectEvent((value: boolean) => props.onBusyChange?.(value))
  const reportSucceeded = useEffectEvent((value: boolean) => props.onSucceededChange?.(value))
  const reportState = useEffectEvent((value: WifiProvisioningState | null) => props.onStateChange?.(value))

  useEffect(() => reportBusy(isBusy), [isBusy])
  useEffect(() => reportSucceeded(succeeded), [succeeded])
  useEffect(() => reportState(stripState), [stripState])
  // Without this a parent could go on believing that a form which is gone is busy or has
  // succeeded. The strip's state stays as last told, since the settings section still shows it in
  // its row.
  useEffect(
    () => () => {
      reportBusy(false)
      reportSucceeded(false)
    },
    [],
  )
}

/**
 * The order of the checks matters: during a cancel the snapshot may still have its candidate, and
 * the countdown would show instead of the cancelling message.
 */
function Progress({ state: { snapshot, isCancelling } }: { state: WifiFormState }) {
  const t = useTx()
  const work = (message: string) => <OperationProgress state="working" message={message} />

  if (isCancelling) return work(t('light.wifi.cancelling'))
  if (snapshot.loading) return work(t('light.wifi.readingState'))
  if (snapshot.submitting) return work(t('light.wifi.submittingCandidate'))
  if (isTryingNetwork(snapshot)) {
    return work(t('light.wifi.remaining', { seconds: snapshot.state?.remainingSeconds }))
  }
  return null
}

function Problem({ state, onRetry }: { state: WifiFormState; onRetry: () => void }) {
  const t = useTx()
  const isBluetoothOff = useDevices((hub) => hub.isBluetoothOff)
  const { snapshot, isReady, isRefused } = state
  const { errorMessage, loading } = snapshot
  // What the form refused to send comes before what the strip told, as the strip's own error may
  // belong to an earlier attempt.
  const lastError = isRefused ? 'invalidCredentials' : (snapshot.state?.lastError ?? 'none')
  // The strip may have joined the network while nobody could ask it.
  const hasLostTrack = errorMessage !== null && snapshot.state?.hasCandidate === true

  function problem(message: string) {
    // A strip that can't be reached has refused nothing.
    if (isBluetoothOff && !isRefused) return t('light.errBluetooth')
    // For example, 'connectTimeout' is worded by `light.wifi.errors.connectTimeout`, and the
    // message of the snapshot goes unused.
    if (lastError !== 'none') return t(`light.wifi.errors.${lastError}`)
    return userErrorMessage(new Error(message), t('light.wifi.unconfirmed'))
  }

  // The strip's last error alone shows nothing: the notice needs an `errorMessage`. Retry waits
  // for the end of loading, because `readState` ignores a call while another one runs.
  return (
    <>
      {errorMessage !== null && (
        <InlineNotice title={t('light.wifi.incomplete')} body={problem(errorMessage)} tone="warning" />
      )}
      {(!isReady || hasLostTrack) && !loading && (
        <PrimaryButton kind="secondary" label={t('common.retry')} onPress={onRetry} />
      )}
    </>
  )
}

type PartProps = { form: WifiForm; state: WifiFormState; canEdit: boolean }

function NetworkFields({ form, state, canEdit }: PartProps) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const { ssid, password, passwordTurn, isHiddenNetwork, isReadingSsid, ssidHint } = state
  // A lost link sets an `errorMessage`, which ends the busy state, so the fields open again even
  // if the last known state has a candidate.
  const isOpen = canEdit && !isWifiFormBusy(state)
  const { setState: change } = form.store

  // Interactive, so it may ask for permission and replaces a name that was typed. A failure
  // doesn't throw; it comes back as `ssidHint`.
  async function readPhone() {
    if (await form.readSsid(true)) notify(t('light.wifi.filled'))
  }

  // The maximum lengths only limit typing; `submit` checks the name and password together. The
  // password field is mounted anew with each `passwordTurn`.
  return (
    <>
      <Field
        label={t('light.wifi.ssid')}
        value={ssid}
        onChangeText={(text) => change({ ssid: text })}
        maxLength={32}
        autoCapitalize="none"
        autoCorrect={false}
        editable={isOpen}
      />
      <View style={styles.reader}>
        <PrimaryButton
          kind="secondary"
          label={t(isReadingSsid ? 'light.wifi.reading' : 'light.wifi.readPhone')}
          disabled={!isOpen || isReadingSsid}
          onPress={readPhone}
        />
        {ssidHint && <SpokenText>{t(ssidHint)}</SpokenText>}
      </View>
      <PasswordField
        key={passwordTurn}
        label={t('light.wifi.password')}
        value={password}
        onChangeText={(text) => change({ password: text })}
        maxLength={63}
        autoComplete="off"
        editable={isOpen}
      />
      <GlassCard flat>
        <SwitchRow
          title={t('light.wifi.hidden')}
          subtitle={t('light.wifi.hiddenHint')}
          value={isHiddenNetwork}
          disabled={!isOpen}
          onChange={(isHidden) => change({ isHiddenNetwork: isHidden })}
        />
      </GlassCard>
    </>
  )
}

function Actions(props: PartProps & LightWifiProvisioningContentProps) {
  const { form, state, canEdit, connected, onSkip } = props
  const t = useTx()
  const { snapshot, isReady, isCancelling, ssid } = state
  const { submitting, loading } = snapshot
  const isBusy = isWifiFormBusy(state)
  // `isReady` belongs here because `submit` returns without a word until the strip has told its
  // state.
  const mayStart = canEdit && !isBusy && isReady && connected

  // Goes on only once the strip has surely dropped the network. If the cancel fails, the user
  // stays and sees the problem.
  async function cancelAndSkip() {
    if (await form.cancelForGood()) onSkip?.()
  }
  function skip() {
    form.emptyPassword()
    onSkip?.()
  }

  // Also taken during the first read, when the button is shown but disabled.
  if (onSkip && isBusy) {
    return (
      <PrimaryButton
        kind="secondary"
        label={t(isCancelling ? 'light.wifi.cancelling' : 'light.wifi.cancelAndOpen')}
        disabled={!canEdit || isCancelling || loading}
        onPress={cancelAndSkip}
      />
    )
  }
  // With `onSkip`, the cancel button here is reached only after an error has ended the wait for a
  // candidate; without it, also while the strip still tries. A missing name is given as the reason
  // only when nothing else prevents the start.
  return (
    <>
      {snapshot.state?.hasCandidate ? (
        <PrimaryButton
          kind="secondary"
          label={t('light.wifi.cancelRestore')}
          disabled={!canEdit}
          onPress={form.cancel}
        />
      ) : (
        <PrimaryButton
          label={t(submitting ? 'light.wifi.submitting' : 'light.wifi.startConnect')}
          isRunning={submitting}
          disabled={!mayStart}
          whyNot={mayStart && stillMissing(!ssid.trim() && t('light.wifi.ssid'))}
          onPress={form.submit}
        />
      )}
      {onSkip && <PrimaryButton kind="secondary" label={t('light.wifi.skipForNow')} onPress={skip} />}
    </>
  )
}

const styles = StyleSheet.create({ reader: { gap: 8 } })
