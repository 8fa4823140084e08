// A garden out of the Wi-Fi's reach: ten strips and two irrigation controllers, three phones with three Bluetooth links each.
// A device takes one link at a time, and each link takes its while to open.

import { SimulatedIrrigationController } from '../../src/simulator/irrigation-controller/irrigation-controller'
import type { SimulatedPeripheral } from '../../src/simulator/radio/peripheral'
import type { Device } from '../cloud/devices/devices'
import type { openCloud } from '../cloud/server'
import { withPhones } from './garden'
import { joinStrip } from './joined-strip'
import type { Phone } from './phone'
import { outside, time } from './simulated-time'
import { Random } from './story'

/**
 * Simulated time counts in milliseconds, so `2 * second` lets 2,000 of them pass.
 */
const second = 1_000
const people = { anna: 'owner', bert: 'member', carl: 'member' } as const
export const names = ['anna', 'bert', 'carl'] as const
/** Bert has an iPhone, which opens several links at once. */
const isAndroid = (name: string) => name !== 'bert'

/**
 * The seed of the first story. FIRST_STORY=7 with STORIES=1 plays seed 7 alone again; text that is
 * no number gives NaN, and the loop then plays nothing.
 */
const firstStory = Number(process.env.FIRST_STORY ?? 1)

export type FarGarden = Awaited<ReturnType<typeof furnish>>

/** Tells it in so many gardens, and gives what came of it in each. */
export async function inFarGardens<Result>(
  count: number,
  work: (garden: FarGarden, random: Random) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  // STORIES overrides the caller's count. FIRST_STORY=5 and a count of 20 play seeds 5 to 24.
  for (let seed = firstStory; seed < firstStory + Number(process.env.STORIES ?? count); seed++) {
    const random = new Random(seed)
    const played = withPhones(
      random,
      people,
      (cloud) => {
        // The template is taken before the next line replaces the list it comes from.
        const [model] = cloud.world.devices.filter(({ kind }) => kind === 'light-strip')
        cloud.world.devices = Array.from({ length: 10 }, (_, n) => anotherStrip(model as Device, n))
        const strips = cloud.world.devices.map((device) => joinStrip(cloud, device))
        // Id and mac must name the same address: n = 1 ends in `41` and 0x41. This holds for one
        // decimal digit only, as 10 would give `410` beside 0x4a.
        const controllers = [1, 2].map(
          (n) =>
            new SimulatedIrrigationController({
              id: `a4:c1:38:0f:42:4${n}`,
              mac: [0xa4, 0xc1, 0x38, 0x0f, 0x42, 0x40 + n],
            }),
        )
        const devices = [...strips.map(({ strip }) => strip), ...controllers]
        // Drawn once for each device and keyed by the object itself, so a device takes equally
        // long to open from whichever phone.
        const openingMs = new Map<unknown, number>(
          devices.map((device) => [device, random.between(200, 1_300)]),
        )
        const radioOf = (name: string) => ({
          isAndroid: isAndroid(name),
          openingMsOf: (device: unknown) => openingMs.get(device) ?? 0,
        })
        return { strips, controllers, devices, radioOf }
      },
      async (garden) => work(await furnish(garden), random),
    )
    // Waits for one garden to close before the next opens, since each starts and stops the
    // simulated clock.
    results.push(await played)
  }
  return results
}

/**
 * Copies the model under its own ids; n must be one digit to keep their length. For n = 3 the
 * device ends in `0203`, and the binding has the same id with its first 0 turned into 1. A model
 * without a binding stays without.
 */
function anotherStrip(model: Device, n: number): Device {
  const deviceId = `00000000-0000-4000-8000-00000000020${n}`
  const binding = model.binding && {
    ...model.binding,
    deviceId,
    bindingId: deviceId.replace(/^0/, '1'),
    name: `Strip ${n}`,
  }
  const serial = { thingId: `thing-far-${n}`, serialNumber: `FAR-${n}`, macAddress: `d4:c1:38:f0:02:0${n}` }
  return { ...structuredClone(model), ...serial, binding }
}

