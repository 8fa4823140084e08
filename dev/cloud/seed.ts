// The people, the garden and the devices that every backend starts with. `garden-in-use.ts` has what they made of it.

import { randomBytes } from 'node:crypto'
import type { AccountType, YardRole } from '../../src/domain'
import { newAccount } from './auth'
import { type Binding, type Device, isoTime, type LightState, type OutputState } from './devices/devices'
import { hashPassword } from './tokens'
import type { Account, World } from './world'

/**
 * Pads the decimal digits to the twelve of the last group, so id(10) ends in 000000000010. Fixed
 * ids let tests name things without looking them up; a number may have at most twelve digits, as
 * padStart doesn't shorten.
 */
const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

/** For trying the app on one's own machine only. */
export const seededPassword = 'garden-2026'

/**
 * The numbers must stay distinct across all kinds of things: 1 to 4 are accounts, 10 the yard, 11
 * to 13 areas and 20 to 24 devices, while seedWorld itself uses 30 and 31. `as const` makes the
 * lists tuples, so taking an entry by position gives a string and not possibly undefined.
 */
export const seeded = {
  owner: { id: id(1), email: 'owner@example.com' },
  member: { id: id(2), email: 'member@example.com' },
  guest: { id: id(3), email: 'guest@example.com' },
  installer: { id: id(4), email: 'installer@example.com' },
  yardId: id(10),
  areaIds: [id(11), id(12), id(13)],
  stripIds: [id(20), id(24)],
  controllerId: id(21),
  lampIds: [id(22), id(23)],
  /** Not bound yet. */
  shelf: {
    /** The strip that stands in the simulated radio's range. */
    strip: { thingId: 'thing-strip-2', serialNumber: 'STRIP-0002', macAddress: 'd4:c1:38:f0:1b:2e' },
    controller: { thingId: 'thing-controller-2', serialNumber: 'BOX-0002' },
    /** Wired to the bound controller. */
    lamp: { thingId: 'thing-lamp-3' },
  },
} as const

/**
 * The starting state of strips and lamps alike. Devices get clones of it, so it has to stay
 * unchanged itself.
 */
const light: LightState = {
  on: false,
  level: 203,
  hue: 28,
  saturation: 190,
  mireds: 250,
  colorMode: 'cct',
  recipe: null,
  isPainted: false,
}

const outputs: OutputState = { '1': true, '2': false, '3': false }

/**
 * Hashed once when the module loads and given to all four accounts, so they share one password and
 * a new world needn't hash again.
 */
const passwordHash = hashPassword(seededPassword)

/**
 * Every timestamp set here comes from `now`, so the yard, its members and its devices all begin at
 * the same moment. The token key, by contrast, is drawn at random for each world.
 */
