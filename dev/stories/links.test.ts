// Everybody in a garden without Wi-Fi gets what they press, and nobody keeps a device from the others.

import { expect, test } from 'vitest'
import type { SimulatedIrrigationController } from '../../src/simulator/irrigation-controller/irrigation-controller'
import {
  addController,
  type FarGarden,
  inFarGardens,
  lookAt,
  names,
  type Press,
  press,
  stripIdOn,
  tap,
} from './far-garden'
import type { Phone } from './phone'
import { time } from './simulated-time'

const second = 1_000

/** Gives how long it takes until all strips have obeyed; null where some don't. */
async function pressGroup(phone: Phone, strips: FarGarden['strips'], on: boolean): Promise<number | null> {
  // The press is begun without waiting for it, so the loop below can let time pass meanwhile. The
  // strips' own state decides the result, not what the command answers. Strips that are already as
  // wished give 0.
  const { hub } = phone.app
  const at = time.now
  phone.begin(async () => {
    const [group] = hub.getState().lightGroups
    await hub.getState().executeLightGroupPower(group?.id ?? '', on)
  })
  // Looking every 100 ms makes the result coarse: strips that obey after 1,230 ms count as 1,300.
  // After 30 s without all of them it gives up.
  while (time.now - at < 30 * second) {
    if (strips.every(({ strip }) => strip.state.isOn === on)) return time.now - at
    await time.pass(100)
  }
  return null
}

async function openWater(phone: Phone, deviceId: string) {
  // Half an hour is longer than the two group presses can take with their pauses, about 66 s at
  // most, so the water still runs when the links are looked at.
  const water = { zone: 1, durationSeconds: 1_800 }
  const target = { deviceId, endpointId: 'zone:1' }
  const { status } = await phone.use(() =>
    phone.app.hub.getState().execute(target, 'irrigation.zone.open', water),
  )
  expect(status).toBe('confirmed')
}

async function playMusic(phone: Phone, strip: FarGarden['strips'][number]) {
  const music = { enabled: true, sensitivity: 50, intensity: 50, source: 'controller-microphone' } as const
  const target = { deviceId: stripIdOn(phone, strip) }
  const { status } = await phone.use(() =>
    phone.app.hub.getState().execute(target, 'light.music.configure', music),
  )
  expect(status).toBe('confirmed')
}

test.each(['anna', 'bert'] as const)(
  'all strips obey %s, whatever waters and plays by itself, and then a controller is there for its page',
  { timeout: 3_600_000 },
  async (name) => {
    const times = await inFarGardens(5, async ({ phones, strips, controllers }) => {
      const phone = phones[name]
      const ids: string[] = []
      // One after the other, which keeps the ids in the order of the controllers: the first id
      // must belong to the first controller for the page and the last check below.
      for (const controller of controllers) ids.push(await addController(phone, controller))
      for (const id of ids) await openWater(phone, id)
      if (strips[0]) await playMusic(phone, strips[0])
      expect(phone.radio.connectedIds).toHaveLength(3)
      const switchedOn = await pressGroup(phone, strips, true)
      await time.pass(3 * second)
      // Planned before the press, so that the page opens while the strips are still being
      // switched. If they obey after 400 ms, it opens during the pause instead and has 2.4 s left
      // to get its controller.
      setTimeout(() => lookAt(phone, ids[0] ?? ''), second)
      const switchedOff = await pressGroup(phone, strips, false)
      await time.pass(3 * second)
      expect(phone.radio.connectedIds).toContain(controllers[0]?.id)
      return [switchedOn, switchedOff]
    })
    // Null needs its own test, as it compares like 0 and would pass for quick.
    expect(times.flat().filter((ms) => ms === null || ms > 12 * second)).toEqual([])
  },
)

