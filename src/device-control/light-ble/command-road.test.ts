/*
 * Sends device actions to a simulated strip and checks each outcome from two sides: the receipt
 * that the sender gets and the state that the strip ends up in. A table covers single actions, two
 * tests follow exchanges that take several steps, and the last group breaks the link at chosen
 * moments. That group registers a cloud route which confirms whatever it is given, so the route
 * named in a receipt tells whether a command was handed over. Time is faked, which lets waits be
 * measured to the millisecond.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { OrvoBleOpcode, OrvoBleStatus } from '../../light-protocol'
import type { SimulatedLightStripOptions } from '../../simulator/light-strip/light-strip'
import { stripGarden } from '../../simulator/strip-garden.fixture'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const red = { red: 255, green: 0, blue: 0 }
const still = { kind: 'static', ranges: [] } as const

/**
 * Just segment 3 is assigned, so a strip that shows this design has its first range starting at 3.
 */
const design = {
  segments: {
    schemaVersion: 1,
    kind: 'segment',
    segmentCount: 50,
    assignments: [{ index: 3, rgb: [0, 0, 255], relativeBrightness: 255 }],
  },
}

describe('over Bluetooth', () => {
  // Each row holds the action, its parameters, what the strip must show, what the receipt must
  // observe and the state the strip starts in. Values change units on the way: 50 percent of 254
  // is level 127, blue at 240 of 360 degrees becomes hue 169, and 4000 kelvin is 1,000,000 / 4000
  // = 250 mireds. Segment ends are inclusive, so 2 to 4 makes a count of 3. The rows that expect
  // no show start with one, or they would pass without the command doing anything.
  test.each<[string, object, strip: object, observed?: object, start?: SimulatedLightStripOptions['state']]>([
    ['light.power.set', { on: true }, { isOn: true }, { power: true, brightness: 100 }],
    ['light.brightness.set', { brightness: 50 }, { level: 127 }, { brightness: 50 }],
    ['light.color.setGlobal', { color: { red: 0, green: 0, blue: 255 } }, { hue: 169, saturation: 254 }],
    ['light.color.setTemperature', { kelvin: 4000, brightnessPercent: 50 }, { mireds: 250 }],
    [
      'light.color.paintSegments',
      { topologyRevision: 1, assignments: [{ start: 2, end: 4, color: red }] },
      { show: { kind: 'static', ranges: [{ start: 2, count: 3 }] } },
    ],
    [
      'light.scene.apply',
      { sceneId: 204 },
      { show: { recipe: { units: [{ effect: 'fire', direction: 'forward' }] } } },
    ],
    [
      'light.scene.parameters.set',
      { sceneId: 206, speed: 12, direction: 'reverse', colors: [red] },
      { show: { recipe: { units: [{ speed: 12, direction: 'reverse', colors: [{ value1: 0 }] }] } } },
    ],
    ['light.effect.stop', {}, { show: null }, undefined, { show: still }],
    [
      'light.effect.applyDesign',
      { design: design.segments },
      { isOn: true, show: { ranges: [{ start: 3 }] } },
    ],
    [
      'light.music.configure',
      { enabled: true, sensitivity: 60, intensity: 70, source: 'phone-microphone' },
      { show: { recipe: { units: [{ effect: 'music', sensitivity: 60, inputSource: 'phone' }] } } },
    ],
    ['light.music.configure', {}, { show: null }, undefined, { show: still }],
  ])('%s: %j', async (action, parameters, expected, observed = {}, state = {}) => {
    const { send, strip } = await stripGarden({ state })
    const receipt = await send(action, parameters)
    // The error message is passed along so that a failing row prints why the command was turned
    // down. Rows without an observed state still check route, status and device.
    expect(receipt, receipt.errorMessage).toMatchObject({
      route: 'ble',
      status: 'confirmed',
      observation: { deviceId: 'hedge', state: { kind: 'light-strip', ...observed } },
    })
    expect(strip.state).toMatchObject(expected)
  })
})

test('a strip takes its new length in two steps', async () => {
  const { send, strip } = await stripGarden()
  // A preview does not raise the revision, so the commit below still expects 1. The commit makes
  // it 2, which the next preview has to name.
  const preview = await send('light.topology.preview', { totalSegments: 30, expectedRevision: 1 })
  expect(preview).toMatchObject({
    status: 'confirmed',
    transactionId: 'orvoble:1',
    result: { previewRemainingSeconds: 30, effectiveCutUnits: 30 },
  })
  const { transactionId } = preview
  // The transaction id from the preview ties the commit to it.
  const commit = await send('light.topology.commit', { transactionId, expectedRevision: 1 })
  expect(commit).toMatchObject({ status: 'confirmed', observation: { state: { topologyRevision: 2 } } })

  const another = await send('light.topology.preview', { totalSegments: 20, expectedRevision: 2 })
  // Proves that a preview is pending, without which the null after the cancellation would mean
  // nothing.
  expect(strip.state.preview).not.toBeNull()
  const cancellation = await send('light.topology.cancel', { transactionId: another.transactionId })
  expect(cancellation.status).toBe('confirmed')
  // The cancelled preview asked for 20, yet the strip keeps the 30 that were committed before.
  expect(strip.state).toMatchObject({ preview: null, cutUnits: 30 })
})

