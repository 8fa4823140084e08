// Groups of strips and of lamps have editors of their own. What these ask and tell the user around a save is the same.

import { type MessageKey, tx } from '../i18n'
import { homeShortcutKey, useHomeShortcutFavorites } from '../state/home-shortcut-favorites'
import { useToast } from '../state/toast'
import type { BothChanged } from './both-changed-sheet'
import type { Choice } from './merge-edits'

/** Only a group's name can be argued about: a member is in or out. */
export const describeGroupDispute = (dispute: Partial<Record<Choice, unknown>>): BothChanged => ({
  title: tx('groups.name'),
  mine: String(dispute.mine ?? ''),
  theirs: String(dispute.theirs ?? ''),
})

type SavedGroup = {
  shortcut: Parameters<typeof homeShortcutKey>[0]
  isFavorite: boolean
  isStillHere: () => boolean
  /** How the user hears that it's saved. */
  message: MessageKey
  /** The same where it couldn't be marked. */
  unmarkedMessage?: MessageKey
}

/** Marks a saved group as a favourite, or as none, and tells of both. Gives whether the user is still here. */
export function useMarkSavedGroup() {
  const notify = useToast((toasts) => toasts.notify)
  const { setFavorite } = useHomeShortcutFavorites()

  return async (group: SavedGroup): Promise<boolean> => {
    const { shortcut, isFavorite, isStillHere, message } = group
    const isMarked = await setFavorite(homeShortcutKey(shortcut), isFavorite).then(
      () => true,
      () => false,
    )
    if (!isStillHere()) return false
    if (isMarked) notify(tx(message))
    else notify(tx(group.unmarkedMessage ?? 'groups.savedFavoriteFailed'), { variant: 'warning' })
    return true
  }
}
