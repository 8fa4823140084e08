import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useControllers } from '../../../state/controllers'
import { useDevices } from '../../../state/devices'
import { useGarden } from '../../../state/garden'
import { homeCardEntries, resolveHomeListState } from './home-cards'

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
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  const channels = useGarden(({ activeYard }) => activeYard.channels)
  const selectedArea = useGarden(({ activeYard }) => activeYard.selectedArea)
  const allDevices = useDevices((hub) => hub.devices)
  const controllers = useControllers((all) => all.devices)

  const devices = allDevices.filter(({ kind }) => kind !== 'multi-channel-controller')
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