export function seedWorld(now: number): World {
  const time = isoTime(now)
  const [patio, pool, lawn] = seeded.areaIds

  // The fields after the spread win over those of newAccount: the id becomes the fixed one, and
  // isConfirmed lets the account sign in without a mailed code.
  const account = (
    who: { id: string; email: string },
    displayName: string,
    accountType: AccountType = 'consumer',
  ): Account => ({
    ...newAccount(who.email, now),
    id: who.id,
    passwordHash,
    isConfirmed: true,
    displayName,
    accountType,
  })
  const member = ({ id: accountId }: { id: string }, role: YardRole) => ({ accountId, role, joinedAt: time })
  // Areas are stored with the snake-case keys of their rows, unlike yards and bindings, so code
  // that filters them has to use yard_id.
  const area = (areaId: string, name: string, sortOrder: number) => ({
    id: areaId,
    yard_id: seeded.yardId,
    name,
    sort_order: sortOrder,
    created_at: time,
    updated_at: time,
  })
  // The binding's id is the device's with its first 0 turned into 1: device 20 gets
  // 10000000-0000-4000-8000-000000000020. The two can't be mixed up, yet one can be read from the
  // other.
  const bound = (deviceId: string, name: string, areaId: string): Binding => ({
    deviceId,
    bindingId: deviceId.replace(/^0/, '1'),
    yardId: seeded.yardId,
    areaId,
    name,
    isVisible: true,
    boundAt: time,
    location: null,
  })
  // `rest` is spread last and so overrides what is derived from the number. Device 6 takes its
  // serial number and MAC address from the shelf, while device 7 keeps the derived MAC address,
  // since the shelf's controller has none. The number must be a single digit to fit the address.
  // The clone gives each device a state of its own; otherwise switching one lamp would change all
  // that share `light`.
  const device = (
    thingId: string,
    number: number,
    product: Pick<Device, 'kind' | 'state'> & { productName: string },
    rest: Partial<Device> = {},
  ) =>
    ({
      thingId,
      serialNumber: `DEVICE-${number}`,
      macAddress: `d4:c1:38:f0:00:0${number}`,
      controllerThingId: null,
      stateVersion: 1,
      observedAt: time,
      binding: null,
      ...structuredClone(product),
      ...rest,
    }) as Device

  // `as const` keeps the kind a literal, without which it would widen to string and not fit
  // Device.
  const strip = { kind: 'light-strip', productName: 'LS-60', state: light } as const
  const controller = {
    kind: 'multi-channel-controller',
    productName: 'LC-300',
    state: outputs,
  } as const
  const colorLamp = { kind: 'rgbtw-light', productName: 'GL-12C', state: light } as const
  const whiteLamp = { kind: 'tw-light', productName: 'GL-12W', state: light } as const
  // Lamps refer to their controller by thingId, not by device id, so this has to match the bound
  // controller in the list of devices. The shelf's lamp gets it too: it is wired but has no
  // binding.
  const wired = { controllerThingId: 'thing-controller-1' }
  const { shelf } = seeded

  return {
    version: 2,
    tokenKey: randomBytes(32).toString('hex'),
    accounts: [
      account(seeded.owner, 'Olivia'),
      account(seeded.member, 'Marco'),
      account(seeded.guest, 'Greta'),
      account(seeded.installer, 'Ines', 'installer'),
    ],
    sessions: [],
    mails: [],
    organizations: [
      {
        accountId: seeded.installer.id,
        row: {
          id: id(30),
          name: 'Bright Gardens',
          contact_name: 'Ines',
          logo_url: null,
          service_phone: null,
          service_email: seeded.installer.email,
          service_regions: ['Shanghai'],
          status: 'active',
          role: 'owner',
          created_at: time,
          updated_at: time,
        },
      },
    ],
    customers: [
      {
        id: id(31),
        accountId: seeded.installer.id,
        yardId: seeded.yardId,
        yardName: 'Garden by the pool',
        createdAt: time,
        deliveredAt: time,
        serviceRecords: [],
      },
    ],
    yards: [
      {
        id: seeded.yardId,
        code: 'CV-2026-0001',
        name: 'Garden by the pool',
        address: null,
        timeZone: 'Asia/Shanghai',
        longitude: 121.47,
        latitude: 31.23,
        createdAt: time,
        updatedAt: time,
        members: [
          member(seeded.owner, 'owner'),
          member(seeded.member, 'user'),
          member(seeded.guest, 'guest'),
          member(seeded.installer, 'guest'),
        ],
      },
    ],
    areas: [area(patio, 'Patio', 0), area(pool, 'Pool', 1), area(lawn, 'Lawn', 2)],
    handovers: [],
    devices: [
      device('thing-strip-1', 1, strip, { binding: bound(seeded.stripIds[0], 'Patio strip', patio) }),
      device('thing-strip-3', 8, strip, { binding: bound(seeded.stripIds[1], 'Fence strip', lawn) }),
      device('thing-controller-1', 2, controller, {
        binding: bound(seeded.controllerId, 'Pool lights', pool),
      }),
      device('thing-lamp-1', 3, colorLamp, {
        ...wired,
        binding: bound(seeded.lampIds[0], 'Left lamp', pool),
      }),
      device('thing-lamp-2', 4, colorLamp, {
        ...wired,
        binding: bound(seeded.lampIds[1], 'Right lamp', pool),
      }),
      device(shelf.lamp.thingId, 5, whiteLamp, wired),
      device(shelf.strip.thingId, 6, strip, shelf.strip),
      device(shelf.controller.thingId, 7, controller, shelf.controller),
    ],
    commands: [],
    scenes: [],
    lightGroups: [],
    runs: [],
    effects: [],
    stripSchedules: {},
    controllers: {},
    answers: {},
  }
}