/** A group of all strips; Anna has added the controllers. */
async function furnish(garden: {
  devices: readonly SimulatedPeripheral[]
  cloud: ReturnType<typeof openCloud>
  strips: ReturnType<typeof joinStrip>[]
  controllers: SimulatedIrrigationController[]
  phones: Record<(typeof names)[number], Phone>
}) {
  const { cloud, strips, phones } = garden
  // Comes before the first visit, so that the apps meet the strips as offline from the start.
  for (const { deviceId } of strips) cloud.switches.offlineDeviceIds.add(deviceId)
  const { hub } = phones.anna.app
  for (const name of names) await phones[name].visit()
  // A group holds the ids of Anna's own hub, which must list the strips by now; hence the visit
  // before.
  const memberIds = strips.map((strip) => stripIdOn(phones.anna, strip))
  await phones.anna.use(() =>
    hub.getState().saveLightGroup({ name: 'All', areaId: null, homeVisible: true, memberIds }),
  )
  for (const name of names) await phones[name].visit()
  return garden
}

/**
 * Takes at least 32 simulated seconds: two to hear the controller, thirty after adding it. Gives
 * the id under which this phone's hub keeps it, which differs in kind from the peripheral id it is
 * found by.
 */
export async function addController(phone: Phone, { id }: SimulatedIrrigationController): Promise<string> {
  const { hub } = phone.app
  await phone.use(() => hub.getState().startScan())
  await time.pass(2 * second)
  const peripheral = hub.getState().discovered.find(({ peripheralId }) => peripheralId === id)
  if (!peripheral) throw new Error('the controller is not heard')
  const added = await phone.use(() =>
    hub.getState().addDevice({ name: '', areaId: null, homeVisible: true, peripheral }),
  )
  // Android lets nobody listen again so soon.
  await time.pass(30 * second)
  return added.id
}

export const stripIdOn = ({ app }: Phone, { deviceId }: { deviceId: string }) =>
  app.hub.getState().devices.find(({ cloudDeviceId }) => cloudDeviceId === deviceId)?.id ?? ''

/** What somebody has pressed; `told` and `ms` are null until the end is told and the device has obeyed. */
export type Press = {
  phone: Phone
  id: string
  at: number
  /**
   * Whether no other phone held a link to the device at the moment of pressing. Later links don't
   * change it.
   */
  isFree: boolean
  ms: number | null
  told: string | null
}

type Order = { id: string; send(): Promise<{ status: string; errorMessage?: string }>; hasObeyed(): boolean }

/**
 * Returns at once and fills in `told` and `ms` later, so the caller must let time pass before
 * reading them.
 */
export function press(phone: Phone, phones: readonly Phone[], { id, send, hasObeyed }: Order): Press {
  const isFree = phones.every((other) => other === phone || !other.radio.connectedIds.includes(id))
  const press: Press = { phone, id, at: time.now, isFree, ms: null, told: null }
  phone.begin(async () => {
    // A rejection becomes a status too, so `told` is set whether the order ends well or throws.
    const end = await send().catch(({ message }: Error) => ({ status: message, errorMessage: '' }))
    press.told = [end.status, end.errorMessage].join(' ').trim()
  })
  const watch = () => {
    // Asks the device every 50 ms, so `ms` may be that much too long. After 60 seconds it gives up
    // and `ms` stays null.
    if (hasObeyed()) press.ms = time.now - press.at
    else if (time.now - press.at < 60 * second) setTimeout(watch, 50)
  }
  outside(watch)
  return press
}

export function tap(
  phone: Phone,
  { phones }: FarGarden,
  { strip, deviceId }: FarGarden['strips'][number],
): Press {
  // Fixed when tapped: a second tap before the strip obeys asks for the same state. The strip
  // reaching it through another phone counts as obeyed too.
  const on = !strip.state.isOn
  const target = { deviceId: stripIdOn(phone, { deviceId }) }
  return press(phone, Object.values(phones), {
    id: strip.id,
    send: () => phone.app.hub.getState().execute(target, 'light.power.set', { on }),
    hasObeyed: () => strip.state.isOn === on,
  })
}

/** Opens the device's page. Gives the function that leaves it. */
export function lookAt(phone: Phone, deviceId: string): () => void {
  const { needLink, connectDevice } = phone.app.hub.getState()
  // The need is registered before the connecting starts, and what it returns is kept for leaving.
  const leave = phone.live(() => needLink(deviceId))
  phone.begin(() => connectDevice(deviceId))
  return () => phone.live(leave)
}
