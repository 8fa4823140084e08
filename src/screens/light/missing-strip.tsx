/*
 * Shows a failure message in place of a strip, or the UnknownDevices view while the device list is
 * unread and empty.
 */
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useTx } from '../../i18n'
import { useDevices } from '../../state/devices'
import { Message } from '../../ui'
import { UnknownDevices, useAreDevicesUnread } from '../unknown-devices'

/** In place of a strip that was removed, or belongs to another garden. */
export function MissingStrip({ body }: { body?: string }) {
  const t = useTx()
  const areUnread = useAreDevicesUnread()
  const isNothingKnown = useDevices(({ devices }) => devices.length === 0)
  // Both must hold: once a single device is known, the strip counts as missing even if the list is
  // unread.
  if (areUnread && isNothingKnown) return <UnknownDevices />
  return (
    <Message
      icon={WarningCircleIcon}
      isFailure
      title={t('light.missingTitle')}
      body={body ?? t('light.missingBody')}
    />
  )
}
