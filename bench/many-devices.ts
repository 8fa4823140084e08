/*
 * Makes the world of a large garden for measuring: it takes one bound light strip of the garden in
 * use as a pattern and adds renamed copies until there are deviceCount devices of any kind.
 */
import { seedGardenInUse } from '../dev/cloud/garden-in-use'
import { seeded } from '../dev/cloud/seed'
import type { World } from '../dev/cloud/world'

/** The garden in use, filled up with light strips. */
export function seedManyDevices(now: number, deviceCount: number): World {
  const world = seedGardenInUse(now)
  const pattern = world.devices.find(({ binding }) => binding?.deviceId === seeded.stripIds[1])
  if (!pattern?.binding) throw new Error('The garden has no strip to copy')
  for (let number = world.devices.length; number < deviceCount; number++) {
    // Number 57 becomes 0057 and its hardware address ends in 00:57; beyond 9999 the ids would
    // grow too long.
    const digits = String(number).padStart(4, '0')
    world.devices.push({
      ...structuredClone(pattern),
      thingId: `thing-many-${digits}`,
      serialNumber: `MANY-${digits}`,
      macAddress: `d4:c1:38:f1:${digits.slice(0, 2)}:${digits.slice(2)}`,
      binding: {
        ...pattern.binding,
        deviceId: `00000000-0000-4000-9000-00000000${digits}`,
        bindingId: `10000000-0000-4000-9000-00000000${digits}`,
        name: `Strip ${digits}`,
      },
    })
  }
  return world
}