test('strips that are tapped one after the other obey soon', { timeout: 3_600_000 }, async () => {
  const presses = await inFarGardens(5, async (garden) => {
    const presses: Press[] = []
    for (const strip of garden.strips) {
      // Not awaited: the next strip is tapped a second later, whether or not this one has obeyed.
      // The times are read only after the last pause, which leaves even the last tap 11 s, well
      // over the limit of 4 s.
      presses.push(tap(garden.phones.anna, garden, strip))
      await time.pass(second)
    }
    await time.pass(10 * second)
    return presses
  })
  expect(presses.flat().filter(({ ms }) => ms === null || ms > 4 * second)).toEqual([])
})

test('a page that was left keeps no other strip waiting', { timeout: 3_600_000 }, async () => {
  const taps = await inFarGardens(3, async (garden) => {
    const { phones, strips } = garden
    const [away, near] = strips as [FarGarden['strips'][number], FarGarden['strips'][number]]
    const { anna } = phones
    // The phone knows it from before.
    tap(anna, garden, away)
    await time.pass(10 * second)
    // Out of reach before its page opens, so the phone is trying in vain when the page is left. No
    // time passes between leaving and the next tap, which therefore meets whatever the page has
    // left behind.
    anna.carry(away.strip, false)
    const leave = lookAt(anna, stripIdOn(anna, away))
    await time.pass(second)
    leave()
    const pressed = tap(anna, garden, near)
    await time.pass(30 * second)
    return pressed.ms
  })
  expect(taps.filter((ms) => ms === null || ms > 2 * second)).toEqual([])
})

test('a phone that is put away leaves a strip to others that joins the Wi-Fi', {
  timeout: 3_600_000,
}, async () => {
  const taps = await inFarGardens(2, async (garden) => {
    const { anna, bert } = garden.phones
    const [strip] = garden.strips as [FarGarden['strips'][number]]
    const deviceId = stripIdOn(anna, strip)
    // The page is never left, so it is still open when the phone goes to sleep.
    lookAt(anna, deviceId)
    await time.pass(5 * second)
    const network = { ssid: 'Home', password: 'secret123', hidden: false }
    const { execute } = anna.app.hub.getState()
    const { status } = await anna.use(() =>
      execute({ deviceId }, 'light.wifi.provisioning.configure', network),
    )
    expect(status).toBe('confirmed')
    anna.sleep()
    await time.pass(300 * second)
    const pressed = tap(bert, garden, strip)
    await time.pass(30 * second)
    return pressed.told
  })
  expect(taps).toEqual(['confirmed', 'confirmed'])
})

test('whoever comes nearer after a press in vain presses again at once', { timeout: 3_600_000 }, async () => {
  const times = await inFarGardens(3, async ({ phones: { carl }, strips }) => {
    for (const { strip } of strips) carl.carry(strip, false)
    // Null only says that not all strips obeyed within 30 s. That wait also leaves the failed
    // attempts behind which the second press must not suffer from.
    expect(await pressGroup(carl, strips, true)).toBeNull()
    for (const { strip } of strips) carl.carry(strip, true)
    await carl.visit()
    return pressGroup(carl, strips, true)
  })
  expect(times.filter((ms) => ms === null || ms > 12 * second)).toEqual([])
})

