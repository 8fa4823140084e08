/*
 * Shows placeholders during a read and otherwise a failure that offers `read` again; loading is
 * checked first, so a new attempt takes the failure away.
 */
import { useTx } from '../../../i18n'
import { Placeholder } from '../../../ui'
import { LoadFailure } from '../../load-failure'

type MissingDetailProps = { isLoading: boolean; read: () => void }

/** While nobody knows yet what hangs on the controller. */
export function MissingDetail({ isLoading, read }: MissingDetailProps) {
  const t = useTx()
  if (isLoading) return <Placeholder count={2} label={t('controllerCloud.loading')} />
  return <LoadFailure title={t('deviceUpdates.readFailed')} onReload={read} />
}
