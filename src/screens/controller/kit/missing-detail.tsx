/*
 * Holds the place with two loading rows until the read has failed; from then on it offers a reload
 * that calls `read` again.
 */
import { useTx } from '../../../i18n'
import { Placeholder } from '../../../ui'
import { LoadFailure } from '../../load-failure'

export type MissingDetailProps = { hasFailed: boolean; read: () => void }

/** While nobody knows yet what hangs on the controller. */
export function MissingDetail({ hasFailed, read }: MissingDetailProps) {
  const t = useTx()
  if (!hasFailed) return <Placeholder count={2} label={t('controllerCloud.loading')} />
  return <LoadFailure title={t('errors.loadData')} onReload={read} />
}
