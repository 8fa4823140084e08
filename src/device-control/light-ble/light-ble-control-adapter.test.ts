/*
 * Runs the adapter against a simulated strip on a fake clock and checks what a caller learns from
 * each way a command can end. Some tests call `execute` or `probe` directly, to see the raw
 * rejection or readiness. Others use the fixture's `send`, whose receipts can also come from a
 * cloud route. The recurring question is whether the command was written before it failed: if not,
 * it counts as not started, and if so, as ambiguous unless the strip itself refused it. The tests
 * around disconnects and firmware updates also check which links are open afterwards.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { OrvoBleOpcode, OrvoBleStatus } from '../../light-protocol'
import { hedge, stripGarden } from '../../simulator/strip-garden.fixture'
import type { DeliveryPhase, DeviceCommand } from '../core'
import { beginLightOtaExclusivity, isLightOtaExclusive } from './firmware-update'
import { LightBleControlAdapter } from './light-ble-control-adapter'

// The fake clock has to be in place before `stripGarden()` runs, so that the timers set by the
// garden and the adapter follow `advanceTimersByTimeAsync`.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The cast lets the tables pass malformed parameters that the real type might reject.
 */
const command = (action: string, parameters: object = {}) =>
  ({
    operationId: 'operation',
    target: hedge,
    action,
    parameters,
    routePreference: 'auto',
    requestedAt: 0,
  }) as DeviceCommand

/**
 * `as const` keeps the pair a tuple, so that it can be spread into `send` as action and
 * parameters.
 */
const dim = (brightness: number) => ['light.brightness.set', { brightness }] as const
/**
 * A valid configuration. The rows below spoil or add one field at a time, so the expected message
 * can come from that field alone.
 */
const musicOn = { enabled: true, sensitivity: 50, intensity: 50, source: 'controller-microphone' }
const black = { red: 0, green: 0, blue: 0 }

