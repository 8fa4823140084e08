// What the home tab lists: its favourites and its devices.

import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useControllers } from '../../state/controllers'
import { useDevices } from '../../state/devices'
import { useGarden } from '../../state/garden'
import { filterHomeShortcutFavorites, useHomeShortcutFavorites } from '../../state/home-shortcut-favorites'
import { useUnifiedGroups } from '../../state/unified-groups'
import { homeCardEntries, resolveHomeListState } from './home-cards'
import { homeShortcuts, isFavoriteByDefault, selectHomeShortcuts } from './home-shortcuts'

/**
 * Gathers the shortcuts of every kind, keeps the favourites and orders them. The two flags tell
 * what an empty list means: still on its way, or failed.
 */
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

  // Kept apart from the favourites, since hasFailed must know whether anything was read at all.
  const all = homeShortcuts({
    account: { accountId, activeYard },
    appGroups,
    lightGroups,
    controllers,
    scenes,
  })
  const shortcuts = selectHomeShortcuts(filterHomeShortcutFavorites(all, isFavorite, isFavoriteByDefault))
  // Until the favourites' own settings are loaded, it waits even if shortcuts are there. Later it
  // waits only while devices are being read and no tile can be shown, so reading anew doesn't hide
  // tiles. If scenes were read but none is a favourite, the empty list doesn't count as a failure.
  return {
    shortcuts,
    isWaiting: !loaded || (isReading && shortcuts.length === 0),
    /** There may be some all the same. */
    hasFailed: hasFailed && all.length === 0,
  }
}

/**
 * Joins the cards with the state of their reading. That state goes by the number of cards, while
 * hasDevices goes by what exists, so an area without cards can be told from a home without
 * devices.
 */
export function useHomeCards() {
  const { entries, hasDevices } = useCardEntries()
  const isReadingDevices = useDevices((hub) => hub.loading)
  const hasFailed = useDevices((hub) => hub.error !== null)
  const isReadingControllers = useControllers((all) => all.loading)
  const state = resolveHomeListState({
    cardCount: entries.length,
    loading: isReadingDevices || isReadingControllers,
    hasFailed,
  })
  return { entries, state, hasDevices }
}

/** By itself, so that the same list isn't made again whenever reading begins or ends. */
function useCardEntries() {
  // None of the values read here tells of loading or errors; those are read in useHomeCards.
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  const { channels, selectedArea } = useGarden((garden) => garden.activeYard)
  const allDevices = useDevices((hub) => hub.devices)
  const controllers = useControllers((all) => all.devices)

  // Controllers are handed over as a list of their own, so they are taken out here and don't go in
  // twice.
  const devices = allDevices.filter(({ kind }) => kind !== 'multi-channel-controller')
  // A channel counts as a device only once it is configured.
  return {
    entries: homeCardEntries({
      devices,
      controllers,
      channels,
      areas,
      selectedArea,
      noAreaName: t('areas.unassigned'),
    }),
    /** In some area, shown at home or not. */
    hasDevices: devices.length > 0 || controllers.length > 0 || channels.some(({ configured }) => configured),
  }
}
