// The parts of a light's page that stand in both of its layouts.

import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import { DevicePowerButton, Notice, SmallButton, ViewOnlyNotice } from '../../../ui'
import { LateSpinner, SliderCard, useIsLate } from '../../light-controls'
import { LightConnectionStatus } from '../connection-status'
import { isShownOn, isSwitching } from '../control/shown-effect'
import { useLight, useLightControl } from './light-control-context'

/**
 * The label names what a press will do, the opposite of the state drawn: a light shown as on is
 * labelled "turn off". The button knows just two states, so everything `isShownOn` doesn't count
 * as on is drawn as off.
 */
export function LightPowerButton({ circular = false }: { circular?: boolean }) {
  const t = useTx()
  const { togglePower } = useLightControl()
  const name = useLight(({ light }) => light.device?.displayName ?? '')
  const isOn = useLight(isShownOn)
  const isBusy = useLight(isSwitching)
  // One way to reach the light is enough, ready or bound. With neither, the button is locked even
  // for someone who may control it.
  const isLocked = useLight(({ light }) => !light.canControl || (!light.isReady && !light.isBound))

  return (
    <DevicePowerButton
      circular={circular}
      state={isOn ? 'on' : 'off'}
      label={t(isOn ? 'power.turnOffNamed' : 'power.turnOnNamed', { name })}
      pending={isBusy}
      isReversible
      disabled={isLocked}
      onPress={togglePower}
    />
  )
}

/**
 * Dragging and letting go are separate actions, so both callbacks are needed. The slider starts at
 * 1, so it can't be used to reach 0.
 */
export function LightBrightnessCard() {
  const t = useTx()
  const { slideBrightness, releaseBrightness } = useLightControl()
  const brightness = useLight((state) => state.brightness)
  const isKnown = useLight((state) => state.isBrightnessKnown)
  const isLocked = useLight(({ light, can }) => !light.canControl || !can.brightness)

  // Marked unknown only when it is locked as well. A slider that can be moved shows its value even
  // if the light hasn't told its brightness, so there is something to drag from.
  return (
    <SliderCard
      label={t('light.brightness')}
      value={brightness}
      minimum={1}
      isUnknown={isLocked && !isKnown}
      disabled={isLocked}
      onChange={slideBrightness}
      onComplete={releaseBrightness}
    />
  )
}

/**
 * Three things must agree before the cloud counts as online here: the light is reported online,
 * the last cloud request left no failure, and the cloud isn't silent for the device store as a
 * whole.
 */
export function LightConnectionLine() {
  const locator = useLight(({ light }) => light.locator)
  const isReady = useLight(({ light }) => light.isReady)
  // What the cloud told last says nothing while the phone can't reach it.
  const isOnline = useLight(({ light, cloudFailure }) => light.isOnline && cloudFailure === null)
  const isCloudSilent = useDevices((hub) => hub.isCloudSilent)
  const isAsking = useLight((state) => state.isAskingCloud)
  const t = useTx()
  return (
    <View accessible style={styles.connection}>
      <LightConnectionStatus
        peripheralLocator={locator}
        usable={isReady}
        cloudOnline={isOnline && !isCloudSilent}
      />
      {isAsking && <LateSpinner isWordless label={t('light.diy.reading')} />}
    </View>
  )
}

/** Why nothing can be done with the light now; nothing where something can. */
export function LightNotice() {
  const t = useTx()
  const canControl = useLight(({ light }) => light.canControl)
  // Dropped when the light is ready or online, since one working way is enough and a failed
  // attempt on the other needs no notice.
  const unreached = useLight(({ light, unreached }) => (light.isReady || light.isOnline ? null : unreached))
  const isRetrying = useLight((state) => state.isRetrying)
  const isBluetoothOff = useDevices((hub) => hub.isBluetoothOff)
  const cloudFailure = useLight((state) => state.cloudFailure)
  const { connect } = useLightControl()
  // The order sets which reason wins: missing rights first, because no retry would help there,
  // then a cloud failure, then a light that wasn't reached. The hooks all stand above these
  // returns so that they run on every render.
  if (!canControl) {
    return <ViewOnlyNotice body={t('light.guestLockedBody')} />
  }
  if (cloudFailure) return <CloudFailureNotice failure={cloudFailure} />
  if (unreached === null) return null
  return (
    <Notice
      tone="info"
      title={t('connection.disconnected')}
      body={isBluetoothOff ? t('light.errBluetooth') : unreached}
    >
      <SmallButton label={t('common.retry')} isRunning={isRetrying} onPress={connect} />
    </Notice>
  )
}

/** Mostly a strip nearby is connected by then, and the page needn't move. */
const connectingMs = 4_000

/**
 * A component of its own, mounted only while there is a failure to tell, so the delay isn't
 * running for a light without one.
 */
function CloudFailureNotice({ failure }: { failure: string }) {
  const t = useTx()
  const isLate = useIsLate(connectingMs)
  const isAsking = useLight((state) => state.isAskingCloud)
  const isBluetoothOff = useDevices((hub) => hub.isBluetoothOff)
  const { askCloudAgain } = useLightControl()
  // With Bluetooth off the wait of 4 seconds is skipped, as no nearby connection can come to make
  // the notice needless.
  if (!isLate && !isBluetoothOff) return null
  return (
    <Notice title={t('errors.loadData')} body={isBluetoothOff ? t('light.errBluetooth') : failure}>
      <SmallButton label={t('common.reload')} disabled={isAsking} onPress={askCloudAgain} />
    </Notice>
  )
}

const styles = StyleSheet.create({
  connection: { flexDirection: 'row', alignItems: 'center', gap: 8 },
})
