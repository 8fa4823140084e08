import { useTx } from '../i18n'
import { useDevices } from '../state/devices'
import { Placeholder } from '../ui'
import { LoadFailure } from './load-failure'

/** Whether there may be more devices than are listed. */
export const useAreDevicesUnread = () => useDevices(({ loading, error }) => loading || error !== null)

/** In place of devices of which nothing is known yet. */
export function UnknownDevices() {
  const t = useTx()
  const hasFailed = useDevices(({ loading, error }) => !loading && error !== null)
  const refresh = useDevices((hub) => hub.refreshDevices)
  if (!hasFailed) return <Placeholder />
  return <LoadFailure title={t('yards.dataUnavailable')} onReload={refresh} />
}
