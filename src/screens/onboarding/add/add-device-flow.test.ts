import { beforeEach, expect, test, vi } from 'vitest'
import type { CorvaneClient } from '../../../cloud'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { createAddDeviceFlow } from './add-device-flow'

beforeEach(() => {
  // A timer of 16 ms takes the place of a drawn frame, so that waiting for one ends without a
  // display.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 16))
})

/** The screen with everything that it says and opens, and the request ids that the cloud gets. */
async function openScreen(who?: 'owner' | 'member') {
  const garden = await hubGarden(who)
  const app = await garden.openApp()
  const said: string[] = []
  /** Of what was said, as long as it's on the screen. */
  let shown: string | null = null
  // `said` keeps every text in order, while `shown` has just the latest until `clearToast` empties
  // it. A test can thus tell what was once said from what is still visible.
  const say = (text: string) => {
    said.push(text)
    shown = text
  }
  const opened: string[] = []
  const requestIds: string[] = []
  // The flow gets this same array, so a test can still add areas after the screen is open.
  const areas: { id: string }[] = []
  const { lightStripOnboarding } = garden.client.devices
  const noting =
    <Request extends { requestId: string }, Answer>(call: (request: Request) => Promise<Answer>) =>
    (request: Request) => {
      // Noted before the call goes out, so that a request that fails or loses its answer is listed
      // too.
      requestIds.push(request.requestId)
      return call(request)
    }
  const cloud = {
    devices: {
      ...garden.client.devices,
      lightStripOnboarding: {
        ...lightStripOnboarding,
        lookupByMac: noting(lightStripOnboarding.lookupByMac),
        bind: noting(lightStripOnboarding.bind),
      },
    },
  } as CorvaneClient

  const flow = createAddDeviceFlow({
    hub: app.get,
    activeYard: () => garden.yard,
    cloud: () => cloud,
    notify: say,
    clearToast: () => {
      shown = null
    },
    // The "! " marks an error, which tells it from an ordinary notice in the same list.
    reportError: (_, options) => say(`! ${options?.message ?? options?.fallbackMessage}`),
    keepWatch: () => () => true,
    openIrrigationDevice: () => opened.push('irrigation'),
    openLight: () => opened.push('light'),
    areas: () => areas,
  })
  return {
    ...garden,
    flow,
    state: flow.store.getState,
    said,
    shown: () => shown,
    opened,
    requestIds,
    areas,
    devices: () => app.get().devices,
    // The flow wants the peripheral id under which the radio finds a device, not the device's own
    // id, hence the search first.
    async choose(device: { id: string }) {
      const { peripheralId } = await app.find(device)
      await finished(flow.choose(peripheralId))
    },
  }
}

test('a strip is found in the cloud, bound with one request although an answer was lost, and opened', async () => {
  const { flow, state, strip, choose, switches, requestIds, said, shown, opened } = await openScreen()
  await choose(strip)
  await finished(flow.confirmAdd())
  expect(state().step).toMatchObject({ stage: 'cloud-confirm', candidate: { displayName: 'LS-60' } })

  // With its answer lost, the app can't know whether the binding took place. The step therefore
  // stays at `cloud-confirm`, ready for a second try.
  switches.faults.set('light-device-bind-v1', 'answer-lost')
  await finished(flow.confirmCloudBinding())
  expect(state()).toMatchObject({ adding: false, step: { stage: 'cloud-confirm' } })
  expect(said).toEqual([expect.stringContaining('!')])
  switches.faults.clear()
  await finished(flow.confirmCloudBinding())
  // The retry has to repeat the first bind's id, so that both count as one request. The lookup has
  // an id of its own.
  const [lookup, firstBind, secondBind] = requestIds
  expect(secondBind).toBe(firstBind)
  expect(firstBind).not.toBe(lookup)

  expect(state()).toMatchObject({ step: { stage: 'wifi' }, wifiBusy: true })
  // The error from the first try is still in `said`, but no longer on the screen.
  expect(shown()).toBeNull()
  expect(flow.requestClose()).toBe(false)
  expect(opened).toEqual([])
  // `requestClose` answers false both times, for different reasons: while Wi-Fi is busy nothing
  // opens, but afterwards the call itself leads on to the strip's screen.
  flow.store.setState({ wifiBusy: false })
  expect(flow.requestClose()).toBe(false)
  await vi.waitFor(() => expect(opened).toEqual(['light']))
  expect(said.at(-1)).toBe('Garden strip was added. You can connect Wi-Fi later in settings')
})

