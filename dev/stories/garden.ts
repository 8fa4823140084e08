// The garden in which stories happen: its devices, the backend, and the phones of two people.

import { SimulatedIrrigationController } from '../../src/simulator/irrigation-controller/irrigation-controller'
import { seedWorld } from '../cloud/seed'
import { openCloud } from '../cloud/server'
import { joinStrip } from './joined-strip'
import { connectPhones } from './network'
import { type AppCode, clockErrorsMs, loadAppCode, type Person, Phone } from './phone'
import { simulateTime, time } from './simulated-time'
import type { Random } from './story'

const people = { anna: 'owner', bert: 'member' } as const satisfies Record<string, Person>
export const names = ['anna', 'bert'] as const
export type Name = (typeof names)[number]

let codes: Record<Name, AppCode> | null = null

export type Garden = {
  cloud: ReturnType<typeof openCloud>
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

/** Whatever the work does takes no real time. Stories that need no Bluetooth are faster without it. */
export async function inGarden<Result>(
  random: Random,
  work: (garden: Garden) => Promise<Result>,
  { roles = {}, withBluetooth = true, linkMs = 10 }: GardenOptions = {},
): Promise<Result> {
  codes ??= { anna: await loadAppCode(), bert: await loadAppCode() }
  const stopTime = simulateTime(start)
  const cloud = openCloud({ seed: seedWorld })
  const phones: Partial<Record<Name, Phone>> = {}
  const disconnect = connectPhones(cloud, (host) => phones[host as Name]?.networkKind ?? 'good', random)
  try {
    const strips = cloud.world.devices
      .filter(({ kind, binding }) => kind === 'light-strip' && binding)
      .map((device) => joinStrip(cloud, device))
    const irrigation = new SimulatedIrrigationController()
    const devices = withBluetooth ? [...strips.map(({ strip }) => strip), irrigation] : []
    for (const name of names) {
      const settings = { linkMs, clockAheadMs: random.oneOf(clockErrorsMs) }
      phones[name] = await Phone.open(codes[name], name, roles[name] ?? people[name], devices, settings)
      const phone = phones[name]
      setTimeout(() => phone.setClock(0), random.oneOf(setRightAfterMs))
    }
    return await work({ cloud, strips, irrigation, phones: phones as Record<Name, Phone> })
  } finally {
    for (const phone of Object.values(phones)) phone.putAway()
    await time.settle()
    disconnect()
    stopTime()
  }
}
