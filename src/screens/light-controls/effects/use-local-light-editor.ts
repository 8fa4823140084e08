import { currentLightCapabilities, type LightStripSessionController } from '../../../device-control'
import type { LocalDevice } from '../../../domain'
import type { LocalLightCapabilities } from '../../../light-protocol'
import { useDevices, useNeededLinks, useStripConnection } from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { useLightStrip } from './use-cloud-strip'

/** What this phone can do with a light strip by itself. */
export type LocalLightEditor = {
  device: LocalDevice | undefined
  session: LightStripSessionController | null
  /** Over Bluetooth. */
  ready: boolean
  /** As the strip tells them while it is ready, else as they were stored. */
  capabilities: LocalLightCapabilities | null
  canControl: boolean
}

export function useLocalLightEditor(lightId: string): LocalLightEditor {
  const device = useLightStrip(lightId)
  const session = useDevices((hub) => hub.getLightSession(lightId))
  const snapshot = useDevices((hub) => hub.getLightSession(lightId)?.snapshot ?? null)
  const isConnected = useStripConnection(lightId) === 'ready'
  const canControl = useMayControl()
  useNeededLinks(lightId)

  return {
    device,
    session,
    ready: isConnected,
    capabilities: device ? currentLightCapabilities(device, isConnected ? snapshot : null) : null,
    canControl,
  }
}
