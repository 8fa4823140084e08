/*
 * Tests the scan flow against a simulated garden and cloud, and the serial number lookup on its
 * own. openScanner wires a flow to the simulation and records what it would say and open. The
 * tests then act as the camera, the keyboard or the app going away, by calling readCode,
 * typeSerial, bind or watch in a chosen order. Several leave a promise pending on purpose, since
 * the point is what happens when something else comes in between.
 */
import { expect, test, vi } from 'vitest'
import { CorvaneError } from '../../../cloud'
import { finished, hubGarden, stripToBind } from '../../../simulator/hub-garden.fixture'
import type { CorvaneState } from '../../../state/account'
import { lookupDeviceBySerialNumber } from './lookup-device'
import { createScanFlow } from './scan-flow'

const stripLabel = 'SN: STRIP-0002'

async function openScanner() {
  const garden = await hubGarden()
  const { get: hub } = await garden.openApp()
  const { client, accountId, yard } = garden
  const { controllers, controllerOnboarding } = client
  const account = {
    accountId,
    activeYard: yard,
    areas: [],
    refresh: async () => {},
  } as unknown as CorvaneState
  // Plain notices and errors share this list in the order they came; errors start with "! ".
  const said: string[] = []
  const opened: string[] = []
  // The spies pass calls on to the simulated cloud with the yard added, so tests can count
  // requests and still get real answers.
  const lookUp = vi.fn((serialNumber: string, requestId: string) =>
    controllers.lookupBySerialNumber({ yardId: yard.id, serialNumber, requestId }),
  )
  const bind = vi.fn((request: Parameters<typeof controllerOnboarding.bind>[0]) =>
    controllerOnboarding.bind({ ...request, yardId: yard.id }),
  )
  const flow = createScanFlow({
    account: () => account,
    hub,
    controllers: () => ({
      lookupBySerialNumber: lookUp,
      bind: bind as never,
      refresh: async () => {},
      refreshDetail: async () => {},
    }),
    cloud: () => client,
    notify: (text) => said.push(text),
    clearToast: () => {},
    reportError: (error) => said.push(`! ${error instanceof Error && error.message}`),
    openController: () => opened.push('controller'),
    openLight: () => opened.push('light'),
    openDeviceList: () => opened.push('devices'),
  })
  flow.watch(true)

  // Resolves at the next change that has lookingUp false. It doesn't look at the present state, so
  // it has to be called while a lookup is under way, as hold does.
  const lookupEnded = () =>
    new Promise<void>((resolve) => {
      const stop = flow.store.subscribe(({ lookingUp }) => {
        if (lookingUp) return
        stop()
        resolve()
      })
    })
  /** The camera reads ten codes a second. */
  async function hold(text: string, ms: number) {
    // Holding a code for 3,000 ms makes 30 reads. A lookup that is still open after its 100 ms is
    // waited for, so the reads that follow meet its outcome.
    for (let time = 0; time < ms; time += 100) {
      flow.readCode(text)
      await vi.advanceTimersByTimeAsync(100)
      if (flow.store.getState().lookingUp) await finished(lookupEnded())
    }
  }
  return { ...garden, account, hub, flow, state: flow.store.getState, hold, lookUp, bind, said, opened }
}

test('a code in sight is looked up once, also when no device has it', async () => {
  const { flow, state, hold, lookUp, said } = await openScanner()
  // Thirty reads of a foreign code lead to one hint, not thirty.
  await hold('https://other-maker.example/qr?model=7', 3_000)
  expect(said).toEqual(['Scan a device QR code or enter the device SN manually below.'])

  await hold('SN: NOBODY-1', 5_000)
  expect(said.slice(1)).toEqual(['! device_not_found'])
  // Two seconds out of sight are enough for the same code to count as new. That makes the second
  // lookup, while the 50 reads before made just one.
  await vi.advanceTimersByTimeAsync(2_000)
  await hold('SN: NOBODY-1', 1_000)
  expect(lookUp).toHaveBeenCalledTimes(2)

  await hold(stripLabel, 3_000)
  expect(lookUp).toHaveBeenCalledTimes(3)
  expect(state()).toMatchObject({
    serialText: 'STRIP-0002',
    lookingUp: false,
    candidate: { kind: 'light-strip', macAddress: 'd4:c1:38:f0:1b:2e' },
  })

  // With false the code still in sight isn't offered again; with true, the choice to scan again,
  // the very same code brings the candidate back.
  flow.giveUpCandidate(false)
  await hold(stripLabel, 1_000)
  expect(state().candidate).toBeNull()
  flow.giveUpCandidate(true)
  await hold(stripLabel, 1_000)
  expect(state().candidate).not.toBeNull()
})

