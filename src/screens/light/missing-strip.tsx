import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useTx } from '../../i18n'
import { useDevices } from '../../state/devices'
import { Message, Placeholder } from '../../ui'

/** In place of a strip that was removed, or belongs to another garden. */
export function MissingStrip({ body }: { body?: string }) {
  const t = useTx()
  const isReading = useDevices((hub) => hub.loading && hub.devices.length === 0)
  if (isReading) return <Placeholder />
  return (
    <Message
      icon={WarningCircleIcon}
      isFailure
      title={t('light.missingTitle')}
      body={body ?? t('light.missingBody')}
    />
  )
}
