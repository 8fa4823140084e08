import { useEffect } from 'react'
import { useDevicesStore } from './devices-provider'

/** The links of these devices stay for as long as the page is open. */
export function useNeededLinks(...deviceIds: string[]) {
  const hub = useDevicesStore()
  const ids = deviceIds.join()
  useEffect(() => {
    const ends = (ids ? ids.split(',') : []).map((deviceId) => hub.getState().needLink(deviceId))
    return () => {
      for (const end of ends) end()
    }
  }, [hub, ids])
}
