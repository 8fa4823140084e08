/*
 * Takes sessions through greeting, initialisation, profile reading and closing against a simulated
 * strip, on a faked clock. Tests of the beginning start from `freshSession`, which has a link but
 * hasn't negotiated; the others take a strip that is connected already. The strip is then made to
 * refuse, delay, lose or alter answers, and the tests check both the error and what the session
 * still knows afterwards. The last two tables try firmware texts and segment counts without any
 * strip.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ORVO_BLE_FEATURE_FRAGMENTATION, OrvoBleOpcode } from '../../../light-protocol'
import { connectedStrip, linkedStrip } from '../../../simulator/connected-strip.fixture'
import type { SimulatedLightStripOptions } from '../../../simulator/light-strip/light-strip'
import { CCT_PWM_PROFILE } from '../../../simulator/light-strip/light-strip-profiles'
import { decodeFirmwareRevision, provisionalProfile } from './initialization'
import { createLightStripSession } from './light-strip-session-controller'

// Months count from 0, so this is midnight UTC on 1 June 2026. Time then moves when a test
// advances it, which makes clock values and timeouts exact.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

/**
 * The time zone is a function because the session asks for it anew each time; a test can thus move
 * the user to another yard between two questions.
 */
async function freshSession(options?: SimulatedLightStripOptions, timeZone = () => 'Europe/Madrid') {
  const garden = await linkedStrip(options)
  return { ...garden, session: createLightStripSession(garden.transport, timeZone) }
}

test('a greeted strip knows the time and describes itself', async () => {
  const { strip, session } = await freshSession()
  await session.negotiate()
  // Madrid is two hours ahead of UTC in June: 2 × 3600 = 7200. Summer time is already within that
  // offset, so the separate one is set to 0.
  expect(strip.state.clock).toEqual({
    utc: new Date('2026-06-01T00:00:00Z'),
    utcOffsetSeconds: 7200,
    dstOffsetSeconds: 0,
  })
  // Greeting sets the clock but describes nothing; the snapshot comes with `initialize`.
  expect(session.snapshot).toBeNull()

  // `toBe` asks for the very object that the session holds, not for an equal one.
  expect(await session.initialize()).toBe(session.snapshot)
  expect(session.snapshot).toMatchObject({
    sessionId: `${strip.id}:1`,
    firmwareVersion: '1.4.0',
    topology: { committedCutUnits: 50, topologyRevision: 1 },
    stripProfile: { id: 1, logicalSegmentsPerCutUnit: 1 },
    capabilities: { colorFeatureMap: 17, maxSupportedLogicalSegments: 100 },
    basicState: { power: false, brightness: 100, mode: 'off', colorMode: 'rgb' },
    activeLogicalSegments: 50,
    hardwareProfileLoaded: false,
    recipeState: null,
  })
})

test('a strip of tunable white has no hue and needs no offset of its own', async () => {
  const hardware = { colorFeatureMap: 16, profile: CCT_PWM_PROFILE, needsDstOffset: false }
  const { strip, session } = await freshSession({ hardware, state: { colorMode: 'temperature' } })
  await session.negotiate()
  const { capabilities, basicState, stripProfile } = await session.initialize()
  expect(capabilities.channels.map(({ kind }) => kind)).toEqual(['coolWhite', 'warmWhite'])
  // 250 mireds are 1,000,000 / 250 = 4000 kelvin.
  expect(basicState).toMatchObject({ colorMode: 'cw', currentHue: null, colorTemperatureMireds: 250 })
  expect(stripProfile.logicalSegmentsPerCutUnit).toBe(0)
  // Null, not 0: this strip didn't ask for the offset, so the request that would set it wasn't
  // sent.
  expect(strip.state.clock?.dstOffsetSeconds).toBeNull()
})

// The first strip fails on its version, which becomes a coded error with '4.2' as text. The second
// offers one of the two required features, and that plain error passes through untranslated.
test.each([
  {
    hardware: { protocolVersion: { major: 4, minor: 2 } },
    failure: { code: 'ble_protocol_version_mismatch', nativeCode: '4.2', retryable: false },
  },
  {
    hardware: { featureBits: ORVO_BLE_FEATURE_FRAGMENTATION },
    failure: { message: 'orvoble_v5_qel_fragmentation_required' },
  },
])('a strip with $hardware isn’t spoken to', async ({ hardware, failure }) => {
  const { session } = await freshSession({ hardware })
  await expect(session.negotiate()).rejects.toMatchObject(failure)
  // The feature bits are stored at the very end of a successful greeting, so after either failure
  // initialisation is still barred.
  await expect(session.initialize()).rejects.toThrow('orvoble_protocol_not_negotiated')
})

test('a refused greeting tells the versions apart too', async () => {
  const { strip, session } = await freshSession()
  strip.refuse(16, OrvoBleOpcode.hello)
  // Here the native code is the status number itself, since a refusal carries no major and minor
  // version.
  const failure = { code: 'ble_protocol_version_mismatch', nativeCode: 16 }
  await expect(session.negotiate()).rejects.toMatchObject(failure)
})

test.each([
  [{ firmwareVersion: '1.4' }, 'ble_firmware_version_invalid'],
  [{ colorFeatureMap: 2 }, 'qel_color_description_invalid'],
])('a strip that describes itself as %o has no snapshot', async (hardware, code) => {
  const { session } = await freshSession({ hardware })
  await session.negotiate()
  // The greeting succeeds and the description fails, so the error must come from here, with no
  // half-filled snapshot left behind.
  await expect(session.initialize()).rejects.toThrow(code)
  expect(session.snapshot).toBeNull()
})

