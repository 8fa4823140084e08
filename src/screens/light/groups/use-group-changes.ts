import { useRef, useState } from 'react'
import { createRequestId } from '../../../cloud'
import type { YardLightGroup } from '../../../device-hub'
import { tx } from '../../../i18n'
import { useDevicesStore } from '../../../state/devices'
import { homeShortcutKey } from '../../../state/home-shortcut-favorites'
import { useToast } from '../../../state/toast'
import { showDialog } from '../../../ui'
import type { AppNavigation } from '../../navigation'
import { useOneAction, useRunning } from '../../one-action'

type GroupToSave = {
  /** Null for a new one. */
  group: YardLightGroup | null
  name: string
  homeVisible: boolean
  memberIds: readonly string[]
}

/** Saves or dissolves a light group, and then leaves its editor. */
export function useGroupChanges(
  navigation: AppNavigation,
  setFavorite: (shortcutKey: string, isFavorite: boolean) => Promise<void>,
) {
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const action = useOneAction()
  // A new group has its id from the start: a save whose answer got lost, tried again, is still the same group.
  const [newId] = useState(createRequestId)
  /** After a failure, what is stored is read anew; the next attempt waits for it. */
  const reading = useRef<Promise<void>>(undefined)

  const remove = ({ id }: YardLightGroup) =>
    action.run(
      true,
      async (isStillHere) => {
        await hub.getState().removeLightGroup(id)
        if (!isStillHere()) return
        notify(tx('groups.deleted'))
        navigation.popToTop()
      },
      { fallbackMessage: tx('scenes.deleteFailed') },
    )

  return {
    isRunning: useRunning(action, Boolean),

    save: ({ group, ...content }: GroupToSave) =>
      action.run(
        true,
        async (isStillHere) => {
          await reading.current
          const { saveLightGroup, refreshDevices } = hub.getState()
          const { id, areaId } = group ?? { id: newId, areaId: null }
          await saveLightGroup({ id, areaId, ...content }).catch((failure) => {
            reading.current = refreshDevices().catch(() => {})
            throw failure
          })
          if (!isStillHere()) return
          const isMarked = await setFavorite(
            homeShortcutKey({ kind: 'strip-group', id }),
            content.homeVisible,
          ).then(
            () => true,
            () => false,
          )
          if (!isStillHere()) return
          if (isMarked) notify(tx('groups.saved'))
          else notify(tx('groups.savedFavoriteFailed'), { variant: 'warning' })
          if (group) navigation.goBack()
          else navigation.replace('LightGroup', { groupId: id })
        },
        { fallbackMessage: tx('groups.saveFailed') },
      ),

    dissolve: (group: YardLightGroup) =>
      showDialog({
        title: tx('groups.deleteTitle'),
        message: tx('groups.confirmDelete', { name: group.name }),
        buttons: [
          { text: tx('common.cancel'), style: 'cancel' },
          { text: tx('common.delete'), style: 'destructive', onPress: () => remove(group) },
        ],
      }),
  }
}
