/*
 * Draws the bottom sheet in which a chosen device is named, confirmed, given Wi-Fi and connected.
 * The flow's store holds the whole state, and the step's stage picks both the heading and the
 * form. Simple fields write straight to the store, while buttons call the flow's actions, whose
 * changes come back as new state. Closing takes two calls: the sheet first asks whether it may
 * close, and cancelling follows once it has.
 */
import { HouseIcon } from 'phosphor-react-native/src/icons/House'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'
import type { ScannedPeripheral } from '../../../ble'
import type { LightStripCandidate } from '../../../cloud'
import { type MessageKey, useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import {
  BottomSheet,
  Field,
  GlassCard,
  PrimaryButton,
  Row,
  SwitchRow,
  stillMissing,
  Text,
  ViewOnlyNotice,
} from '../../../ui'
import { OperationProgress } from '../../light-controls'
import { AreaChoices } from '../choices'
import { CloudConnection } from '../cloud-connection'
import { LightWifiProvisioningContent } from '../wifi/light-wifi-provisioning-content'
import type { AddDeviceFlow, AddDeviceState } from './add-device-flow'
import { isIrrigationController, requiresCloudBinding } from './nearby-devices'

/**
 * The parts get the state as a snapshot from AddDeviceSheet instead of subscribing themselves, so
 * heading and form can't show different stages.
 */
type PartProps = { flow: AddDeviceFlow; state: AddDeviceState }

export function AddDeviceSheet({ flow }: { flow: AddDeviceFlow }) {
  const t = useTx()
  // Without a selector this follows every change in the store, including each typed character,
  // which the controlled fields need.
  const state = useStore(flow.store)
  const { peripheral, isOpen } = state
  // Stages with a hint of their own show it as subtitle; the others fall back to the device's
  // name. requestClose may refuse, or continue with a saved device, and only a true answer permits
  // the close that cancelAdd handles.
  const { title, subtitle } = headingOf(state)

  return (
    <BottomSheet
      visible={isOpen}
      scrollable
      title={t(title)}
      subtitle={subtitle ? t(subtitle) : nameOf(peripheral)}
      onRequestClose={flow.requestClose}
      onClose={flow.cancelAdd}
    >
      <Step flow={flow} state={state} />
    </BottomSheet>
  )
}

/**
 * The wifi and cloud-confirm stages are checked first because they have fixed texts. Details and
 * connecting share a title that depends on whether the device needs cloud binding.
 */
function headingOf({ step, peripheral }: AddDeviceState): { title: MessageKey; subtitle?: MessageKey } {
  if (step.stage === 'wifi') {
    return { title: 'light.wifi.onboardingTitle', subtitle: 'light.wifi.onboardingHint' }
  }
  if (step.stage === 'cloud-confirm') {
    return { title: 'management.cloudConfirmTitle', subtitle: 'management.cloudConfirmHint' }
  }
  // After a cancel peripheral is null. That counts as not bound, so the heading still has a title
  // while the sheet goes away.
  const isBound = peripheral !== null && requiresCloudBinding(peripheral)
  return { title: isBound ? 'management.addCloudDevice' : 'management.addLocal' }
}

/**
 * Uses || rather than ??, so an empty hint is passed over too: modelHint '' with name 'ORVO' gives
 * 'ORVO'. Having neither gives undefined, not an empty subtitle.
 */
const nameOf = (peripheral: ScannedPeripheral | null) =>
  peripheral?.matches[0]?.modelHint || peripheral?.name || undefined

/**
 * The order of the checks narrows the step: after the three returns only wifi is left, which is
 * why step.device can be read below.
 */
function Step({ flow, state }: PartProps) {
  const { step } = state
  if (step.stage === 'cloud-confirm') {
    return <CloudConfirmForm flow={flow} state={state} candidate={step.candidate} />
  }
  if (step.stage === 'connecting') return <Connecting />
  if (step.stage === 'details') return <DetailsForm flow={flow} state={state} />
  // During the hand-off the Wi-Fi form stays mounted, dimmed and closed to touch, with the
  // progress above it. Replacing it would throw away its state, which a failed hand-off returns
  // to. Its two change callbacks feed the values that requestClose decides by.
  return (
    <>
      {state.adding && <Connecting />}
      <View style={[styles.form, state.adding && styles.locked]}>
        <LightWifiProvisioningContent
          deviceId={step.device.id}
          canEdit
          connected
          onDone={flow.finishWifi}
          onSkip={flow.skipWifi}
          onBusyChange={(wifiBusy) => flow.store.setState({ wifiBusy })}
          onSucceededChange={(wifiSucceeded) => flow.store.setState({ wifiSucceeded })}
        />
      </View>
    </>
  )
}

function DetailsForm({ flow, state }: PartProps) {
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  // Serves the notice alone and doesn't disable the button. The rule itself is kept by the flow,
  // where the lookup throws unless the user owns the active yard.
  const isOwner = useCorvane(({ activeYard }) => activeYard?.role === 'owner')
  const { peripheral, name, pin, pinError, areaId, homeVisible, adding } = state
  // cancelAdd sets peripheral to null and the stage to details, so this form can be rendered
  // without a device while the sheet closes.
  if (!peripheral) return null

  const isBound = requiresCloudBinding(peripheral)
  const action = t(isBound ? 'management.cloudLookupAdd' : 'management.connectAdd')
  const runningAction = t(isBound ? 'management.cloudLookingUp' : 'management.connecting')
  // Writes to the store directly, which suits values without rules. The PIN goes through
  // flow.typePin instead, which filters digits and clears the error.
  const { setState: change } = flow.store

  // Fields are locked while adding, so what is shown stays what was submitted. A name of blanks
  // alone trims to '' and is listed as missing on the button.
  return (
    <>
      {isBound && !isOwner && (
        <ViewOnlyNotice
          title={t('deviceErrors.cloud_binding_owner_required.title')}
          body={t('deviceErrors.cloud_binding_owner_required.message')}
        />
      )}
      <Field
        label={t('management.name')}
        value={name}
        onChangeText={(text) => change({ name: text })}
        maxLength={40}
        editable={!adding}
      />
      {isIrrigationController(peripheral) && (
        <Field
          label={t('management.pin')}
          value={pin}
          onChangeText={flow.typePin}
          keyboardType="number-pad"
          secureTextEntry
          autoComplete="off"
          editable={!adding}
          error={pinError ?? undefined}
        />
      )}
      <AreaChoices
        areas={areas}
        areaId={areaId}
        disabled={adding}
        onChange={(id) => change({ areaId: id })}
      />
      <GlassCard flat>
        <SwitchRow
          icon={HouseIcon}
          title={t('management.showOnHome')}
          subtitle={t('management.addAnytime')}
          value={homeVisible}
          disabled={adding}
          onChange={(isVisible) => change({ homeVisible: isVisible })}
        />
      </GlassCard>
      <PrimaryButton
        label={adding ? runningAction : action}
        isRunning={adding}
        whyNot={stillMissing(!name.trim() && t('management.name'))}
        onPress={flow.confirmAdd}
      />
    </>
  )
}

/**
 * Takes the candidate as its own prop because Step has already narrowed the stage. It shows what
 * the cloud returned, not what Bluetooth reported, so the user confirms the strip that will be
 * bound.
 */
function CloudConfirmForm({ flow, state, candidate }: PartProps & { candidate: LightStripCandidate }) {
  const t = useTx()
  // One flag switches the label and the running state together, and it falls back after a failure,
  // so the same button serves for another try.
  const { adding } = state
  return (
    <>
      <GlassCard flat>
        <Row
          icon={ShieldCheckIcon}
          title={candidate.displayName}
          subtitle={`${candidate.productKey} · ${candidate.macAddress}`}
          right={<CloudConnection status={candidate.connectionStatus} />}
        />
      </GlassCard>
      <Text>{t('management.cloudConfirmNotice')}</Text>
      <PrimaryButton
        label={t(adding ? 'management.cloudBinding' : 'management.cloudConfirmAction')}
        isRunning={adding}
        onPress={flow.confirmCloudBinding}
      />
    </>
  )
}

/**
 * Used alone in the connecting stage and above the locked form in the wifi stage.
 */
function Connecting() {
  const t = useTx()
  return <OperationProgress state="working" message={t('management.connecting')} />
}

/**
 * Dimming only hints at the lock; pointerEvents 'none' is what keeps touches from the form and its
 * buttons.
 */
const styles = StyleSheet.create({
  form: { gap: 12 },
  locked: { opacity: 0.72, pointerEvents: 'none' },
})
