/*
 * Asks for the controller's PIN in a bottom sheet and hands it to the store's onConnect. The store
 * decides when to ask and whether a PIN was refused; the form keeps what is typed. The sheet opens
 * once no other overlay is showing.
 */
import { LockKeyIcon } from 'phosphor-react-native/src/icons/LockKey'
import { useState } from 'react'
import { useTx } from '../../../i18n'
import { isTidroPin } from '../../../irrigation'
import { useToast } from '../../../state/toast'
import { BottomSheet, Field, PrimaryButton } from '../../../ui'
import { InlineNotice } from '../kit'
import { useTidroDevice } from './device-context'

/** The PIN is held only here, until the sheet closes. */
export function PinSheet() {
  const t = useTx()
  const isVisible = useFreeWindow(useTidroDevice((device) => device.asksForPin))
  const onClose = useTidroDevice((device) => device.onClosePinSheet)
  return (
    <BottomSheet
      visible={isVisible}
      title={t('tidro.enterPinTitle')}
      subtitle={t('tidro.enterPinHint')}
      scrollable
      onClose={onClose}
    >
      <PinForm />
    </BottomSheet>
  )
}

/** A phone may show one sheet at a time, so this one waits for its turn. */
function useFreeWindow(isWanted: boolean): boolean {
  // Counts the overlays of the whole app, not just of this page.
  const isTaken = useToast(({ overlayCount }) => overlayCount > 0)
  const [isOpen, setIsOpen] = useState(false)
  // Being open outweighs the count, so the sheet doesn't close itself if it is counted as an
  // overlay too. It closes as soon as it is no longer wanted.
  const shouldOpen = isWanted && (isOpen || !isTaken)
  // Set while rendering, which React allows for a component's own state: it renders again at once,
  // finds both equal and stops.
  if (shouldOpen !== isOpen) setIsOpen(shouldOpen)
  return shouldOpen
}

function PinForm() {
  const t = useTx()
  const isStable = useTidroDevice((device) => device.device?.identityQuality === 'stable')
  const isConnecting = useTidroDevice((device) => device.connecting)
  const onConnect = useTidroDevice((device) => device.onConnect)
  const isRefused = useTidroDevice((device) => device.refusedPin)
  const [pin, setPin] = useState('')
  // The error shows only while the field holds the refused PIN, so it goes away with the first
  // changed digit.
  const [triedPin, setTriedPin] = useState('')
  // Guards the keyboard's submit key, which doesn't go through the button.
  const canConnect = isTidroPin(pin) && !isConnecting

  function connect() {
    setTriedPin(pin)
    void onConnect(pin)
  }

  return (
    <>
      <InlineNotice
        kind="warning"
        title={t('tidro.legacyAuth')}
        body={t(isStable ? 'tidro.legacyAuthStable' : 'tidro.legacyAuthTemp')}
      />
      <Field
        label={t('tidro.pin4')}
        value={pin}
        onChangeText={setPin}
        autoFocus
        secureTextEntry
        autoComplete="off"
        keyboardType="number-pad"
        inputMode="numeric"
        maxLength={4}
        error={isRefused && pin === triedPin ? t('tidro.wrongPin') : undefined}
        onSubmitEditing={() => canConnect && connect()}
      />
      <PrimaryButton
        label={t(isConnecting ? 'tidro.verifying' : 'tidro.connectDevice')}
        icon={LockKeyIcon}
        isRunning={isConnecting}
        whyNot={!isTidroPin(pin) && t('common.stillMissing', { what: t('tidro.pin4') })}
        onPress={connect}
      />
    </>
  )
}
