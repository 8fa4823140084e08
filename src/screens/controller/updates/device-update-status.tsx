import { useState } from 'react'
import { useTx } from '../../../i18n'
import { UpdateCard, UpdatesSheet } from '../../../ui'
import type { DeviceUpdateItem } from './device-update'

type DeviceUpdateStatusProps = {
  items: readonly DeviceUpdateItem[]
  /** Off where something has ended otherwise: no items are no proof then. */
  isConfirmed?: boolean
  /** Names what the items are about: a sheet that was opened for something else closes. */
  scopeKey: string
  /** In place of a summary of the items. */
  label?: string
  subtitle?: string
}

/** One line that tells of unconfirmed changes, and the sheet in which they are explained and retried. */
export function DeviceUpdateStatus(props: DeviceUpdateStatusProps) {
  const { items, isConfirmed = true, scopeKey, label, subtitle } = props
  const t = useTx()
  const [openFor, setOpenFor] = useState<string | null>(null)
  if (openFor !== null && openFor !== scopeKey) setOpenFor(null)

  const isWaiting = items.every(({ pending }) => pending)
  const [first, ...others] = items
  const summary =
    label ??
    (first && others.length === 0
      ? t('deviceUpdates.itemStatus', { name: first.title, status: first.status })
      : t(isWaiting ? 'deviceUpdates.updating' : 'deviceUpdates.needsAttention'))

  return (
    <UpdatesSheet
      hasUpdates={items.length > 0}
      summary={summary}
      label={t('deviceUpdates.openNamed', { name: summary })}
      hint={t('deviceUpdates.openHint')}
      needsAttention={!isWaiting}
      isOpen={openFor === scopeKey}
      onOpen={() => setOpenFor(scopeKey)}
      onClose={() => setOpenFor(null)}
      title={t('deviceUpdates.title')}
      subtitle={subtitle}
      confirmedText={isConfirmed ? t('deviceUpdates.confirmed') : null}
    >
      {items.map((item) => (
        <Update key={item.id} {...item} />
      ))}
    </UpdatesSheet>
  )
}

const Update = ({ action, refreshAction, ...update }: DeviceUpdateItem) => (
  <UpdateCard {...update} actions={[action, refreshAction].filter((each) => each !== undefined)} />
)
