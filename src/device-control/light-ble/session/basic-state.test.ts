/*
 * Checks how a strip's reports become the basic state, first on bare report entries and then
 * through a session with a simulated strip. The first tests call the two pure steps in order:
 * reportedLight reads the entries, and stateFromQel lays them over the earlier state. The later
 * ones follow a change by remote control, a command and a reading up to the snapshot and the
 * listeners. Time stands still unless a test moves it, so observations can be compared whole.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Qel, type QelReportEntry, type QelValue, tlv } from '../../../light-protocol'
import { connectedStrip } from '../../../simulator/connected-strip.fixture'
import { reportedLight, stateFromQel } from './basic-state'
import type { LightBasicState } from './snapshot'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

const entry = (
  cluster: number,
  item: number,
  value: QelValue,
  endpoint: number = Qel.endpoint,
): QelReportEntry => ({
  path: { endpoint, cluster, item },
  value,
})
const power = (on: boolean) => entry(Qel.onOff, 0, tlv.bool(on))
const level = (value: number) => entry(Qel.level, 0, tlv.uint(value))
const color = (item: number, value: number) => entry(Qel.color, item, tlv.uint(value))

/**
 * The state before each report. It differs from the fallback values, so a field that gets lost
 * shows up.
 */
const playing: LightBasicState = {
  power: true,
  brightness: 80,
  mode: 'recipe',
  sourceSceneId: null,
  effectId: 5,
  variant: 1,
  stateRevision: 0,
  colorMode: 'rgb',
  currentHue: 10,
  currentSaturation: 20,
  colorTemperatureMireds: null,
}

// Each state lists what the report changes. Values beyond a limit are brought to it: level 255
// counts as 254 and gives 100 percent, and 500 mireds become 370.
test.each([
  { what: 'a level alone', report: [level(127)], state: { ...playing, brightness: 50 } },
  { what: 'power without a show', report: [power(true)], state: playing },
  { what: 'power off', report: [power(false)], state: { ...playing, power: false, mode: 'off' } },
  {
    what: 'a refused hue',
    report: [level(127), entry(Qel.color, 0, { kind: 'status', value: 1 })],
    state: { ...playing, brightness: 50 },
  },
  {
    what: 'the end of the show',
    report: [entry(Qel.color, Qel.active, tlv.bool(false))],
    state: { ...playing, mode: 'static' },
  },
  {
    what: 'values out of range',
    report: [level(255), color(0, 300), color(1, 255), color(7, 500), color(8, 2)],
    state: {
      ...playing,
      brightness: 100,
      currentHue: 254,
      currentSaturation: 254,
      colorTemperatureMireds: 370,
      colorMode: 'cw',
    },
  },
])('$what leaves the rest as it was', ({ report, state }) => {
  // The extra level belongs to another endpoint and must be ignored. If it weren't, it would count
  // as a duplicate or dim the light.
  const light = reportedLight([...report, entry(Qel.level, 0, tlv.uint(1), Qel.rootEndpoint)])
  // No report names the effect, so effectId and variant are null even while the show goes on.
  expect(stateFromQel(light, playing)).toEqual({ ...state, effectId: null, variant: null })
})

test('a report that can’t be right is refused', () => {
  expect(() => reportedLight([level(1), level(2)])).toThrow('qel_state_duplicate')
  // Codes 0 and 2 are the known colour modes; 1 is refused instead of being passed over.
  expect(() => reportedLight([color(8, 1)])).toThrow('qel_color_mode_invalid')
})

test('the remote control reaches the snapshot and the listeners', async () => {
  const { strip, session } = await connectedStrip()
  const early = vi.fn()
  session.subscribe(early)
  strip.useRemote({ isOn: true })
  // Moves no time, but lets the waiting promises and due timers run, so that the report arrives.
  await vi.advanceTimersByTimeAsync(0)
  expect(session.snapshot?.basicState.power).toBe(true)
  // An observation carries a device id. Until one is bound, the snapshot changes but the listeners
  // hear nothing.
  expect(early).not.toHaveBeenCalled()

  session.bindDeviceId('hedge')
  const late = vi.fn()
  const unsubscribe = session.subscribe(late)
  strip.useRemote({ level: 127 })
  await vi.advanceTimersByTimeAsync(0)
  unsubscribe()
  // Comes after late has left, so only early hears of it.
  strip.useRemote({ level: 0 })
  await vi.advanceTimersByTimeAsync(0)
  const observation = {
    deviceId: 'hedge',
    source: 'ble',
    sessionId: `${strip.id}:1`,
    observedAt: Date.UTC(2026, 5, 1),
    quality: 'reported',
  }
  const light = { kind: 'light-strip', power: true, topologyRevision: 1 }
  // The first call is the state at the time of subscribing, the second the remote's change from
  // 100 to 50 percent.
  expect(late.mock.calls).toEqual([
    [{ ...observation, state: { ...light, brightness: 100 } }],
    [{ ...observation, state: { ...light, brightness: 50 } }],
  ])
  // For levels 127 and 0. Binding the id did not repeat the earlier change.
  expect(early).toHaveBeenCalledTimes(2)
})

test('a listener that fails keeps neither the others nor the command from going on', async () => {
  // Keeps the expected error out of the test's output.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { session } = await connectedStrip()
  const second = vi.fn()
  session.subscribe(() => {
    throw new Error('screen_gone')
  })
  session.subscribe(second)
  expect(await session.setPower('hedge', true)).toMatchObject({ state: { power: true } })
  // The failing listener was added first, so the second one is reached only if the error is caught
  // for each listener.
  expect(second).toHaveBeenLastCalledWith(expect.objectContaining({ quality: 'reported' }))
  logged.mockRestore()
})

test('a reading needs a device id, and a refused one changes nothing', async () => {
  const { strip, session, requests } = await connectedStrip()
  await expect(session.readBasicState()).rejects.toThrow('light_device_id_not_bound')
  // The missing id is noticed before anything is sent to the strip.
  expect(requests).toEqual([])
  const before = session.snapshot
  strip.refuse(7)
  await expect(session.readBasicState('hedge')).rejects.toThrow('qel_basic_state_incomplete')
  // Compares the object itself: a failed reading must not even replace the snapshot by an equal
  // one.
  expect(session.snapshot).toBe(before)
})
