// The app doesn't use this yet.

import type { MultiChannelLightRouteSource } from '../../../state/lamps'
import { PREVIEW_MULTI_CHANNEL_LIGHT_ID, useMultiChannelLight } from '../../../state/preview'
import { useRouteSource } from './use-route-source'

/** Also the controller that needs no hardware. */
export function useSourceOrPreview(deviceId: string): MultiChannelLightRouteSource {
  const preview = useMultiChannelLight()
  const source = useRouteSource(deviceId)
  return deviceId === PREVIEW_MULTI_CHANNEL_LIGHT_ID ? preview : source
}