describe('parameters that a strip can do nothing with are refused before anything is written', () => {
  // Each row holds an action, its parameters and the expected message. Several rows sit right
  // beside a limit: 2600 kelvin, colour channel 256, sensitivity 101, nine colours, transaction
  // 65536.
  test.each([
    ['light.power.set', { on: 'true' }, 'light_power_invalid'],
    ['light.brightness.set', { brightness: 100.5 }, 'light_brightness_invalid'],
    ['light.color.setGlobal', { color: { red: 256 } }, 'light_color_channel_out_of_range'],
    ['light.color.setGlobal', {}, 'light_color_channel_out_of_range'],
    ['light.color.setGlobal', { color: { white: 1 } }, 'light_physical_color_channels_unsupported'],
    ['light.color.setTemperature', { kelvin: 2600, brightnessPercent: 5 }, 'light_color_temperature_invalid'],
    ['light.color.setTemperature', { kelvin: 2700 }, 'light_color_temperature_brightness_invalid'],
    [
      'light.color.paintSegments',
      { topologyRevision: 1, assignments: [] },
      'light_segment_parameters_invalid',
    ],
    [
      'light.color.paintSegments',
      { topologyRevision: 1, assignments: [{ start: 5, end: 4, color: black }] },
      'orvoble_segment_assignment_invalid',
    ],
    [
      'light.color.paintSegments',
      { topologyRevision: 9, assignments: [{ start: 4, end: 4, color: black }] },
      'orvoble_topology_revision_changed',
    ],
    ['light.scene.apply', { sceneId: 199 }, 'light_scene_not_found'],
    ['light.scene.parameters.set', { sceneId: 200, speed: 256 }, 'light_scene_speed_invalid'],
    ['light.scene.parameters.set', { sceneId: 200, intensity: 0.5 }, 'light_scene_intensity_invalid'],
    ['light.scene.parameters.set', { sceneId: 200, colors: [] }, 'light_scene_parameters_empty'],
    [
      'light.scene.parameters.set',
      { sceneId: 200, colors: Array(9).fill(black) },
      'light_scene_color_slots_exceeded',
    ],
    ['light.music.configure', { ...musicOn, sensitivity: 101 }, 'light_music_sensitivity_invalid'],
    ['light.music.configure', { ...musicOn, intensity: null }, 'light_music_intensity_invalid'],
    ['light.music.configure', { ...musicOn, source: 'radio' }, 'light_music_source_invalid'],
    ['light.music.configure', { ...musicOn, colors: [] }, 'light_music_color_count_invalid'],
    ['light.effect.applyDesign', { design: {}, requiredSegmentCount: 49 }, 'effect_topology_changed'],
    ['light.effect.applyDesign', { design: {}, requiredSegmentCount: null }, 'effect_schema'],
    ['light.topology.preview', { totalSegments: 0, expectedRevision: 1 }, 'light_topology_preview_invalid'],
    [
      'light.topology.preview',
      { totalSegments: 9, expectedRevision: 1, profileId: -1 },
      'light_topology_profile_invalid',
    ],
    [
      'light.topology.commit',
      { transactionId: 'orvoble:65536', expectedRevision: 1 },
      'orvoble_topology_transaction_invalid',
    ],
    ['light.topology.cancel', { transactionId: 'orvoble:12a' }, 'orvoble_topology_transaction_invalid'],
    ['light.topology.commit', { transactionId: 'orvoble:1' }, 'orvoble_topology_revision_invalid'],
    [
      'light.topology.commit',
      { transactionId: 'orvoble:9', expectedRevision: 1 },
      'orvoble_topology_preview_missing',
    ],
    ['light.topology.preview', { totalSegments: 9, expectedRevision: 7 }, 'orvoble_topology_preview_invalid'],
    ['light.scene.parameters.set', { sceneId: 206, speed: 101 }, expect.stringContaining('speed')],
    ['light.music.configure', { ...musicOn, effect: 'waltz' }, 'Unknown music effect: waltz'],
    [
      'light.wifi.provisioning.configure',
      { ssid: 'Garden', password: '1234567', hidden: false },
      '密码需为 8–63 个 UTF-8 字节，开放网络可留空',
    ],
    ['light.diy.start', {}, expect.stringContaining('Awaiting the versioned firmware')],
    ['light.sing', {}, 'light_action_unsupported:light.sing'],
  ])('%s %j: %s', async (action, parameters, message) => {
    // A new garden for each row keeps `stateRevision` at 0 until something changes the strip,
    // which the last assertion relies on.
    const { adapter, strip } = await stripGarden()
    const phases: DeliveryPhase[] = []
    // `execute` is called without the router, because the rejection itself is under test and not a
    // receipt made from it.
    const work = adapter.execute(command(action, parameters), {
      assertCurrent: () => {},
      onDeliveryPhase: (phase) => void phases.push(phase),
    })
    // The code `ble_command_failed` shows that the check ran inside the scheduled command and
    // failed before the write was marked. A failure from before the queue would carry
    // `light_ble_command_failed`.
    await expect(work).rejects.toMatchObject({
      name: 'ControlAdapterError',
      deliveryPhase: 'not-started',
      code: 'ble_command_failed',
      message,
    })
    // `markWriting` reports the phase `writing` first of all, so an empty list proves that the
    // action was refused before it got that far.
    expect(phases).toEqual([])
    expect(strip.state.stateRevision).toBe(0)
  })
})

// The value of 9 kelvin would be out of range as well, yet the expected message is about support:
// what the strip can do is judged before the range.
test.each([
  [1, 'light.color.setTemperature', { kelvin: 9 }, 'light_color_temperature_unsupported'],
  [16, 'light.color.setGlobal', { color: black }, 'light_rgb_unsupported'],
] as const)(
  'a strip with the colour features %i refuses %s',
  async (colorFeatureMap, action, parameters, text) => {
    const { adapter } = await stripGarden({ hardware: { colorFeatureMap } })
    const options = { assertCurrent: () => {}, onDeliveryPhase: () => {} }
    await expect(adapter.execute(command(action, parameters), options)).rejects.toThrow(text)
  },
)

// A refusal is a definite answer. Although the command was written, its receipt says `failed` and
// not `ambiguous`.
test('what the strip refuses has failed', async () => {
  const { send, strip } = await stripGarden()
  // Opens the session while the strip still answers normally, so that the refusal set next meets
  // the commands and not the connecting.
  await send('light.power.set', { on: true })
  strip.refuse(OrvoBleStatus.busy)
  expect(await send(...dim(20))).toMatchObject({ status: 'failed', errorCode: 'light_device_rejected' })
  expect(await send('light.topology.cancel', { transactionId: 'orvoble:1' })).toMatchObject({
    status: 'failed',
    errorCode: 'light_device_rejected',
    errorMessage: 'Device is busy',
  })
})

