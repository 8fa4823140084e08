/*
 * Shows a warning with a connect button for as long as the store calls the controller out of
 * reach.
 */
import { useTx } from '../../../i18n'
import { InlineNotice, MiniButton } from '../kit'
import { useTidroDevice } from './device-context'

/** Says what doesn't work without the controller, and offers the way to it. */
export function OfflineNotice({ title, body }: { title?: string; body: string }) {
  const t = useTx()
  // Stays true during a new try, so the button remains in place, disabled and with another label,
  // until the link is there.
  const isOutOfReach = useTidroDevice((device) => device.isOutOfReach)
  const isConnecting = useTidroDevice((device) => device.connecting)
  const onConnect = useTidroDevice((device) => device.onConnect)
  if (!isOutOfReach) return null
  return (
    <InlineNotice kind="warning" title={title ?? t('tidro.sites.offlineTitle')} body={body}>
      <MiniButton
        label={t(isConnecting ? 'tidro.connecting' : 'tidro.connectDevice')}
        active
        disabled={isConnecting}
        onPress={() => onConnect()}
      />
    </InlineNotice>
  )
}
