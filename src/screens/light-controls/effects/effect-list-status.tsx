/*
 * Shows where a list of saved effects stands: a count, an empty text or a spinner from the flags
 * handed in, and separately a notice with a reload button.
 */
import { useTx } from '../../../i18n'
import { Notice, SmallButton, Text } from '../../../ui'
import { LateSpinner } from '../late-spinner'
import type { EffectListState } from './effect-list'

type EffectCountProps = { list: Pick<EffectListState, 'records' | 'isLoaded' | 'isLoading'> }

/** How many effects there are. */
export function EffectCount({ list: { records, isLoaded, isLoading } }: EffectCountProps) {
  const t = useTx()
  // Asked before `isLoading`, so a refresh over known records keeps their count instead of a
  // spinner.
  if (isLoaded) {
    const count = records.length
    return (
      <Text kind="label" role="status">
        {count > 0 ? t('stripCloud.effectCount', { count }) : t('stripCloud.emptyEffects')}
      </Text>
    )
  }
  // Neither loaded nor loading, as after a failed first read, shows nothing here.
  return isLoading ? <LateSpinner label={t('stripCloud.loadingEffects')} /> : null
}

type EffectsUnreadProps = { disabled?: boolean; onReload: () => void }

export function EffectsUnread({ disabled, onReload }: EffectsUnreadProps) {
  const t = useTx()
  return (
    <Notice title={t('stripCloud.loadFailed')}>
      <SmallButton label={t('stripCloud.reload')} disabled={disabled} onPress={onReload} />
    </Notice>
  )
}