// Each row names the command, the request that is refused afterwards, and the state the strip must
// have reached all the same. Brightness 20 becomes level 51, which is 20 percent of 255.
test.each([
  ['light.brightness.set', { brightness: 20 }, OrvoBleOpcode.qelBody, { level: 51 }],
  [
    'light.topology.commit',
    { transactionId: 'orvoble:1', expectedRevision: 1 },
    OrvoBleOpcode.getTopology,
    { cutUnits: 30 },
  ],
] as const)('%s has not failed when the strip only refuses to be read afterwards', async (...given) => {
  const [action, parameters, reading, done] = given
  const { send, strip } = await stripGarden()
  // Gives the commit row its transaction `orvoble:1`. For the brightness row it merely opens the
  // link.
  await send('light.topology.preview', { totalSegments: 30, expectedRevision: 1 })
  strip.answerAfter(10)
  const receipt = send(action, parameters)
  // After 5 of the 10 milliseconds the command has been sent but not yet answered. A refusal set
  // now spares the command and hits the reading that follows. Set earlier, it could refuse the
  // command itself and the result would be `failed`.
  await vi.advanceTimersByTimeAsync(5)
  strip.refuse(OrvoBleStatus.busy, reading)
  expect(await receipt).toMatchObject({ status: 'ambiguous', errorCode: 'ble_command_ambiguous' })
  // The strip did carry out the command, which is why reporting a failure would mislead.
  expect(strip.state).toMatchObject(done)
})

describe('several commands for one strip', () => {
  // The first value is already on its way and stays. The second is still waiting when the third
  // arrives, so it is dropped. Its receipt is `failed` rather than a thrown error, which keeps the
  // router from sending the old value by another route after the new one.
  test('a newer brightness takes the place of one that waits, and the old one goes nowhere else', async () => {
    const { send, strip } = await stripGarden()
    strip.answerAfter(100)
    const receipts = await Promise.all([send(...dim(10)), send(...dim(20)), send(...dim(30))])
    expect(receipts).toMatchObject([
      { status: 'confirmed', observation: { state: { brightness: 10 } } },
      { status: 'failed', errorMessage: 'ble_command_superseded' },
      { status: 'confirmed', observation: { state: { brightness: 30 } } },
    ])
  })

  test('a strip that was disconnected on purpose stays so', async () => {
    const { adapter, send, strip, radio } = await stripGarden()
    await send('light.power.set', { on: true })
    strip.answerAfter(100)
    const receipts = [send(...dim(10)), send('light.power.set', { on: false })]
    // Halfway through the 100 milliseconds the first command is written and unanswered, while the
    // second still waits in the queue. Hence the two different receipts.
    await vi.advanceTimersByTimeAsync(50)
    await adapter.disconnect('hedge')
    expect(await Promise.all(receipts)).toMatchObject([
      { status: 'ambiguous' },
      { status: 'failed', errorCode: 'control_route_unavailable' },
    ])
    // Neither a retry nor a reading of the state may have opened the link again, and the waiting
    // switch-off must not have reached the strip.
    expect(radio.connectedIds).toEqual([])
    expect(strip.state.isOn).toBe(true)
  })
})

test('a link that the app gave up isn’t opened again for the command that used it', async () => {
  const { central, send, strip, radio } = await stripGarden()
  await send('light.power.set', { on: true })
  strip.answerAfter(100)
  const receipt = send(...dim(10))
  await vi.advanceTimersByTimeAsync(50)
  // This goes past the adapter, so the strip's scheduler stays registered. The adapter has to
  // recognise the lost link by the message `orvoble_session_closed` instead.
  await central.disconnect(strip.id, 'ble_connection_pool_lru_eviction')
  expect(await receipt).toMatchObject({ status: 'ambiguous', errorMessage: 'orvoble_session_closed' })
  expect(radio.connectedIds).toEqual([])
})

// A page and a tap want the same unreachable strip. The page may wait for its full connection
// time, whereas the tap has to turn to the cloud soon.
test('a tap that can go through the cloud waits for no link that its page has all the time for', async () => {
  const { central, runtime, router, send, strip, radio } = await stripGarden()
  // The short scan leaves a recent advertisement behind, so the strip counts as near although it
  // is removed afterwards.
  await central.startScan({ onDevice: () => {} })
  await vi.advanceTimersByTimeAsync(0)
  await central.stopAllScans()
  radio.remove(strip.id)
  // The expectation is attached at once, because the rejection comes while the test awaits other
  // things and would otherwise be unhandled.
  const page = expect(runtime.connect(strip.id)).rejects.toThrow('ble_connection_timeout')
  router.register({
    route: 'cloud',
    probe: async () => ({ available: true, observedAt: 0 }),
    execute: async ({ operationId }) => ({ operationId, route: 'cloud', status: 'confirmed' }),
  })

  // `Date.now()` runs on the fake clock here, so the difference is simulated waiting time.
  const tappedAt = Date.now()
  expect(await send('light.power.set', { on: true })).toMatchObject({ route: 'cloud', status: 'confirmed' })
  expect(Date.now() - tappedAt).toBeLessThan(2600)
  // The page's attempt is still pending after the tap has been served. The clock must move on
  // before its timeout can arrive.
  await vi.advanceTimersByTimeAsync(12_000)
  await page
})