test('a strip that was bound while the app was away still gets its setup', async () => {
  const { hub, flow, state, hold, opened, said } = await openScanner()
  await hold(stripLabel, 1_000)
  const binding = flow.bind()
  // The binding is still open here, so its answer arrives while nobody watches. The handoff must
  // be there once the screen is watched again.
  flow.watch(false)
  await finished(binding)
  flow.watch(true)
  const { handoff } = state()
  expect(handoff).toMatchObject({ name: 'LS-60' })
  if (!handoff) return

  // Two calls share one promise, so connecting twice doesn't start a second attempt.
  const [first, second] = [handoff.connect(), handoff.connect()]
  expect(second).toBe(first)
  await finished(first)
  // Once it was connected, the phone keeps the model that it had then.
  expect(hub().devices.find(({ id }) => id === handoff.localDeviceId)).toMatchObject({ model: 'LS-60' })
  // The second completion has to change nothing: one screen is opened and one notice given.
  flow.completeHandoff(handoff, 'skipped')
  flow.completeHandoff(handoff, 'skipped')
  expect(opened).toEqual(['light'])
  expect(said).toEqual(['LS-60 was added. You can connect Wi-Fi later in settings'])
})

test.each([
  {
    answer: { deviceId: 'box', name: 'Terrace' },
    said: ['Terrace was added to this garden'],
    opened: ['controller'],
  },
  { answer: new Error('lost'), said: ['! lost'], opened: [] },
])(
  'what became of a controller that was bound while the app was away is told',
  async ({ answer, ...told }) => {
    const { flow, bind, said, opened } = await openScanner()
    flow.typeSerial('BOX-0002')
    await finished(flow.submitSerial())
    // The answer is set before bind is called and arrives after watch(false). Both success and
    // failure have to be told on return.
    if (answer instanceof Error) bind.mockRejectedValue(answer)
    else bind.mockResolvedValue(answer as never)
    const binding = flow.bind()
    flow.watch(false)
    await finished(binding)
    flow.watch(true)
    expect({ said, opened }).toEqual(told)
  },
)

test('the code of a device that is in the garden already offers nothing', async () => {
  const { client, flow, state, hold, hub, said } = await openScanner()
  // The strip is bound past the flow, and the refresh brings it into the hub, which is how the
  // flow can know it. The controller looked up afterwards shows that the refusal doesn't block
  // other devices.
  await finished(client.devices.lightStripOnboarding.bind(stripToBind()))
  await finished(hub().refreshDevices())
  await hold(stripLabel, 1_000)
  expect(state().candidate).toBeNull()
  expect(said).toEqual(['This device is already added'])
  flow.typeSerial('BOX-0002')
  await finished(flow.submitSerial())
  expect(state().candidate).not.toBeNull()
})

test('another garden drops what was looked up for the first one', async () => {
  const { flow, state, account, lookUp, said } = await openScanner()
  flow.readCode(stripLabel)
  // Changes the garden while the lookup is open. Calling watch again is what the screen does when
  // its workspace changes.
  Object.assign(account, { activeYard: { ...account.activeYard, id: 'another' } })
  flow.watch(true)
  // Waits until the old lookups have answered. Checked earlier, the state would be empty even if a
  // late answer could still fill it.
  await finished(Promise.allSettled(lookUp.mock.results.map(({ value }) => value)))
  await vi.advanceTimersByTimeAsync(1_000)
  expect(state()).toMatchObject({ candidate: null, lookingUp: false })
  expect(said).toEqual([])
})

