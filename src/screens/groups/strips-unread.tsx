import { useTx } from '../../i18n'
import { Notice, SmallButton } from '../../ui'

/** In place of a group's controls, while nobody knows what its strips can do. */
export function StripsUnread({ hint, onRetry }: { hint: string; onRetry: () => void }) {
  const t = useTx()
  return (
    <Notice title={t('unifiedGroup.capabilitiesUnavailable')} body={hint}>
      <SmallButton label={t('common.retry')} onPress={onRetry} />
    </Notice>
  )
}