describe('during a firmware update', () => {
  test('the strip is left alone', async () => {
    const { adapter, send } = await stripGarden()
    const end = beginLightOtaExclusivity('hedge')
    // Two updates can't hold the same strip at once; the second attempt throws.
    expect(() => beginLightOtaExclusivity('hedge')).toThrow('ota_already_running')
    expect(await send(...dim(10))).toMatchObject({ errorMessage: 'light_ota_in_progress' })
    expect(await adapter.readState(hedge)).toBeNull()

    end()
    const endNext = beginLightOtaExclusivity('hedge')
    // Calling the first `end` again must not finish the update that started after it. Each
    // function ends its own turn.
    end()
    expect(isLightOtaExclusive('hedge')).toBe(true)
    endNext()
    expect(await send(...dim(10))).toMatchObject({ status: 'confirmed' })
  })

  // The lost answer would normally lead to a dropped link and a second try. Since the update
  // begins during the wait, `assertWanted` throws before the link is dropped, and the updater
  // finds it still open.
  test('a command that lost its answer leaves the link to the updater', async () => {
    const { send, strip, radio } = await stripGarden()
    await send('light.power.set', { on: true })
    strip.loseAnswers(OrvoBleOpcode.qelBody)
    const receipt = send(...dim(10))
    await vi.advanceTimersByTimeAsync(1000)
    const end = beginLightOtaExclusivity('hedge')
    expect(await receipt).toMatchObject({ status: 'ambiguous', errorMessage: 'light_ota_in_progress' })
    expect(radio.connectedIds).toEqual([strip.id])
    end()
  })
})

// The window includes both of its ends: 8,000 ms is still near, 8,001 ms is not. A negative age,
// from an advertisement later than the clock, doesn't count either. A ready session needs no
// advertisement at all.
test.each([
  { what: 'a ready session', isConnected: true, readiness: 'ready' },
  { what: 'a strip heard 8,000 ms ago', ageMs: 8000, readiness: 'recently-seen' },
  { what: 'a strip heard 8,001 ms ago', ageMs: 8001, readiness: 'unknown' },
  { what: 'a strip heard in the future', ageMs: -1, readiness: 'unknown' },
  { what: 'an app that nobody sees', ageMs: 0, isAppActive: false, readiness: 'unknown' },
  { what: 'a strip never heard', readiness: 'unknown' },
])('$what is $readiness', async ({ isConnected, ageMs, isAppActive = true, readiness }) => {
  const { central, runtime, strip, send } = await stripGarden()
  if (isConnected) await send('light.power.set', { on: true })
  if (ageMs !== undefined) {
    // One short scan records the advertisement whose time the age is counted from. Rows without
    // `ageMs` skip it.
    await central.startScan({ onDevice: () => {} })
    await vi.advanceTimersByTimeAsync(0)
    await central.stopAllScans()
  }
  const heardAt = central.getLastAdvertisement(strip.id)?.lastSeenAt ?? 0
  // A second adapter shares the garden's central and runtime but gets its own clock, set exactly
  // `ageMs` after the strip was heard, and its own answer to whether the app is active.
  const adapter = new LightBleControlAdapter(
    central,
    runtime,
    { resolve: async () => ({ peripheralId: strip.id }) },
    { now: () => heardAt + (ageMs ?? 0), isAppActive: () => isAppActive },
  )
  // `available` stays true even for `unknown`: not having heard a strip doesn't rule out the
  // route.
  expect(await adapter.probe(command('light.power.set'))).toMatchObject({ available: true, readiness })
})

// An unsupported action is turned away before the binding is looked up, so the first row fails
// although the hedge is known. The second has a supported action but no binding.
test.each([
  ['light.diy.start', 'hedge', 'light_ble_action_unsupported'],
  ['light.power.set', 'pond', 'ble_binding_missing'],
])('%s for the %s is no work for Bluetooth', async (action, deviceId, reason) => {
  const { adapter } = await stripGarden()
  const answer = await adapter.probe({ ...command(action), target: { deviceId } })
  expect(answer).toMatchObject({ available: false, readiness: 'unavailable', reason })
})
