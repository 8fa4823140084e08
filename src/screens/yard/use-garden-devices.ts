import { useCorvane } from '../../state/account'
import { useControllers } from '../../state/controllers'
import { useDevices } from '../../state/devices'
import { useGarden } from '../../state/garden'
import { type GardenDevice, gardenDevices } from './garden-devices'

/** Null while nothing is known of them yet: an empty garden would be a claim. */
export function useGardenDevices(): GardenDevice[] | null {
  const yard = useGarden((garden) => garden.activeYard)
  const areas = useCorvane((account) => account.areas)
  const devices = useDevices((hub) => hub.devices)
  const presence = useDevices((hub) => hub.cloudPresence)
  const isUnknown = useDevices(({ loading, error }) => loading || error !== null)
  const controllers = useControllers((state) => state.devices)

  const found = gardenDevices({ yard, areas, devices, presence, controllers })
  return found.length === 0 && isUnknown ? null : found
}
