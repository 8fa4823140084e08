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

export function useFavoriteShortcuts() {
  const accountId = useCorvane((account) => account.accountId)
  const activeYard = useCorvane((account) => account.activeYard)
  const appGroups = useUnifiedGroups(({ groups }) => groups)
  const lightGroups = useDevices((hub) => hub.lightGroups)
  const scenes = useDevices((hub) => hub.cloudScenes)
  const isReading = useDevices((hub) => hub.loading)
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
  return { shortcuts, isWaiting: !loaded || (isReading && shortcuts.length === 0) }
}

export function useHomeCards() {
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  const { channels, selectedArea } = useGarden((garden) => garden.activeYard)
  const allDevices = useDevices((hub) => hub.devices)
  const isReadingDevices = useDevices((hub) => hub.loading)
  const controllers = useControllers((all) => all.devices)
  const isReadingControllers = useControllers((all) => all.loading)

  const devices = allDevices.filter(({ kind }) => kind !== 'multi-channel-controller')
  const entries = homeCardEntries({
    devices,
    controllers,
    channels,
    areas,
    selectedArea,
    noAreaName: t('areas.unassigned'),
  })
  return {
    entries,
    state: resolveHomeListState({
      cardCount: entries.length,
      loading: isReadingDevices || isReadingControllers,
    }),
    /** In some area, shown at home or not. */
    hasDevices: devices.length > 0 || controllers.length > 0 || channels.some(({ configured }) => configured),
  }
}
