// The seeded garden after a summer: its owner has groups, scenes and schedules, and some lights are on.

import type { LightCalendarTransition } from '../../src/domain'
import { isoTime } from './devices/devices'
import { seeded, seedWorld } from './seed'
import type { World } from './world'

/**
 * Pads the number to twelve digits, so id(25) ends in 000000000025. The ids are the same at every
 * seeding, and a new entry needs a number not yet taken.
 */
const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

const { yardId, areaIds, controllerId, lampIds } = seeded
const [patioStrip, fenceStrip] = seeded.stripIds
const poolStrip = id(25)
const fenceGroup = id(40)

/**
 * Days count from Monday as 1, so 6 and 7 are Saturday and Sunday.
 */
const weekend = [6, 7]
const everyDay = [1, 2, 3, 4, 5, 6, 7]
/**
 * One object shared by the strip's schedules, the lamp group and the controller's schedules:
 * replace it in one of them rather than changing it in place.
 */
const delivered = { settlesAt: 0, outcome: 'succeeded' } as const

/**
 * Extends the world that seedWorld returns, in place.
 */
export function seedGardenInUse(now: number): World {
  const world = seedWorld(now)
  // The patio strip is the template for the third strip. Checking its kind and binding here also
  // lets the lines below use both without further checks.
  const patio = world.devices.find(({ binding }) => binding?.deviceId === patioStrip)
  if (patio?.kind !== 'light-strip' || !patio.binding) throw new Error('The garden has no patio strip')

  // The deep clone gives the new strip a state of its own, and the fields after it replace what
  // identifies the patio strip. The binding id is the device id with its first 0 turned into 1.
  world.devices.push({
    ...structuredClone(patio),
    thingId: 'thing-strip-4',
    serialNumber: 'DEVICE-9',
    macAddress: 'd4:c1:38:f0:00:09',
    binding: {
      ...patio.binding,
      deviceId: poolStrip,
      bindingId: poolStrip.replace(/^0/, '1'),
      areaId: areaIds[1],
      name: 'Pool wall',
      boundAt: isoTime(now),
    },
  })
  // Has to follow the clone, or the pool strip would start switched on too.
  patio.state.on = true

  // Members are named by device id, not by binding id.
  world.lightGroups.push({
    id: fenceGroup,
    yardId,
    name: 'Fence and pool',
    areaId: null,
    memberIds: [fenceStrip, poolStrip],
    homeVisible: true,
    revision: 1,
  })

  // A group's id travels in deviceId like a strip's, so targetKind has to tell the two apart.
  const group = (on: boolean) => ({ deviceId: fenceGroup, targetKind: 'light-group' as const, on })
  const strip = (deviceId: string, on: boolean) => ({ deviceId, targetKind: 'device' as const, on })
  const scene = (
    number: number,
    name: string,
    icon: World['scenes'][number]['icon'],
    actions: World['scenes'][number]['actions'],
  ) => ({
    id: id(number),
    yardId,
    name,
    icon,
    revision: 1,
    actions,
  })
  // The last scene switches off what the first switches on: the patio strip directly, the other
  // two through their group.
  world.scenes.push(
    scene(50, 'Evening welcome', '☀', [strip(patioStrip, true), group(true)]),
    scene(51, 'Dinner outside', '✧', [strip(patioStrip, true), strip(fenceStrip, false)]),
    scene(52, 'Good night', '☾', [strip(patioStrip, false), group(false)]),
  )

  // Keyed by device id, with one revision and one delivery for the strip's whole list.
  world.stripSchedules[patioStrip] = {
    revision: 1,
    delivery: delivered,
    schedules: [
      stripSchedule(60, 'From dusk', {
        id: 'on',
        time: { type: 'solar', event: 'sunset', offsetMinutes: 0 },
        state: {
          power: 'on',
          brightness: 70,
          effect: { kind: 'static-color', hueDegrees: 32, saturationPercent: 70 },
        },
      }),
      // A schedule follows the sun or the clock, never both.
      stripSchedule(63, 'Lights out', {
        id: 'off',
        time: { type: 'clock', hour: 23, minute: 0 },
        state: { power: 'off' },
      }),
    ],
  }

  // The lamp ids are copied into the group, so a later change to its members leaves the seeded
  // list alone.
  world.controllers[controllerId] = {
    groupsRevision: 1,
    groups: [
      {
        id: id(41),
        name: 'Pool lamps',
        kind: 'rgbtw-light',
        memberIds: [...lampIds],
        revision: 1,
        delivery: delivered,
      },
    ],
    operations: [],
    lighting: {},
    schedules: [
      schedule(61, 'Pool in the evening', everyDay, 20, 23),
      schedule(62, 'Weekend morning', weekend, 6, 8),
    ],
    schedulesRevision: 1,
    schedulesDelivery: delivered,
  }
  return world
}

/**
 * This helper and the next are constants defined below their use, which works because
 * seedGardenInUse runs only after the module has loaded.
 */
const stripSchedule = (number: number, name: string, transition: LightCalendarTransition) => ({
  schemaVersion: 2 as const,
  id: id(number),
  revision: 1,
  name,
  enabled: true,
  repeat: { type: 'daily' as const },
  transitions: [transition],
})

/**
 * Turns two full hours into an on and an off transition: from 20 to 23 switches output 1 on at
 * 20:00 and off at 23:00.
 */
const schedule = (number: number, name: string, weekdays: number[], from: number, to: number) => ({
  id: id(number),
  revision: 1,
  name,
  enabled: true,
  weekdays,
  transitions: [
    { id: 'on', time: { hour: from, minute: 0 }, outputIds: ['1' as const], on: true },
    { id: 'off', time: { hour: to, minute: 0 }, outputIds: ['1' as const], on: false },
  ],
})
