// The garden in which stories happen: its devices, the backend, and the phones of its people.

import { SimulatedIrrigationController } from '../../src/simulator/irrigation-controller/irrigation-controller'
import type { SimulatedPeripheral } from '../../src/simulator/radio/peripheral'
import { seedWorld } from '../cloud/seed'
import { openCloud } from '../cloud/server'
import { joinStrip } from './joined-strip'
import { connectPhones } from './network'
import { type AppCode, clockErrorsMs, loadAppCode, type Person, Phone, type RadioOptions } from './phone'
import { simulateTime, time } from './simulated-time'
import type { Random } from './story'

const people = { anna: 'owner', bert: 'member' } as const satisfies Record<string, Person>
export const names = ['anna', 'bert'] as const
export type Name = (typeof names)[number]

const codes = new Map<string, AppCode>()

type Cloud = ReturnType<typeof openCloud>

export type Garden = {
  cloud: Cloud
  strips: ReturnType<typeof joinStrip>[]
  irrigation: SimulatedIrrigationController
  phones: Record<Name, Phone>
}

type GardenOptions = {
  /** Who else they are. */
  roles?: Partial<Record<Name, Person>>
  withBluetooth?: boolean
  /** What each step on a Bluetooth link takes. */
  linkMs?: number
}

/** A Saturday in spring, at noon. */
const start = Date.parse('2026-03-28T12:00:00Z')

/** By then a clock that was wrong is set right, whatever its phone does. */
const setRightAfterMs = [4_000, 20_000, 300_000, 24 * 3_600_000]

/** Stories that need no Bluetooth are faster without it. */
export const inGarden = <Result>(
  random: Random,
  work: (garden: Garden) => Promise<Result>,
  { roles = {}, withBluetooth = true, linkMs }: GardenOptions = {},
): Promise<Result> => withPhones(random, { ...people, ...roles }, furnish({ withBluetooth, linkMs }), work)

const furnish =
  ({ withBluetooth, linkMs }: GardenOptions) =>
  (cloud: Cloud) => {
    const strips = cloud.world.devices
      .filter(({ kind, binding }) => kind === 'light-strip' && binding)
      .map((device) => joinStrip(cloud, device))
    const irrigation = new SimulatedIrrigationController()
    const devices = withBluetooth ? [...strips.map(({ strip }) => strip), irrigation] : []
    return { strips, irrigation, devices, radioOf: () => ({ linkMs }) }
  }

type Things = { devices: readonly SimulatedPeripheral[]; radioOf?: (name: string) => RadioOptions }

/** Everybody has a phone in reach of the devices. Whatever the work does takes no real time. */
export async function withPhones<Names extends string, Place extends Things, Result>(
  random: Random,
  people: Readonly<Record<Names, Person>>,
  furnish: (cloud: Cloud) => Place,
  work: (garden: Place & { cloud: Cloud; phones: Record<Names, Phone> }) => Promise<Result>,
): Promise<Result> {
  const names = Object.keys(people) as Names[]
  for (const name of names) if (!codes.has(name)) codes.set(name, await loadAppCode())
  const stopTime = simulateTime(start)
  const cloud = openCloud({ seed: seedWorld })
  const phones: Partial<Record<string, Phone>> = {}
  const disconnect = connectPhones(cloud, (host) => phones[host]?.networkKind ?? 'good', random)
  try {
    const place = furnish(cloud)
    for (const name of names) {
      const settings = { ...place.radioOf?.(name), clockAheadMs: random.oneOf(clockErrorsMs) }
      const phone = await Phone.open(codes.get(name) as AppCode, name, people[name], place.devices, settings)
      phones[name] = phone
      setTimeout(() => phone.setClock(0), random.oneOf(setRightAfterMs))
    }
    return await work({ ...place, cloud, phones: phones as Record<Names, Phone> })
  } finally {
    for (const phone of Object.values(phones)) phone?.putAway()
    await time.settle()
    disconnect()
    stopTime()
  }
}
