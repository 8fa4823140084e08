import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useTx } from '../../../i18n'
import { Message, Placeholder, PrimaryButton } from '../../../ui'

type MissingDetailProps = { isLoading: boolean; read: () => void }

/** While nobody knows yet what hangs on the controller. */
export function MissingDetail({ isLoading, read }: MissingDetailProps) {
  const t = useTx()
  if (isLoading) return <Placeholder count={2} label={t('controllerCloud.loading')} />
  return (
    <Message isFailure icon={WarningCircleIcon} title={t('deviceUpdates.readFailed')}>
      <PrimaryButton kind="secondary" label={t('common.reload')} onPress={read} />
    </Message>
  )
}
