import { useCorvane } from '../../../state/account'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import { filterHomeShortcutFavorites, useHomeShortcutFavorites } from '../../../state/home-shortcut-favorites'
import { useUnifiedGroups } from '../../../state/unified-groups'
import { homeShortcuts, isFavoriteByDefault, selectHomeShortcuts } from './home-shortcuts'

export function useFavoriteShortcuts() {
  const accountId = useCorvane((account) => account.accountId)
  const activeYard = useCorvane((account) => account.activeYard)
  const appGroups = useUnifiedGroups(({ groups }) => groups)
  const lightGroups = useDevices((hub) => hub.lightGroups)
  const scenes = useDevices((hub) => hub.cloudScenes)
  const isReading = useDevices((hub) => hub.loading)
  const hasFailed = useDevices((hub) => hub.error !== null)
  const controllers = useControllers(({ devices }) => devices)
  const { loaded, isFavorite } = useHomeShortcutFavorites()

  const all = homeShortcuts({
    account: { accountId, activeYard },
    appGroups,
    lightGroups,
    controllers,
    scenes,
  })
  const shortcuts = selectHomeShortcuts(filterHomeShortcutFavorites(all, isFavorite, isFavoriteByDefault))
  return {
    shortcuts,
    isWaiting: !loaded || (isReading && shortcuts.length === 0),
    /** There may be some all the same. */
    hasFailed: hasFailed && all.length === 0,
  }
}
