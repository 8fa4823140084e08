import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useDevices } from '../../state/devices'
import { Placeholder } from '../../ui'
import { LoadFailure } from '../load-failure'

/** In place of a garden's members or areas while they are being read, or couldn't be. */
export function UnknownGarden() {
  const t = useTx()
  const hasFailed = useCorvane(({ error }) => error !== null)
  const refresh = useCorvane((account) => account.refresh)
  const refreshDevices = useDevices((hub) => hub.refreshDevices)
  if (!hasFailed) return <Placeholder />

  function reload() {
    void refresh()
    void refreshDevices()
  }
  return <LoadFailure title={t('yards.dataUnavailable')} onReload={reload} />
}