// The camera may read a code under the hands of somebody who types the number, or closes the last device's sheet.
test('typing ends a lookup, and so does a sheet that is closed', async () => {
  const { flow, state, lookUp } = await openScanner()
  flow.readCode(stripLabel)
  flow.giveUpCandidate(false)
  expect(state().lookingUp).toBe(false)
  await vi.advanceTimersByTimeAsync(3_000)
  flow.readCode(stripLabel)
  flow.typeSerial('BOX-000')
  // Lets the strip's answer come in after the typing, when it could overwrite the new text. The
  // controller's candidate at the end shows that it didn't.
  await finished(Promise.allSettled(lookUp.mock.results.map(({ value }) => value)))
  flow.typeSerial('BOX-0002')
  await finished(flow.submitSerial())
  expect(state()).toMatchObject({
    serialText: 'BOX-0002',
    lookingUp: false,
    candidate: { thingId: expect.any(String) },
  })
})

test('a binding that failed is repeated with its request, unless something else was typed', async () => {
  const { flow, bind, said, opened } = await openScanner()
  flow.typeSerial('BOX-0002')
  await finished(flow.submitSerial())
  const requestIds = () => bind.mock.calls.map(([{ requestId }]) => requestId)
  bind.mockRejectedValue(new Error('lost'))
  // 'Terrace' and 'Terrace ' are the same request once trimmed, so the retry keeps its id and the
  // cloud can recognise it. 'Pond' is a different request and gets a new one.
  for (const name of ['Terrace', 'Terrace ', 'Pond']) {
    flow.store.setState({ name })
    // The second bind begins while the first is open and sends nothing: six calls make three
    // requests.
    await Promise.all([finished(flow.bind()), flow.bind()])
  }
  const [first, second, third] = requestIds()
  expect(requestIds()).toHaveLength(3)
  expect(second).toBe(first)
  expect(third).not.toBe(first)
  expect(said).toEqual(['! lost', '! lost', '! lost'])

  bind.mockRestore()
  bind.mockResolvedValue({ deviceId: 'box', name: 'Pond' } as never)
  await finished(flow.bind())
  expect(opened).toEqual(['controller'])
  expect(said.at(-1)).toBe('Pond was added to this garden')
})

test('a strip that was bound without an answer takes the name of the next try', async () => {
  const { flow, state, hold, hub, said, switches } = await openScanner()
  await hold(stripLabel, 1_000)
  // The simulated cloud carries out the binding but its answer is lost, so the flow sees a failure
  // although the strip is already bound.
  switches.faults.set('light-device-bind-v1', 'answer-lost')
  await finished(flow.bind())
  switches.faults.clear()
  flow.store.setState({ name: 'Pond' })
  await finished(flow.bind())
  expect(said).toEqual([expect.stringContaining('!')])
  expect(state().handoff).toMatchObject({ name: 'Pond' })
  // The refresh reads the garden anew, which shows that the name reached the cloud and not just
  // the handoff.
  await finished(hub().refreshDevices())
  expect(hub().devices.map(({ displayName }) => displayName)).toContain('Pond')
})

/**
 * Without an argument the error has no server code, and the lookup then passes it on as a failure
 * with the message 'none'.
 */
const missing = (serverCode?: string) => new CorvaneError('not_found', 'none', { serverCode })
const strip = { thingId: 'strip' }
const box = { thingId: 'box', kind: 'multi-channel-controller', name: 'Box' }

test.each([
  { strip: missing('not_found'), controller: missing('device_not_found'), outcome: 'device_not_found' },
  { strip, controller: missing('not_found'), outcome: 'light-strip' },
  { strip: missing('not_found'), controller: box, outcome: 'multi-channel-controller' },
  { strip, controller: box, outcome: 'device_identity_ambiguous' },
  { strip: new Error('offline'), controller: box, outcome: 'offline' },
  { strip: missing(), controller: missing('not_found'), outcome: 'none' },
  { strip: new Error('offline'), controller: new Error('refused'), outcome: 'offline' },
  {
    strip: missing('not_found'),
    controller: { ...box, kind: 'tw-light' },
    outcome: 'device_product_mismatch',
  },
])('two answers make $outcome', async ({ strip, controller, outcome }) => {
  // Errors from the table are thrown and other values returned, so a row can describe either
  // answer in one field.
  const answer = (value: unknown) => async () => {
    if (value instanceof Error) throw value
    return value as never
  }
  const lookup = lookupDeviceBySerialNumber({
    lookupLightStrip: answer(strip),
    lookupController: answer(controller),
  })
  // A found device is reduced to its kind and a failure to its message, which lets one column of
  // the table hold both.
  expect(
    await lookup.then(
      ({ kind }) => kind,
      ({ message }) => message,
    ),
  ).toBe(outcome)
})