test('a strip gets the home network', async () => {
  const { send, strip } = await stripGarden()
  const network = { ssid: 'Garden', password: 'raspberry', hidden: false }
  expect(await send('light.wifi.provisioning.read')).toMatchObject({ result: { phase: 'idle' } })
  // The receipt is confirmed as soon as the strip has taken the credentials. Joining the network
  // is still under way then, hence the phase 'applying'.
  const configured = await send('light.wifi.provisioning.configure', network)
  expect(configured).toMatchObject({ status: 'confirmed', result: { phase: 'applying', attemptId: 1 } })
  // Cancelling while the attempt runs drops the candidate network and leaves 'cancelled' as the
  // last error.
  await send('light.wifi.provisioning.cancel')
  expect(strip.state.wifi).toMatchObject({ candidate: null, lastError: 'cancelled' })

  // The strip refuses the credentials and sends a body along with the refusal. The failed receipt
  // must still carry a result read from that body, so that the reason is not lost.
  strip.refuse(OrvoBleStatus.busy, OrvoBleOpcode.setWifiCredentials)
  strip.changeAnswers(OrvoBleOpcode.setWifiCredentials, () =>
    Uint8Array.of(7, 0, 0, 0, 0, 3, 0, 0, 0, 1, 0, 2, 9),
  )
  expect(await send('light.wifi.provisioning.configure', network)).toMatchObject({
    status: 'failed',
    errorCode: 'light_wifi_provisioning_rejected',
    result: { lastError: 'applyFailed', networkReason: 9 },
  })
})