test.each([true, false])(
  'a strip whose area somebody else has deleted joins the garden without one, known here: %s',
  async (isKnown) => {
    const { flow, strip, choose, areas, backend, devices, said } = await openScreen()
    const [patio] = backend.world.areas.splice(0, 1)
    if (!patio) throw new Error('the garden has no areas')
    // `isKnown` is about the deletion: if it isn't known here, the flow's list still has the area
    // that the cloud has lost. Either way the strip ends up with `areaId` null, and nobody is told
    // of an error.
    if (!isKnown) areas.push(patio)
    await choose(strip)
    flow.store.setState({ areaId: patio.id })
    await finished(flow.confirmAdd())
    await finished(flow.confirmCloudBinding())
    expect(devices()).toContainEqual(expect.objectContaining({ displayName: 'Garden strip', areaId: null }))
    expect(said).toEqual([])
  },
)

const addedOutOfReach = "Garden strip was added, but couldn't be reached over Bluetooth. Go closer to it."

test('a strip that falls silent once it is bound is in the garden, and its screen opens', async () => {
  const { flow, state, strip, radio, choose, said, opened, devices } = await openScreen()
  await choose(strip)
  flow.store.setState({ homeVisible: false })
  await finished(flow.confirmAdd())
  // Gone after the lookup but before the binding. The strip is added all the same, with the chosen
  // `homeVisible`, and the flow closes with a single notice.
  radio.remove(strip.id)
  await finished(flow.confirmCloudBinding())
  expect([said, opened, state().isOpen]).toEqual([[addedOutOfReach], ['light'], false])
  expect(devices()).toContainEqual(
    expect.objectContaining({ displayName: 'Garden strip', homeVisible: false }),
  )

  // Back in reach, the strip is turned away as soon as it is chosen, because the garden already
  // has it.
  radio.add(strip)
  await choose(strip)
  expect(said.at(-1)).toBe('This device is already added')
})

test('whoever has walked away from the strip gets to its screen all the same', async () => {
  const { flow, strip, radio, choose, said, opened } = await openScreen()
  await choose(strip)
  await finished(flow.confirmAdd())
  await finished(flow.confirmCloudBinding())
  flow.store.setState({ wifiBusy: false })
  radio.remove(strip.id)

  // The strip is already bound at this step, so its silence changes the notice but doesn't keep
  // its screen from opening.
  await finished(flow.skipWifi())
  expect([said, opened]).toEqual([[addedOutOfReach], ['light']])
  await finished(flow.finishWifi())
  expect(said.at(-1)).toBe('Garden strip was added and connected to Wi-Fi')
})

test('a wrong PIN is told at its field, and the right one adds the controller', async () => {
  const { flow, state, controller, choose, said, opened } = await openScreen()
  controller.state.pin = '2468'
  await choose(controller)
  // Only two digits are left of "1 2", so the complaint is about the length.
  flow.typePin('1 2')
  await finished(flow.confirmAdd())
  expect(state().pinError).toBe('The device PIN must be exactly 4 digits.')

  // The letter is dropped and the remaining 11119 is cut to four digits, 1111. Typing also clears
  // the earlier error.
  flow.typePin('1x1119')
  expect(state()).toMatchObject({ pin: '1111', pinError: null })
  await finished(flow.confirmAdd())
  expect(state().pinError).toBe('Wrong PIN')
  // A wrong PIN appears at its field only, never as a notice.
  expect(said).toEqual([])

  flow.typePin('2468')
  await finished(flow.confirmAdd())
  expect(opened).toEqual(['irrigation'])
})

test('only the owner binds, and a given-up lookup is forgotten', async () => {
  const member = await openScreen('member')
  await member.choose(member.strip)
  await finished(member.flow.confirmAdd())
  expect(member.state().step.stage).toBe('details')
  // The member is stopped before the lookup, so the cloud gets no request at all.
  expect(member.requestIds).toEqual([])
  expect(member.said).toEqual([expect.stringContaining('Switch to the garden owner account')])

  const owner = await openScreen()
  owner.switches.faults.set('light-device-lookup-v1', 'unavailable')
  await owner.choose(owner.strip)
  await finished(owner.flow.confirmAdd())
  await finished(owner.flow.confirmAdd())
  expect(owner.flow.requestClose()).toBe(true)
  await finished(owner.flow.cancelAdd())
  await owner.choose(owner.strip)
  await finished(owner.flow.confirmAdd())
  // All three are ids of lookups. Trying again within one attempt repeats the id, whereas
  // `cancelAdd` drops it, so that the next attempt starts with a new one.
  const [first, again, afterwards] = owner.requestIds
  expect(again).toBe(first)
  expect(afterwards).not.toBe(first)
})
