/*
 * Asks for a new PIN twice and hands it to the controller's update action. Both fields pass
 * through the same digit filter, and two derived flags decide whether saving may go ahead and
 * which reason is shown if not. The sheet closes only after the update has succeeded.
 */
import { KeyIcon } from 'phosphor-react-native/src/icons/Key'
import { useState } from 'react'
import type { TextInputProps } from 'react-native'
import { useTx } from '../../../i18n'
import { isTidroPin } from '../../../irrigation'
import { BottomSheet, Field, PrimaryButton } from '../../../ui'
import { useTidroDevice } from '../device'
import { InlineNotice } from '../kit'

type NewPinSheetProps = { visible: boolean; onClose: () => void }

/** The PIN is held only here, until the sheet closes. */
export function NewPinSheet({ visible, onClose }: NewPinSheetProps) {
  const t = useTx()
  return (
    <BottomSheet
      visible={visible}
      title={t('tidro.settings.devicePin')}
      subtitle={t('tidro.settings.newPinHint')}
      scrollable
      onClose={onClose}
    >
      <NewPinForm onSaved={onClose} />
    </BottomSheet>
  )
}

/**
 * Both entries live in this component's own state, apart from the device values that the rest of
 * the screens share.
 */
function NewPinForm({ onSaved }: { onSaved: () => void }) {
  const t = useTx()
  const busy = useTidroDevice((device) => device.busy)
  const onUpdatePin = useTidroDevice((device) => device.onUpdatePin)
  const [pin, setPin] = useState('')
  const [repetition, setRepetition] = useState('')
  // The PIN must pass isTidroPin and be repeated exactly.
  const isValid = isTidroPin(pin) && repetition === pin
  // Stays false until both entries are complete PINs, so nobody is told of a difference while
  // still typing the repetition. It also picks the button's reason: the entries differ, or the
  // general hint.
  const isOther = isTidroPin(pin) && isTidroPin(repetition) && repetition !== pin

  async function save() {
    // Checks isValid again, so an unfinished PIN isn't sent however save is called. A failed
    // update leaves both entries in place.
    if (isValid && (await onUpdatePin(pin))) onSaved()
  }

  return (
    <>
      <InlineNotice title={t('tidro.legacyAuth')} body={t('tidro.settings.legacyPinBody')} />
      <Field
        label={t('tidro.settings.newPin')}
        value={pin}
        onChangeText={(text) => setPin(digitsOf(text))}
        autoFocus
        {...pinEntry}
      />
      <Field
        label={t('tidro.settings.confirmPin')}
        value={repetition}
        onChangeText={(text) => setRepetition(digitsOf(text))}
        error={isOther ? t('tidro.settings.pinsDiffer') : undefined}
        {...pinEntry}
      />
      <PrimaryButton
        label={t('tidro.settings.updatePin')}
        icon={KeyIcon}
        isRunning={busy}
        whyNot={!isValid && t(isOther ? 'tidro.settings.pinsDiffer' : 'tidro.settings.newPinHint')}
        onPress={save}
      />
    </>
  )
}

/**
 * Drops everything but digits, then keeps the first four: "12a-345" gives "1234". The order
 * matters, as cutting first would leave "12".
 */
const digitsOf = (text: string) => text.replace(/\D/g, '').slice(0, 4)

/**
 * Shared by both fields, so they hide and limit their input alike. The number pad is only a hint
 * to the system, which is why digitsOf filters as well.
 */
const pinEntry: TextInputProps = {
  secureTextEntry: true,
  autoComplete: 'off',
  keyboardType: 'number-pad',
  inputMode: 'numeric',
  maxLength: 4,
}
