import { ArrowClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowClockwise'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useTx } from '../i18n'
import { useCorvane } from '../state/account'
import { Message, PrimaryButton } from '../ui'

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

/** Whether reading the account's gardens failed, so that nothing is known of them. */
export const useAreGardensUnread = () =>
  useCorvane(({ authStatus, dataReady, error }) => authStatus === 'signed-in' && !dataReady && error !== null)

/** In place of everything that belongs to a garden. */
export function GardensUnread() {
  const t = useTx()
  const refresh = useCorvane((account) => account.refresh)
  return <LoadFailure title={t('yards.loadFailed')} onReload={() => refresh()} />
}
