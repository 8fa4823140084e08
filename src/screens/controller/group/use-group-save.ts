import { useState } from 'react'
import { useTx } from '../../../i18n'
import { homeShortcutKey, useHomeShortcutFavorites } from '../../../state/home-shortcut-favorites'
import type { LampGroup, MultiChannelLightRouteSource } from '../../../state/lamps'
import { useToast } from '../../../state/toast'
import { useErrorFeedback } from '../../../ui'
import { useOneAction, useRunning } from '../../one-action'
import { useStillInFront } from '../../still-here'

type GroupSave = {
  api: MultiChannelLightRouteSource
  onSaved: () => void
  onDissolved: () => void
}

/** Saves or dissolves a group, one at a time. Somebody who has gone elsewhere meanwhile is told nothing. */
export function useGroupSave({ api, onSaved, onDissolved }: GroupSave) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback({ preferOriginalMessage: true })
  const favorites = useHomeShortcutFavorites()
  const action = useOneAction(useStillInFront())
  const isSubmitting = useRunning(action, Boolean)
  /** The group may be gone already, while its screen is still on the way out. */
  const [isLeaving, setIsLeaving] = useState(false)

  const submit = (work: (isStillHere: () => boolean) => Promise<void>) =>
    void action.run(true, async (isStillHere) => {
      if (!api.capabilities.groups || !isStillHere()) return
      try {
        await work(isStillHere)
      } catch (failure) {
        if (isStillHere()) reportError(failure, { fallbackMessage: t('mcl.groupSaveFailed') })
      }
    })

  return {
    isSubmitting,
    isLeaving,

    save: (group: LampGroup, isFavorite: boolean) =>
      submit(async (isStillHere) => {
        await api.upsertDeviceGroup(group)
        if (!isStillHere()) return
        const key = homeShortcutKey({ kind: 'controller-group', controllerId: api.device.id, id: group.id })
        const isMarked = await favorites.setFavorite(key, isFavorite).then(
          () => true,
          () => false,
        )
        if (!isStillHere()) return
        if (isMarked) notify(t('mcl.groupSaved'))
        else notify(t('groups.savedFavoriteFailed'), { variant: 'warning' })
        setIsLeaving(true)
        onSaved()
      }),

    dissolve: (groupId: string) =>
      submit(async (isStillHere) => {
        await api.deleteDeviceGroup(groupId)
        if (!isStillHere()) return
        notify(t('mcl.groupRemoved'))
        setIsLeaving(true)
        onDissolved()
      }),
  }
}
