import { useTx } from '../../../i18n'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import { Placeholder, Screen, ScreenHeader } from '../../../ui'
import { LoadFailure } from '../../load-failure'
import { MissingDetail, type MissingDetailProps } from './missing-detail'
import { PREVIEW_PAGE_PADDING } from './spacing'

type MissingPreviewStateProps = {
  title: string
  /** Of a controller that is known, but perhaps not yet what hangs on it. */
  detail?: MissingDetailProps & { isMissing: boolean }
  onBack: () => void
}

/** In place of a screen whose controller, lamp or group isn't known, or not yet. */
export function MissingPreviewState({ title, detail, onBack }: MissingPreviewStateProps) {
  const t = useTx()
  // A controller comes with the garden's list of devices, or with its own details.
  const isReadingList = useDevices(({ loading }) => loading)
  const isReadingDetail = useControllers(({ loading }) => loading)
  const hasListFailed = useDevices(({ error }) => error !== null)
  const hasDetailFailed = useControllers(({ error }) => error !== null)
  const refresh = useControllers((controllers) => controllers.refresh)
  const hasFailed = hasListFailed || hasDetailFailed

  function content() {
    if (detail?.isMissing) return <MissingDetail {...detail} />
    if (isReadingList || isReadingDetail) {
      return <Placeholder count={3} label={t('controllerCloud.loading')} />
    }
    return (
      <LoadFailure
        title={t(hasFailed ? 'errors.loadData' : 'mcl.missingTitle')}
        body={hasFailed ? undefined : t('mcl.missingBody')}
        onReload={() => void refresh()}
      />
    )
  }

  return (
    <>
      <ScreenHeader title={title} onBack={onBack} />
      <Screen contentStyle={{ paddingTop: 12, paddingHorizontal: PREVIEW_PAGE_PADDING }}>{content()}</Screen>
    </>
  )
}
