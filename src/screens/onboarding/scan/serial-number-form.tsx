/*
 * Lets somebody type the serial number and passes it to the scan flow, holding no state of its
 * own. Each change goes through typeSerial, which also drops an earlier find or invalid mark; the
 * keyboard's search key and the button both end in submitSerial.
 */
import { QrCodeIcon } from 'phosphor-react-native/src/icons/QrCode'
import { parseScannedDeviceSerialNumber } from '../../../device-hub'
import { useTx } from '../../../i18n'
import { CardSection, Field, PrimaryButton, Text } from '../../../ui'
import type { ScanFlow, ScanState } from './scan-flow'

/** For labels that no camera reads. */
export function SerialNumberForm({ flow, state }: { flow: ScanFlow; state: ScanState }) {
  const t = useTx()
  const { serialText, isSerialInvalid, lookingUp, binding } = state
  // Locks the field and the button during a lookup or a binding. While idle, a text that doesn't
  // parse gives the button its whyNot hint instead.
  const isIdle = !lookingUp && !binding

  return (
    <CardSection title={t('management.manualSnTitle')} isPadded>
      <Text>{t('management.manualSnHint')}</Text>
      <Field
        label={t('management.snLabel')}
        placeholder={t('management.snPlaceholder')}
        value={serialText}
        onChangeText={flow.typeSerial}
        onSubmitEditing={flow.submitSerial}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        editable={isIdle}
        error={isSerialInvalid ? t('management.invalidQrHint') : undefined}
      />
      <PrimaryButton
        icon={QrCodeIcon}
        label={t(lookingUp ? 'management.findingBySn' : 'management.findBySn')}
        isRunning={lookingUp}
        disabled={!isIdle}
        whyNot={
          isIdle && parseScannedDeviceSerialNumber(serialText) === null && t('management.invalidQrHint')
        }
        onPress={flow.submitSerial}
      />
    </CardSection>
  )
}
