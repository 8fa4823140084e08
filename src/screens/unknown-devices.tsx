import { userErrorCode } from '../cloud'
import { useTx } from '../i18n'
import { useDevices } from '../state/devices'
import { Placeholder } from '../ui'
import { LoadFailure } from './load-failure'

/** Whether there may be more devices than are listed. */
export const useAreDevicesUnread = () => useDevices(({ loading, error }) => loading || error !== null)

type DevicesUnreadProps = { title: string; onReload: () => void }

/** In place of devices that couldn't be read. They are kept on the phone, so a full one has none to show. */
export function DevicesUnread(props: DevicesUnreadProps) {
  const t = useTx()
  const isPhoneFull = useDevices(({ error }) => userErrorCode(error) === 'phone_storage_full')
  return <LoadFailure {...props} body={isPhoneFull ? t('feedback.storageFull') : undefined} />
}

/** In place of devices of which nothing is known yet. */
export function UnknownDevices() {
  const t = useTx()
  const hasFailed = useDevices(({ loading, error }) => !loading && error !== null)
  const refresh = useDevices((hub) => hub.refreshDevices)
  if (!hasFailed) return <Placeholder />
  return <DevicesUnread title={t('yards.dataUnavailable')} onReload={refresh} />
}
