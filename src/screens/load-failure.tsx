import { ArrowClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowClockwise'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useTx } from '../i18n'
import { useCorvane } from '../state/account'
import { Message, PrimaryButton } from '../ui'
import { useSessionCheck } from './session-check'

type LoadFailureProps = {
  title: string
  /** What may help, where that isn't the connection. */
  body?: string
  /** "retry" where more than reading is tried again. */
  action?: 'reload' | 'retry'
  onReload: () => void
}

/** In place of what couldn't be read. */
export function LoadFailure({ title, body, action = 'reload', onReload }: LoadFailureProps) {
  const t = useTx()
  const checkSession = useSessionCheck()
  const checkConnection = t(action === 'retry' ? 'errors.screenNotLoadedBody' : 'yards.loadFailedBody')

  function reload() {
    onReload()
    if (!body) void checkSession()
  }

  return (
    <Message icon={WarningCircleIcon} isFailure title={title} body={body ?? checkConnection}>
      <PrimaryButton
        label={t(`common.${action}`)}
        icon={ArrowClockwiseIcon}
        kind="secondary"
        onPress={reload}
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
