/*
 * Shows that something couldn't be read, with a button to read it again, and chooses between this
 * and a placeholder while devices are unknown. UnknownDevices takes the state and the refresh from
 * the devices store and hands the refresh to LoadFailure.
 */
import { ArrowClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowClockwise'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useTx } from '../../i18n'
import { useDevices } from '../../state/devices'
import { Message, Placeholder, PrimaryButton } from '../../ui'

type LoadFailureProps = { title: string; onReload: () => void }

/** In place of what couldn't be read. */
export function LoadFailure({ title, onReload }: LoadFailureProps) {
  const t = useTx()
  return (
    <Message icon={WarningCircleIcon} isFailure title={title} body={t('yards.loadFailedBody')}>
      <PrimaryButton
        label={t('common.reload')}
        icon={ArrowClockwiseIcon}
        kind="secondary"
        onPress={onReload}
      />
    </Message>
  )
}

/** In place of devices of which nothing is known yet. */
export function UnknownDevices() {
  const t = useTx()
  // An error left by an earlier try doesn't count while loading is true, so the placeholder stands
  // in for it.
  const hasFailed = useDevices(({ loading, error }) => !loading && error !== null)
  const refresh = useDevices((hub) => hub.refreshDevices)
  if (!hasFailed) return <Placeholder />
  return <LoadFailure title={t('yards.dataUnavailable')} onReload={refresh} />
}