describe('when the link fails', () => {
  // Two commands with different rules after a fault: setting a brightness twice ends in the same
  // state and may be repeated, while applying a design takes several steps and is not repeated.
  const dim = { action: 'light.brightness.set', parameters: { brightness: 50 } }
  const paint = { action: 'light.effect.applyDesign', parameters: { design: design.segments } }

  /** A strip that is connected, and the cloud as another way to it. Every fault ends with the link. */
  async function connectedGarden() {
    // Sending a command opens the link. It also leaves the strip switched off, so a later isOn
    // tells whether the first step of a design has arrived.
    const garden = await stripGarden()
    const { radio, strip, central, router, send } = garden
    await send('light.power.set', { on: false })
    router.register({
      route: 'cloud',
      probe: async () => ({ available: true, observedAt: 0 }),
      // Confirms without touching the strip, so a command that wrongly went this way would show up
      // as route 'cloud'.
      execute: async ({ operationId }) => ({ operationId, route: 'cloud', status: 'confirmed' }),
    })
    // Clears the faults as soon as the link is gone, so that a new connection can succeed. A test
    // that wants a second fault has to set it again, and one that wants connecting to fail must
    // set that after the link has dropped.
    central.subscribeSessions(({ state }) => {
      if (state !== 'disconnected') return
      radio.faults = []
      strip.recover()
    })
    return garden
  }

  type Garden = Awaited<ReturnType<typeof connectedGarden>>
  // The command does not reach the strip, whose state stays as it was.
  const linkLostWhileWriting = ({ radio }: Garden) => {
    radio.faults = [{ at: 'write', effect: 'lose-link' }]
  }
  // The strip carries the command out, but the sender never hears of it.
  const answerLost = ({ strip }: Garden) => strip.loseAnswers(OrvoBleOpcode.qelBody)

  // To the sender both faults look alike: it cannot know whether the command arrived. The value
  // isPowered holds what really happened to the first step of the design.
  test.each([
    { name: 'a link lost while writing', fail: linkLostWhileWriting, isPowered: false },
    { name: 'a lost answer', fail: answerLost, isPowered: true },
  ])('after $name, a command that may arrive twice is repeated, any other is not', async (fault) => {
    const garden = await connectedGarden()
    const { strip, send } = garden
    fault.fail(garden)
    // The route is still 'ble': the command was repeated over a new link rather than handed to the
    // cloud.
    expect(await send(dim.action, dim.parameters)).toMatchObject({
      route: 'ble',
      status: 'confirmed',
      observation: { state: { brightness: 50 } },
    })
    expect(strip.state.level).toBe(127)

    // The first fault was cleared when the link ended, so it is set once more.
    fault.fail(garden)
    expect(await send(paint.action, paint.parameters)).toMatchObject({
      route: 'ble',
      status: 'ambiguous',
      errorCode: 'ble_command_ambiguous',
    })
    // With the link lost while writing, the strip stays off. With the answer lost, it has switched
    // on, but the steps after that were not sent, so there is no show in either case.
    expect(strip.state).toMatchObject({ isOn: fault.isPowered, show: null })
  })

  test('a strip heard a moment ago gets a short while to connect, then the cloud takes over', async () => {
    const { strip, radio, central, send } = await connectedGarden()
    radio.dropLink(strip.id)
    // Scanning lets the strip be heard after the link has dropped, which is what earns it the
    // short wait.
    await central.startScan({ onDevice: () => {} })
    await vi.advanceTimersByTimeAsync(0)
    await central.stopAllScans()
    // Set after the drop, because the listener in connectedGarden empties the faults on every
    // disconnect.
    radio.faults = [{ at: 'connect', effect: 'hang' }]
    const startedAt = Date.now()
    expect(await send(dim.action, dim.parameters)).toMatchObject({ route: 'cloud', status: 'confirmed' })
    // Connecting would hang for good, so these 2500 ms are the whole time granted to Bluetooth
    // before the cloud is asked.
    expect(Date.now() - startedAt).toBe(2500)
  })

  test('all that is under way shares the link that somebody opens anew', async () => {
    const { strip, radio, send, central, runtime } = await connectedGarden()
    const newLinks: Promise<unknown>[] = []
    // Plays somebody else who opens the link again the moment it is lost.
    central.subscribeSessions(({ state }) => {
      if (state === 'disconnected') newLinks.push(runtime.connect(strip.id))
    })
    // Answers take 300 ms and the link drops after 100, so the first command is still waiting for
    // its answer and the second has not been sent.
    strip.answerAfter(300)
    const receipts = [send(dim.action, dim.parameters), send(paint.action, paint.parameters)]
    await vi.advanceTimersByTimeAsync(100)
    radio.dropLink(strip.id)
    for (const receipt of await Promise.all(receipts)) {
      // The design is confirmed although it may not be repeated: it had not left yet, so sending
      // it over the new link is its first time.
      expect(receipt).toMatchObject({ route: 'ble', status: 'confirmed' })
    }
    expect(strip.state).toMatchObject({ level: 127, isOn: true, show: { kind: 'static' } })
    // One entry means the link was lost once. Neither command closed the shared link to open its
    // own.
    expect(await Promise.all(newLinks)).toHaveLength(1)
  })

  test('what waits for a link that may not be opened anew has failed', async () => {
    const { strip, radio, send } = await connectedGarden()
    // Forbids opening a new link, which is what sets this test apart from the one before.
    const how = { connectionPolicy: 'connected-only', routePreference: 'ble' } as const
    strip.answerAfter(300)
    const receipts = [send(dim.action, dim.parameters, how), send(paint.action, paint.parameters, how)]
    await vi.advanceTimersByTimeAsync(100)
    radio.dropLink(strip.id)
    // The brightness had been sent and may have arrived, so its outcome is unknown. The design was
    // still waiting, so it is certain that it failed.
    expect(await Promise.all(receipts)).toMatchObject([
      { status: 'ambiguous' },
      { status: 'failed', errorMessage: 'ble_connected_session_required' },
    ])
  })

  // Two ways to be left without a link: the caller forbids a new one, or the strip has gone out of
  // reach.
  test.each([{ connectionPolicy: 'connected-only' as const }, { isGone: true }])(
    'without a new link the outcome stays unknown, and no other route is tried: %j',
    async ({ connectionPolicy, isGone = false }) => {
      const garden = await connectedGarden()
      const { strip, radio, central, send } = garden
      linkLostWhileWriting(garden)
      // The strip vanishes on the disconnect and not before, since the command has to start over a
      // working link.
      if (isGone) central.subscribeSessions(({ state }) => state === 'disconnected' && radio.remove(strip.id))
      const startedAt = Date.now()
      const receipt = await send(dim.action, dim.parameters, { connectionPolicy })
      expect(receipt).toMatchObject({ route: 'ble', status: 'ambiguous' })
      // Nobody knows what the strip did, so the receipt must not claim a state.
      expect(receipt.observation).toBeUndefined()
      // One attempt to connect anew is enough.
      expect(Date.now() - startedAt).toBeLessThanOrEqual(12_000)
    },
  )
})
