// A look for a group of strips. Where it was off, it comes on with that, as a single strip does.

import type { DeviceHub, LightGroupMemberResult, StripOrder } from '../../../device-hub'
import type { LightGroupPower } from '../../../light-protocol'
import type { LightOrder } from '../control/light-desk'

type Hub = Pick<DeviceHub, 'executeLightGroupOrders'>

/** A press on a power button meanwhile overtakes what is left of it. */
export function lightUpGroup(
  hub: () => Hub,
  { id }: { id: string },
  power: LightGroupPower,
  orders: readonly LightOrder[],
): Promise<LightGroupMemberResult[]> {
  const isAnyOn = power === 'on' || power === 'mixed'
  const steps = orders.map(([action, parameters]) => [action, parameters] as StripOrder)
  return hub().executeLightGroupOrders(id, isAnyOn ? steps : [...steps, ['light.power.set', { on: true }]])
}