test('three people share the garden for an evening', { timeout: 3_600_000 }, async () => {
  const evenings = await inFarGardens(10, async (garden, random) => {
    const { phones, strips, devices } = garden
    const controller = garden.controllers[0] as SimulatedIrrigationController
    const gardeners = [phones.anna, phones.bert]
    const controllerIds = new Map<Phone, string>()
    for (const phone of gardeners) controllerIds.set(phone, await addController(phone, controller))

    const presses: Press[] = []
    let page: { phone: Phone; leave(): void } | null = null
    // Whether a phone has a reason to be linked: its open page, running water, whoever opened it,
    // or a press of its own. A press counts until its answer, but for at least a second: answered
    // after 400 ms it counts until 1,000, answered after 3 s until then.
    const isNeeded = (phone: Phone, id: string) =>
      (id === controller.id && (page?.phone === phone || controller.openSiteMask > 0)) ||
      presses.some(
        (press) =>
          press.phone === phone && press.id === id && (press.told === null || time.now - press.at <= second),
      )
    const lastNeeded = new Map<string, number>()
    const keptTooLong: string[] = []
    async function pass(seconds: number) {
      for (let passed = 0; passed < seconds; passed++) {
        await time.pass(second)
        for (const phone of Object.values(phones)) {
          for (const { id } of devices) {
            const link = `${phone.host} ${id}`
            const isLinked = phone.radio.connectedIds.includes(id)
            // The clock stands still only while a link exists without need; a need or a lost link
            // sets it to now. Last needed at 40 s, a link is still fine at 50 s and is noted at 51
            // s, then again every second.
            const neededAt = isLinked && !isNeeded(phone, id) ? (lastNeeded.get(link) ?? time.now) : time.now
            lastNeeded.set(link, neededAt)
            if (time.now - neededAt > 10 * second) keptTooLong.push(link)
          }
        }
      }
    }

    function turnWater(phone: Phone) {
      const deviceId = controllerIds.get(phone) ?? ''
      // Kept from before the press, so that sending and checking go by the same state: the press
      // has worked once the water is the opposite of this.
      const isOpen = controller.openSiteMask > 0
      const target = { deviceId, endpointId: 'zone:1' }
      const { execute } = phone.app.hub.getState()
      return press(phone, Object.values(phones), {
        id: controller.id,
        send: () =>
          isOpen
            ? execute(target, 'irrigation.zone.close', { zone: 1 })
            : execute(target, 'irrigation.zone.open', { zone: 1, durationSeconds: 1_800 }),
        hasObeyed: () => controller.openSiteMask > 0 !== isOpen,
      })
    }

    for (let count = 0; count < 60; count++) {
      const gardener = random.oneOf(gardeners)
      // Eight of ten ideas are taps. An open page is left half of the time and otherwise turns any
      // idea into a tap, so there is never a second page.
      const idea = random.oneOf(['look', 'water', ...Array<'tap'>(8).fill('tap')] as const)
      if (page && random.chance(0.5)) {
        page.leave()
        page = null
      } else if (idea === 'tap' || page) {
        presses.push(tap(phones[random.oneOf(names)], garden, random.oneOf(strips)))
      } else if (idea === 'water') {
        // Whoever lets it run has the controller.
        const waterer = gardeners.find(({ radio }) => radio.connectedIds.includes(controller.id))
        presses.push(turnWater(waterer ?? gardener))
      } else {
        page = { phone: gardener, leave: lookAt(gardener, controllerIds.get(gardener) ?? '') }
      }
      await pass(random.oneOf([1, 2, 5, 20]))
    }
    page?.leave()
    // Without this the page would still count as a need, and the last 30 s could not show that its
    // link is given up.
    page = null
    await pass(30)
    return { presses, keptTooLong }
  })
  expect(evenings.flatMap(({ keptTooLong }) => keptTooLong)).toEqual([])
  const presses = evenings.flatMap(({ presses }) => presses)
  // A press without any answer counts as refused too.
  const refused = presses.filter(({ told }) => told !== 'confirmed' && told !== 'wish_outdated')
  expect(refused.length / presses.length).toBeLessThan(0.03)
  /** Of a device that nobody else has. */
  const limitMs = ({ phone, at }: Press) => {
    // The press finds itself here, so more than one means another by the same phone within 5 s. Of
    // taps at 0 s and 3 s, the first gets 2 s and the second 4 s.
    const lately = presses.filter(
      (other) => other.phone === phone && other.at <= at && at - other.at < 5 * second,
    )
    return lately.length > 1 ? 4 * second : 2 * second
  }
  // Now and then somebody else's strip, which Android tries to reach, keeps the next one waiting.
  const slow = presses.filter((press) => press.isFree && (press.ms === null || press.ms > limitMs(press)))
  // The share is of all presses, not just of those on free devices.
  expect(slow.length / presses.length).toBeLessThan(0.01)
})