test('the clock isn’t set for a yard that the user has left', async () => {
  // `synchronizeTime` asks twice, once for its default and once for its check. The first answer is
  // Madrid and the second New York, as if the user had moved in between.
  const zones = ['Europe/Madrid', 'America/New_York']
  const { strip, session } = await freshSession({}, () => zones.shift() ?? '')
  await expect(session.negotiate()).rejects.toThrow('light_timezone_invalid')
  // The check stands before the first request, so nothing of the clock was set.
  expect(strip.state.clock).toBeNull()
})

test('after its end a session knows and tells nothing, whatever still arrives', async () => {
  const { strip, session } = await connectedStrip()
  const listener = vi.fn()
  session.bindDeviceId('hedge')
  session.subscribe(listener)
  // Keeps the answer to `setPower` outstanding while the session is closed.
  strip.answerAfter(100)
  // The expectation is attached before the rejection happens; otherwise the promise would reject
  // with nobody handling it.
  const waiting = expect(session.setPower('hedge', true)).rejects.toThrow('orvoble_session_closed')
  // Moves no time but lets pending promises run, so the request is under way before the close.
  await vi.advanceTimersByTimeAsync(0)
  // Subscribing has already called the listener with the known state; from here on, any call would
  // be one too many.
  listener.mockClear()
  await session.close()
  // Well past the 100 ms delay, so a late answer has had its chance to arrive.
  await vi.advanceTimersByTimeAsync(1000)
  await waiting
  expect(session.snapshot).toBeNull()
  expect(listener).not.toHaveBeenCalled()
})

test('an initialisation that ends after the session leaves no snapshot', async () => {
  const { strip, session } = await freshSession()
  await session.negotiate()
  strip.answerAfter(100)
  const late = expect(session.initialize()).rejects.toThrow()
  // At 100 ms an answer, initialisation is in the middle of its exchange when the session closes.
  await vi.advanceTimersByTimeAsync(250)
  await session.close()
  await vi.advanceTimersByTimeAsync(1000)
  await late
  expect(session.snapshot).toBeNull()
})

test('the hardware profile is read once for all who need it', async () => {
  const { session, requests, strip } = await connectedStrip()
  // Losing a later answer makes the read fail after it has begun, which shows that a partial
  // profile isn't taken for a loaded one.
  strip.loseAnswers(OrvoBleOpcode.getProfileChannel)
  const failed = expect(session.ensureProfileLoaded()).rejects.toThrow('orvoble_response_timeout')
  await vi.advanceTimersByTimeAsync(8000)
  await failed
  expect(session.snapshot?.hardwareProfileLoaded).toBe(false)

  strip.recover()
  // Emptied in place, so the list below holds just the requests made after the failure.
  requests.length = 0
  // Two calls at the same time share one read, and the call after them gets the same object. The
  // failed read before must not be kept, or these would fail too.
  const [one, other] = await Promise.all([session.ensureProfileLoaded(), session.ensureProfileLoaded()])
  expect(await session.ensureProfileLoaded()).toBe(one)
  expect(other).toBe(one)
  // Six requests serve three calls; a second read would make the list longer.
  expect(requests.map(({ opcode }) => opcode)).toEqual([85, 86, 87, 87, 87, 87])
  expect(session.snapshot).toMatchObject({
    hardwareProfileLoaded: true,
    stripProfile: { id: 1, physicalLedsPerLogicalSegment: 6 },
    profileDetail: { buses: [{ type: 'rzSingleWire' }], channels: { length: 4 } },
  })
})

test('a hardware profile that doesn’t fit the strip’s length is refused', async () => {
  const { session, strip } = await connectedStrip()
  // `with` gives a copy with one byte replaced, enough to make the summary disagree with the
  // strip's own topology.
  strip.changeAnswers(OrvoBleOpcode.getProfileSummary, (payload) => payload.with(5 + 12, 49))
  await expect(session.ensureProfileLoaded()).rejects.toThrow('orvoble_topology_profile_mismatch')
})

// Closing NUL characters and surrounding spaces are dropped, but a line break is not. A leading
// `v`, a leading zero as in `01`, and an empty pre-release after the hyphen are refused.
test.each([
  { text: '1.2.3\0\0', version: '1.2.3' },
  { text: ' 2.0.1-beta.2+build.7 ', version: '2.0.1-beta.2+build.7' },
  { text: '0.0.0', version: '0.0.0' },
  { text: 'v1.2.3', version: null },
  { text: '01.4.0', version: null },
  { text: '1.2.3-', version: null },
  { text: '1.2.3\n', version: null },
  { text: '1.2.3é', version: null },
])('the firmware "$text" is version $version', ({ text, version }) => {
  // One byte per character code, so `é` becomes the single byte 0xE9, which is neither ASCII nor
  // valid UTF-8 by itself.
  const bytes = Uint8Array.from(text, (character) => character.charCodeAt(0))
  if (version) expect(decodeFirmwareRevision(bytes)).toBe(version)
  else expect(() => decodeFirmwareRevision(bytes)).toThrow('ble_firmware_version_invalid')
})

// 60 / 10 divides evenly and gives 6. 61 / 10 leaves a remainder, and 0 units can’t divide at all,
// so both give 1. With fewer segments than units, as 1 on 10, the result is 0.
test.each([
  { segments: 60, effectiveCutUnits: 10, each: 6 },
  { segments: 61, effectiveCutUnits: 10, each: 1 },
  { segments: 61, effectiveCutUnits: 0, each: 1 },
  { segments: 1, effectiveCutUnits: 10, each: 0 },
])('$segments segments on $effectiveCutUnits cut units are $each for each', (strip) => {
  const profile = provisionalProfile({ stripProfileId: 1, ...strip }, strip.segments)
  expect(profile.logicalSegmentsPerCutUnit).toBe(strip.each)
})
