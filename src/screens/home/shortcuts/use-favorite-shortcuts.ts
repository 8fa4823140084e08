/*
 * Puts together the favourite tiles of the home tab. What the stores hold becomes one list of
 * shortcuts, which is cut down to the favourites and ordered; remembered tiles fill the places of
 * those not read yet. The result also carries the list to remember for the next start, which the
 * caller has to store.
 */
import { useCorvane } from '../../../state/account'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import type { RememberedTile } from '../../../state/home-places'
import {
  filterHomeShortcutFavorites,
  homeShortcutKey,
  useHomeShortcutFavorites,
} from '../../../state/home-shortcut-favorites'
import { useUnifiedGroups } from '../../../state/unified-groups'
import { useLastingOrder } from '../places'
import type { HomeReading } from '../refresh/use-home-refresh'
import {
  homeShortcuts,
  isFavoriteByDefault,
  rememberedTile,
  selectHomeShortcuts,
  tilesInOrder,
  unreadTiles,
} from './home-shortcuts'

/** The favourites in their places, which begin with the remembered ones. */
export function useFavoriteShortcuts(reading: HomeReading, remembered: readonly RememberedTile[]) {
  const accountId = useCorvane((account) => account.accountId)
  const activeYard = useCorvane((account) => account.activeYard)
  const appGroups = useUnifiedGroups(({ groups }) => groups)
  const lightGroups = useDevices((hub) => hub.lightGroups)
  const scenes = useDevices((hub) => hub.cloudScenes)
  const hasFailed = useDevices((hub) => hub.error !== null)
  const controllers = useControllers(({ devices }) => devices)
  const { isFavorite } = useHomeShortcutFavorites()
  const wasRead = reading === 'done'

  const all = homeShortcuts({
    account: { accountId, activeYard },
    appGroups,
    lightGroups,
    controllers,
    scenes,
  })
  const favorites = selectHomeShortcuts(filterHomeShortcutFavorites(all, isFavorite, isFavoriteByDefault))
  const order = useLastingOrder(
    favorites.map(homeShortcutKey),
    remembered.map(({ key }) => key),
  )
  // Compared with everything read, not just the favourites: one scene that is no favourite is
  // enough to show that the scenes have come, and remembered ones that are missing then go. Once
  // reading is done, no remembered tile is kept.
  const unread = wasRead ? [] : unreadTiles(remembered, all).filter(({ key }) => isFavorite(key))
  const tiles = tilesInOrder(order, favorites, unread)
  // Before reading is done, toRemember holds the remembered tiles as well, so storing it halfway
  // doesn't lose favourites still on their way.
  return {
    tiles,
    /** There may be some all the same. */
    hasFailed: hasFailed && all.length === 0,
    /** The next start's order. */
    toRemember: wasRead
      ? favorites.map(rememberedTile)
      : tiles.map((tile) => (tile.shortcut ? rememberedTile(tile.shortcut) : tile.remembered)),
  }
}
