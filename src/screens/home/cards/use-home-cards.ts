import { useShallow } from 'zustand/react/shallow'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import { allAreas, useGarden } from '../../../state/garden'
import { useLastingOrder } from '../places'
import type { HomeReading } from '../refresh/use-home-refresh'
import { cardKey, type HomeCardSources, homeCardEntries, resolveHomeListState } from './home-cards'

/** The cards in their places, which begin with the remembered ones. */
export function useHomeCards(reading: HomeReading, remembered: readonly string[]) {
  const { entries: sorted, hasDevices, isWhole } = useCardEntries()
  const keys = sorted.map(cardKey)
  const order = useLastingOrder(keys, remembered)
  const entriesByKey = new Map(sorted.map((entry) => [cardKey(entry), entry]))
  const entries = order.flatMap((key) => entriesByKey.get(key) ?? [])
  return {
    entries,
    hasDevices,
    /** The next start's order; null while only an area is shown. */
    toRemember: isWhole ? (reading === 'done' ? keys : entries.map(cardKey)) : null,
  }
}

/** Why there are no cards. Nobody else asks: reading begins and ends with every look at the tab. */
export function useEmptyListState() {
  const isReadingDevices = useDevices((hub) => hub.loading)
  const hasFailed = useDevices((hub) => hub.error !== null)
  const isReadingControllers = useControllers((all) => all.loading)
  return resolveHomeListState({ cardCount: 0, loading: isReadingDevices || isReadingControllers, hasFailed })
}

function useCardEntries() {
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  const channels = useGarden(
    useShallow(({ activeYard }) => activeYard.channels.filter(({ configured }) => configured)),
  )
  const selectedArea = useGarden(({ activeYard }) => activeYard.selectedArea)
  const devices = useDevices(
    useShallow((hub) => hub.devices.filter(({ kind }) => kind !== 'multi-channel-controller')),
  )
  // Only what decides on their cards: one that is switched changes no list.
  const placedControllers = useControllers(({ devices }) =>
    JSON.stringify(devices.map(({ id, areaId, homeVisible }) => ({ id, areaId, homeVisible }))),
  )
  const controllers: HomeCardSources['controllers'] = JSON.parse(placedControllers)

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
    hasDevices: devices.length > 0 || controllers.length > 0 || channels.length > 0,
    isWhole: selectedArea === allAreas,
  }
}
