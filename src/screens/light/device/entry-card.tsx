import { type MessageKey, useTx } from '../../../i18n'
import { GlassCard, type Icon, Row } from '../../../ui'

/** Why something may be out of reach. */
export type EntryLock = {
  canControl: boolean
  localReady: boolean
  /** What the light can do isn't known yet. */
  isAsking: boolean
}

type EntryCardProps = {
  icon: Icon
  title: string
  hint: string
  isAvailable: boolean
  lock: EntryLock
  onPress: () => void
}

/** Leads to something that not every light can, or not by every way; then it says why. */
export function EntryCard({ icon, title, hint, isAvailable, lock, onPress }: EntryCardProps) {
  const t = useTx()
  const isOpen = lock.canControl && isAvailable
  return (
    <GlassCard flat>
      <Row
        icon={icon}
        title={title}
        subtitle={isOpen || (lock.canControl && lock.isAsking) ? hint : t(reasonOf(lock))}
        disabled={!isOpen}
        onPress={onPress}
      />
    </GlassCard>
  )
}

function reasonOf({ canControl, localReady }: EntryLock): MessageKey {
  if (!canControl) return 'home.guestViewOnly'
  return localReady ? 'rudidevLight.unsupported' : 'rudidevLight.localRequired'
}
