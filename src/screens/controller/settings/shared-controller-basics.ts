import type { DeviceMetaPatch, MultiChannelLightRouteSource } from '../../../state/lamps'
import { changedFields, type SharedFields } from '../../shared-fields'

/** How its editor reads and saves what a controller is called and where it belongs. */
export function sharedControllerBasics({
  device: { name, area, homeVisible },
  readDeviceMeta,
  patchDeviceMeta,
}: MultiChannelLightRouteSource): SharedFields<Required<DeviceMetaPatch>> {
  const stored = { name, area, homeVisible }
  return {
    stored,
    readNewest: async () => (await readDeviceMeta?.()) ?? stored,
    send: async (wanted, newest) => patchDeviceMeta(changedFields(wanted, newest)),
    canSave: (form) => form.name.trim() !== '',
  }
}
