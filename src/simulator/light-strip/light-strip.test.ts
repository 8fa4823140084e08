/*
 * Plays the phone against a simulated strip and checks both what comes back over the link and what
 * is left in the strip's state. Requests are split into pieces and written to the strip, and the
 * link joins the notified pieces again and sorts them into answers and events. The strip answers
 * while a write is still running, so a request can pick up its answer as soon as the write
 * resolves. The strip refuses ordinary requests until it is greeted, so one helper greets and the
 * other leaves that to the test. Time is faked: previews, Wi-Fi attempts and late answers move on
 * when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as light from '../../light-protocol'
import {
  ORVO_BLE_UUIDS,
  OrvoBleCommands,
  type OrvoBleFrame,
  OrvoBleOpcode,
  OrvoBleStatus,
  Qel,
  tlv,
} from '../../light-protocol'
import { randomBytes, seededRandom } from '../../light-protocol/random-bytes.fixture'
import { decodeBase64, encodeBase64 } from '../../platform/base64'
import type { SimulatedLink } from '../radio/peripheral'
import { SimulatedRadio } from '../radio/radio'
import { SimulatedLightStrip, type SimulatedLightStripOptions } from './light-strip'
import { CCT_PWM_PROFILE } from './light-strip-profiles'

const { service, rx } = ORVO_BLE_UUIDS

// Months count from zero in Date.UTC, so 5 is June. A strip picks up Date.now when it is
// constructed, so it has to be made after this hook to follow the fake clock.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

/** A phone that has greeted the strip. */
async function connectedPhone(options: SimulatedLightStripOptions = {}, frameLimit = 244) {
  const { strip, phone } = strangerPhone(options, frameLimit)
  // 244 is the limit of the strip, not of the phone, so it holds even when the phone greets with a
  // frame limit of 20.
  expect((await phone.greet()).decodeHelloNegotiation()).toMatchObject({ peerMaxRxFrame: 244 })
  return { strip, phone }
}

/** A phone that is connected and keeps what it hears. */
function strangerPhone(options: SimulatedLightStripOptions = {}, frameLimit = 244) {
  const strip = new SimulatedLightStrip(options)
  // Decoder, reassembler and sequence numbers last as long as the phone, since one frame may be
  // spread over several notifications.
  const decoder = new light.OrvoBleFrameStreamDecoder()
  const reassembler = new light.OrvoBleFrameReassembler()
  const sequences = new light.OrvoBleSequenceAllocator()
  const phone = {
    answers: [] as OrvoBleFrame[],
    events: [] as OrvoBleFrame[],
    isConnected: false,
    // Needs `link`, which is declared further down, so it can't run before that declaration is
    // reached. A second call acts as a reconnect: the strip forgets the greeting and any
    // half-received frame.
    connect() {
      phone.isConnected = true
      strip.connected(link)
    },
    // Pieces go out one after another, because the strip joins them as a stream.
    async write(frame: OrvoBleFrame) {
      for (const bytes of light.splitOrvoBleFrame(frame, frameLimit)) await strip.write(service, rx, bytes)
    },
    // Takes the newest answer once the write is done, so requests have to run one at a time. With
    // two at once, both answers would arrive first and the first caller would pop the second
    // one's. An answer that is lost or late shows up as `no_answer`.
    async ask(build: (sequence: number) => OrvoBleFrame) {
      const request = build(sequences.allocate())
      await phone.write(request)
      const answer = phone.answers.pop()
      if (!answer) throw new Error('no_answer')
      // Comparing the sequence and the opcode keeps an answer left over from an earlier request
      // from passing as this one's.
      expect(answer).toMatchObject({ control: 0x10, sequence: request.sequence, opcode: request.opcode })
      return answer
    },
    // A status other than OK becomes a rejection here, which is what the tests match on.
    request: async (build: (sequence: number) => OrvoBleFrame) =>
      light.OrvoBleResponse.decode(await phone.ask(build)).assertOk(),
    // Options come last, so a test can override the frame limit or send another protocol version.
    greet: (options: light.HelloOptions = {}) =>
      phone.request((sequence) =>
        OrvoBleCommands.hello(sequence, { clientMaxRxFrame: frameLimit, ...options }),
      ),
    // Control 8 includes the bit that asks for an acknowledgement; without it the strip would do
    // the work and send nothing back. There is no `assertOk` here: a refusal surfaces when the
    // body or its responses are decoded.
    async qel(payload: Uint8Array) {
      const opcode = OrvoBleOpcode.qelBody
      const answer = await phone.ask(
        (sequence) => new light.OrvoBleFrame({ control: 8, sequence, opcode, payload }),
      )
      return light.decodeQelBody(answer.payload)
    },
    invoke: async (...requests: light.QelRequest[]) =>
      light.decodeQelInvokeResponses(await phone.qel(light.qelInvokeRequest(5, requests))),
    // An attribute without a value in the report is left out, not filled with null. The result can
    // therefore be shorter than `items`, and later values move forward.
    async readAttributes(cluster: number, ...items: number[]) {
      const paths = items.map((item) => ({ endpoint: Qel.endpoint, cluster, item }))
      return light.decodeQelReport(await phone.qel(light.qelReadRequest(6, paths))).map(({ value }) => value)
    },
  }
  const link: SimulatedLink = {
    // These two expectations cover whatever the strip sends, so a piece longer than the limit the
    // phone greeted with fails the test that caused it.
    notify(_service, characteristic, value) {
      expect(characteristic).toBe(ORVO_BLE_UUIDS.tx)
      expect(value.length).toBeLessThanOrEqual(frameLimit)
      for (const fragment of decoder.push(value)) {
        const frame = reassembler.add(fragment)
        // The strip reports a change right after the answer to the request that made it. If events
        // landed in `answers`, `ask` would pop the event in place of the answer.
        if (frame) (frame.control === 0x20 ? phone.events : phone.answers).push(frame)
      }
    },
    // Runs when the strip ends the link. It has to tell the strip too, since the strip forgets its
    // link in `disconnected`.
    drop() {
      phone.isConnected = false
      strip.disconnected()
    },
  }
  phone.connect()
  return { strip, phone }
}

/**
 * A missing scene fails while the tests load, so no test runs with an undefined recipe.
 */
const recipe = light.recipeTemplateForBuiltinSceneId(216)?.recipe ?? expect.unreachable()
/**
 * Command 1 switches the light on and 0 switches it off.
 */
const onOff = (command: number) => ({ cluster: Qel.onOff, command })

test('it advertises its MAC and describes itself before the greeting', async () => {
  const strip = new SimulatedLightStrip()
  expect(strip.advertise()).toMatchObject({
    serviceUuids: [service],
    manufacturerData: Uint8Array.of(1, 1, 0xd4, 0xc1, 0x38, 0xf0, 0x1b, 0x2e),
  })
  // Neither advertising nor reading needs a link or a greeting, so a phone can learn the version
  // before it connects.
  const info = await strip.read(service, ORVO_BLE_UUIDS.protocolInfo)
  // Version 5.0, then 23 and 244 as little-endian pairs (0x17 0 and 0xf4 0), then two zero bytes.
  expect([...info]).toEqual([5, 0, 0x17, 0, 0xf4, 0, 0, 0])
  const firmware = await strip.read(ORVO_BLE_UUIDS.deviceInformationService, ORVO_BLE_UUIDS.firmwareRevision)
  expect(new TextDecoder().decode(firmware)).toBe('1.4.0')
})

test('it greets a phone over the radio', async () => {
  const strip = new SimulatedLightStrip()
  const radio = new SimulatedRadio()
  radio.add(strip)
  await radio.connect(strip.id)
  await radio.discover(strip.id, 'discover')
  // The monitor has to be in place before the write, because the strip notifies its answer while
  // that write is under way.
  const answer = new Promise<string | null>((onValue, onError) => {
    const characteristic = { serviceUuid: service, characteristicUuid: ORVO_BLE_UUIDS.tx }
    radio.monitor(strip.id, characteristic, { onValue, onError }, 'monitor')
  })
  const hello = encodeBase64(OrvoBleCommands.hello(0).encode())
  const characteristic = { serviceUuid: service, characteristicUuid: rx }
  await radio.write(strip.id, characteristic, hello, { withResponse: true, transactionId: 'write' })
  const [frame] = new light.OrvoBleFrameStreamDecoder().push(decodeBase64((await answer) ?? ''))
  expect(frame).toMatchObject({ control: 0x10, opcode: OrvoBleOpcode.hello })
})

test('nothing works before a greeting in its own version', async () => {
  const { phone } = strangerPhone()
  await expect(phone.request(OrvoBleCommands.getTopology)).rejects.toThrow('Device state does not allow')
  // The same refusal as above, but carried in a QEL body, so it arrives as a status on the error
  // and not as a failed response.
  await expect(phone.invoke(onOff(1))).rejects.toThrow(expect.objectContaining({ status: 4 }))
  // The strip speaks 5.0, so 4.2 is turned down.
  const older = phone.greet({ protocolVersion: { major: 4, minor: 2 } })
  await expect(older).rejects.toThrow(expect.objectContaining({ status: OrvoBleStatus.unsupportedVersion }))
  const tiny = phone.greet({ clientMaxRxFrame: 11 })
  await expect(tiny).rejects.toThrow(expect.objectContaining({ status: OrvoBleStatus.invalidParameter }))
  // The two failed greetings left the strip ungreeted but still willing, so a correct one works on
  // the same connection.
  await phone.greet()
  await phone.request(OrvoBleCommands.getTopology)
})

test('the clock takes time, zone and a zero offset', async () => {
  const { strip, phone } = await connectedPhone()
  const utc = new Date('2026-06-01T12:00:00Z')
  await phone.invoke(light.qelSetUtcTime(utc))
  const [zone] = await phone.invoke(light.qelSetTimeZone(-3600))
  // The usual hardware has `needsDstOffset` set, so setting the zone comes back with a demand for
  // a DST offset, which the next call meets with zero.
  expect(zone && light.qelDstOffsetRequired(zone)).toBe(true)
  await phone.invoke(light.qelSetZeroDstOffset())
  expect(strip.state.clock).toEqual({ utc, utcOffsetSeconds: -3600, dstOffsetSeconds: 0 })

  const next = new SimulatedLightStrip()
  // The trip through JSON turns `utc` into a string. `resume` has to make it a Date again, or the
  // comparison below fails.
  next.resume(JSON.parse(JSON.stringify(strip.save())))
  expect(next.state).toEqual(strip.state)
})

test('power, level and colour reach the light, which reports every change', async () => {
  const { strip, phone } = await connectedPhone()
  // The position of a number becomes its tag: `values(127, 0)` gives 127 under tag 0 and 0 under
  // tag 1.
  const values = (...numbers: number[]) => tlv.struct(numbers.map((value, tag) => tlv.uint(value, tag)))
  await phone.invoke(onOff(1))
  await phone.invoke({ cluster: Qel.level, command: 0, fields: values(127, 0) })
  await phone.invoke({ cluster: Qel.color, command: 6, fields: values(21, 254, 0) })
  expect(strip.state).toMatchObject({
    isOn: true,
    level: 127,
    colorMode: 'hueSaturation',
    hue: 21,
    saturation: 254,
  })
  // 370 mireds is about 2700 K (1,000,000 / 370). Setting it also moves the colour mode away from
  // hue and saturation.
  await phone.invoke({ cluster: Qel.color, command: 10, fields: values(370, 0) })
  expect(strip.state).toMatchObject({ colorMode: 'temperature', mireds: 370 })
  // One event per request: power, level, colour and temperature make four.
  expect(phone.events).toHaveLength(4)

  // Nobody asked for this change, so the fifth event is the phone's one way to hear of it.
  strip.useRemote({ isOn: false })
  const event = phone.events.at(-1)
  const report = event && light.decodeQelReport(light.decodeQelBody(event.payload))
  expect(report?.[0]).toEqual({ path: { endpoint: 1, cluster: Qel.onOff, item: 0 }, value: tlv.bool(false) })
  // Attribute 8 reads 2 while the mode is temperature, and attribute 7 gives the mireds set above.
  expect(await phone.readAttributes(Qel.color, 8, 7)).toEqual([tlv.uint(2), tlv.uint(370)])
})

test('a length is previewed, committed and confirmed by the next read', async () => {
  // 65535 is the largest number that fits in 16 bits, so the commit below has to get past the end
  // of that range.
  const { strip, phone } = await connectedPhone({ state: { topologyRevision: 65535 } })
  const request = { expectedTopologyRevision: 65535, stripProfileId: 1, activeCutUnits: 40 }
  const preview = (
    await phone.request((s) => OrvoBleCommands.previewTopology(s, request))
  ).decodeTopologyPreview()
  expect(preview).toMatchObject({
    effectiveCutUnits: 40,
    activeLogicalSegments: 40,
    previewRemainingSeconds: 30,
  })
  // Half a second of the 30 is left. It is reported as 1, so the remaining time is rounded up and
  // a running preview doesn't read as finished.
  vi.advanceTimersByTime(29_500)
  const previewed = (await phone.request(OrvoBleCommands.getTopology)).decodeTopology()
  expect(previewed).toMatchObject({
    effectiveCutUnits: 40,
    committedCutUnits: 50,
    previewRemainingSeconds: 1,
  })

  // A commit names the revision from before the preview together with the token the preview handed
  // out.
  const finish = { expectedTopologyRevision: 65535, pendingToken: preview.pendingToken }
  const result = (
    await phone.request((s) => OrvoBleCommands.commitTopology(s, finish))
  ).decodeTopologyFinish()
  // Profile and topology are read afresh after the commit, so the check below rests on what the
  // strip now reports and not on the commit's answer alone.
  const detail = await readProfile(phone)
  expect(detail).toEqual(strip.hardware.profile)
  light.verifyCommittedTopology({
    result,
    authoritativeTopology: (await phone.request(OrvoBleCommands.getTopology)).decodeTopology(),
    stripProfile: light.stripProfileFromDetail(detail),
    expectation: request,
  })
})

test('a preview ends by cancelling it or by itself', async () => {
  const { strip, phone } = await connectedPhone()
  const request = { expectedTopologyRevision: 1, stripProfileId: 1, activeCutUnits: 40, timeoutSeconds: 10 }
  // Can be called again with revision 1, because neither a cancelled nor an expired preview raises
  // the revision.
  const start = async () => {
    const answer = await phone.request((s) => OrvoBleCommands.previewTopology(s, request))
    return { expectedTopologyRevision: 1, pendingToken: answer.decodeTopologyPreview().pendingToken }
  }
  const first = await start()
  const cancelled = await phone.request((s) => OrvoBleCommands.cancelTopology(s, first))
  expect(cancelled.decodeTopologyFinish()).toMatchObject({ cutUnits: 50, topologyRevision: 1 })

  const second = await start()
  // At exactly ten seconds the preview is already over, so its token no longer matches anything
  // and the committed 50 units stay.
  vi.advanceTimersByTime(10_000)
  const late = phone.request((s) => OrvoBleCommands.commitTopology(s, second))
  await expect(late).rejects.toThrow('Topology transaction does not match')
  expect(strip.state).toMatchObject({ cutUnits: 50, topologyRevision: 1, preview: null })
})

/**
 * Puts the profile together from a summary, which gives the counts, and one request for each bus
 * and channel. The result has the shape of a hardware profile, so it can be compared with one
 * directly.
 */
async function readProfile(phone: Awaited<ReturnType<typeof connectedPhone>>['phone']) {
  const summary = (await phone.request(OrvoBleCommands.getProfileSummary)).decodeProfileSummary()
  const buses = []
  const channels = []
  for (let index = 0; index < summary.busCount; index += 1) {
    buses.push((await phone.request((s) => OrvoBleCommands.getProfileBus(s, index))).decodeProfileBus())
  }
  for (let index = 0; index < summary.channelCount; index += 1) {
    channels.push(
      (await phone.request((s) => OrvoBleCommands.getProfileChannel(s, index))).decodeProfileChannel(),
    )
  }
  return { ...summary, buses, channels }
}

test('a strip of tunable white lacks colour and is one segment', async () => {
  // The fields not given here, such as the protocol version and frame limit, keep the usual
  // values.
  const hardware = { profile: CCT_PWM_PROFILE, colorFeatureMap: 16 }
  const { phone } = await connectedPhone({ hardware })
  expect(await readProfile(phone)).toEqual(CCT_PWM_PROFILE)
  // Four attributes are asked for and two come back: 0 and 1 are missing, leaving the feature map
  // of 16 and a single active segment.
  const values = await phone.readAttributes(Qel.color, 0, 1, Qel.featureMap, Qel.activeSegments)
  expect(values).toEqual([tlv.uint(16), tlv.uint(1)])
  const fields = tlv.struct([tlv.uint(0, 0), tlv.uint(0, 1)])
  // Command 6 is the one that set hue and saturation in the power test; a strip without colour
  // refuses it.
  const colored = phone.invoke({ cluster: Qel.color, command: 6, fields })
  await expect(colored).rejects.toThrow(expect.objectContaining({ status: OrvoBleStatus.unsupported }))
})

test('Wi-Fi credentials are tried, and the attempt ends as it should', async () => {
  const { strip, phone } = await connectedPhone()
  const credentials = { ssid: 'Garden', password: 'watering', hidden: true }
  const send = async () =>
    (
      await phone.request((s) => OrvoBleCommands.setWifiCredentials(s, credentials))
    ).decodeWifiProvisioningState()
  const read = async () =>
    (await phone.request(OrvoBleCommands.getWifiProvisioningState)).decodeWifiProvisioningState()

  // Attempt 0 means nothing was tried yet; the first attempt below gets 1.
  expect(await read()).toMatchObject({ phase: 'idle', attemptId: 0 })
  expect(await send()).toMatchObject({
    phase: 'applying',
    hasCandidate: true,
    attemptId: 1,
    remainingSeconds: 30,
  })
  // Three seconds are enough for the attempt to end. On success the candidate moves into `stored`.
  vi.advanceTimersByTime(3000)
  expect(await read()).toMatchObject({ phase: 'connected', wifiConnected: true, hasCandidate: false })
  expect(strip.state.wifi.stored).toEqual(credentials)

  // `strip.state` is the live object the strip works on, so writing the outcome here decides how
  // the next attempt ends.
  Object.assign(strip.state.wifi, { outcome: 'connectTimeout', networkReason: 15 })
  await send()
  vi.advanceTimersByTime(3000)
  expect(await read()).toMatchObject({ phase: 'failed', lastError: 'connectTimeout', networkReason: 15 })
  // No time passes after this third attempt starts, so the cancellation meets it while it is still
  // being applied.
  await send()
  const cancelled = await phone.request(OrvoBleCommands.cancelWifiProvisioning)
  expect(cancelled.decodeWifiProvisioningState()).toMatchObject({
    hasCandidate: false,
    lastError: 'cancelled',
  })
})

test('shows start, tell what they are, and stop', async () => {
  // With a limit of 20 bytes in both directions, longer requests and answers have to travel in
  // pieces.
  const { strip, phone } = await connectedPhone({}, 20)
  const readShow = async () => {
    const [loop, ...parts] = await phone.readAttributes(
      Qel.color,
      Qel.loop,
      Qel.sequence,
      Qel.defaults,
      Qel.target,
    )
    // Attributes absent from the report come out as undefined, and the decoder is given null for
    // them.
    const [sequence = null, defaults = null, target = null] = parts
    return light.decodeQelRecipe(light.uint(loop), sequence, defaults, target)
  }
  await phone.invoke(light.qelColorShowStart(recipe))
  expect(await phone.readAttributes(Qel.color, Qel.active)).toEqual([tlv.bool(true)])
  expect(await readShow()).toEqual(recipe)

  const color = { source: 'cct', value1: 262, value2: 0, brightness: 254 } as const
  // Segments 0 to 49, which is the whole length of a strip with 50 cut units.
  await phone.invoke(light.qelColorShowStaticRanges([{ start: 0, count: 50, color }]))
  expect(strip.state.show).toEqual({ kind: 'static', ranges: [{ start: 0, count: 50, color }] })
  // A static show has ranges but no recipe behind it, so reading it as a recipe has to fail.
  await expect(readShow()).rejects.toThrow('qel_recipe_builtin_required')
  const other = { ...color, value1: 154 }
  // Two segments laid over a range of 50 split it in three: 0 to 9 keep the old colour, 10 and 11
  // get the new one, and 12 to 49 keep the old. The counts 10 + 2 + 38 still add up to 50.
  await phone.invoke(light.qelColorShowStaticRanges([{ start: 10, count: 2, color: other }]))
  expect(strip.state.show).toEqual({
    kind: 'static',
    ranges: [
      { start: 0, count: 10, color },
      { start: 10, count: 2, color: other },
      { start: 12, count: 38, color },
    ],
  })
  // Starting at 1, a count of 50 would reach segment 50, one past the last.
  const tooLong = phone.invoke(light.qelColorShowStaticRanges([{ start: 1, count: 50, color }]))
  await expect(tooLong).rejects.toThrow(expect.objectContaining({ status: OrvoBleStatus.segmentOutOfRange }))

  await phone.invoke(light.qelColorShowStop())
  expect(strip.state.show).toBeNull()
  await expect(readShow()).rejects.toThrow(light.QelStatusError)
})

test('scenes are stored, listed, viewed, recalled and removed', async () => {
  const { strip, phone } = await connectedPhone()
  const key = { groupId: 7, sceneId: 1 }
  const only = async (request: light.QelRequest) => (await phone.invoke(request))[0] ?? expect.unreachable()
  const members = async () => light.decodeQelSceneMembership(await only(light.qelSceneMembership(7)))

  await only(light.qelScene({ command: 0, ...key, recipe }))
  // There is room for 79 scenes, so 78 are free after the first; removing it gives the place back.
  expect(await members()).toEqual({ groupId: 7, sceneIds: [1], capacity: 78 })
  expect(light.decodeQelScene(await only(light.qelScene({ command: 1, ...key })))).toEqual({ ...key, recipe })
  // The light was off until now, so this also shows that a recall switches it on.
  await only(light.qelScene({ command: 5, ...key, transitionTime: 0 }))
  expect(strip.state).toMatchObject({ isOn: true, show: { kind: 'recipe', recipe } })
  await only(light.qelScene({ command: 2, ...key }))
  expect(await members()).toMatchObject({ sceneIds: [], capacity: 79 })
  const missing = only(light.qelScene({ command: 5, ...key, transitionTime: 0 }))
  await expect(missing).rejects.toThrow(expect.objectContaining({ status: OrvoBleStatus.sceneNotFound }))
})

test('schedules are kept, run and reported', async () => {
  const { strip, phone } = await connectedPhone()
  // Schedule commands carry their own result in the response, so a completed invoke doesn't yet
  // mean success and has to be checked separately.
  const succeed = async (request: light.QelRequest) => {
    const [response] = await phone.invoke(request)
    light.requireQelScheduleSuccess(request, response ?? expect.unreachable())
  }
  const readTable = async () => {
    const [table, runs] = await phone.readAttributes(
      Qel.universalSchedule,
      Qel.scheduleTable,
      Qel.lastRunStatus,
    )
    if (!table || !runs) return expect.unreachable()
    return { schedules: light.decodeQelScheduleTable(table), runs: light.decodeQelScheduleRunStatus(runs) }
  }
  const schedule: light.QelSchedule = {
    id: 7,
    name: 'Evening',
    enabled: true,
    type: 'weekly',
    weekdayMask: 127,
    transitions: [{ timeReference: 'sunset', minuteOfDay: 0, offsetMinutes: 10, groupId: 7, sceneId: 1 }],
  }
  // Without a clock the strip can't tell when to run anything, so the first attempt to add a
  // schedule is refused until the time is set.
  await expect(succeed(light.qelAddSchedule(schedule))).rejects.toThrow(
    expect.objectContaining({ status: OrvoBleStatus.clockUnavailable }),
  )
  await phone.invoke(light.qelSetUtcTime(new Date()))
  await succeed(light.qelAddSchedule(schedule))
  await succeed(light.qelUpdateSchedule({ ...schedule, name: 'Night' }))
  await succeed(light.qelToggleSchedule(7, false))
  // This runs although the schedule was just disabled, as `runSchedule` doesn't look at `enabled`.
  // Scene 1 of group 7 isn't stored yet, so the run fails, and the one after the scene is added
  // succeeds.
  strip.runSchedule(7)
  await phone.invoke(light.qelScene({ command: 0, groupId: 7, sceneId: 1, recipe }))
  strip.runSchedule(7)
  // The newest run stands first, so the success precedes the failure. Fake time stood still
  // between them, which gives both the same timestamp.
  const run = { entryId: 7, timestampSeconds: Date.now() / 1000, status: 0, errorCode: null }
  expect(await readTable()).toEqual({
    schedules: [{ ...schedule, name: 'Night', enabled: false }],
    runs: [run, { ...run, status: 1, errorCode: OrvoBleStatus.sceneNotFound }],
  })
  expect(strip.state.show).toEqual({ kind: 'recipe', recipe })

  await succeed(light.qelRemoveSchedule(7))
  await expect(succeed(light.qelRemoveSchedule(7))).rejects.toThrow(
    expect.objectContaining({ status: OrvoBleStatus.scheduleNotFound }),
  )
  // Removing all schedules succeeds even when none is left.
  await succeed(light.qelRemoveAllSchedules())
})

test('music passes between the fragments of a request and gets no answer', async () => {
  const { strip, phone } = await connectedPhone()
  const sound = {
    frameSequence: 258,
    gateOpen: true,
    volume: 1,
    bass: 2,
    mid: 3,
    high: 4,
    visualConfidence: 5,
    visualSequence: 6,
  }
  const payload = light.qelInvokeRequest(1, [light.qelColorShowStart(recipe)])
  const show = new light.OrvoBleFrame({ control: 8, sequence: 9, opcode: 2, payload })
  // After each piece of the request a complete music frame goes out in pieces of its own. Joined
  // in one buffer, the two would spoil each other.
  for (const fragment of light.splitOrvoBleFrame(show, 16)) {
    await strip.write(service, rx, fragment)
    for (const piece of light.splitOrvoBleFrame(OrvoBleCommands.pushMusicFeatures(8, sound), 16)) {
      await strip.write(service, rx, piece)
    }
  }
  expect(strip.state.show).toEqual({ kind: 'recipe', recipe })
  // One music frame follows each piece, so more than two of them prove that the request really was
  // split.
  expect(strip.state.musicFrames.length).toBeGreaterThan(2)
  expect(strip.state.musicFrames[0]).toEqual(sound)
  // The answer to the greeting was already taken, so what remains is the single answer to the show
  // request.
  expect(phone.answers.map(({ opcode }) => opcode)).toEqual([OrvoBleOpcode.qelBody])
})

test('before a firmware update it answers, then leaves', async () => {
  const { strip, phone } = await connectedPhone()
  expect((await phone.request(OrvoBleCommands.enterBleOta)).data).toHaveLength(0)
  // The answer has arrived and the link still stands; it falls 200 ms later.
  expect([strip.state.isUpdatingFirmware, phone.isConnected]).toEqual([true, true])
  vi.advanceTimersByTime(200)
  expect(phone.isConnected).toBe(false)
})

test('its faults', async () => {
  const { strip, phone } = await connectedPhone()
  const switchOn = () => phone.invoke(onOff(1))

  // Given no opcode, the refusal applies to QEL bodies and plain requests alike, and the light
  // stays off.
  strip.refuse(OrvoBleStatus.busy)
  await expect(switchOn()).rejects.toThrow(expect.objectContaining({ status: OrvoBleStatus.busy }))
  await expect(phone.request(OrvoBleCommands.getTopology)).rejects.toThrow('Device is busy')
  expect(strip.state.isOn).toBe(false)

  // Faults add up until `recover` is called, so each case begins by clearing the one before.
  strip.recover()
  strip.loseAnswers(OrvoBleOpcode.qelBody)
  await expect(switchOn()).rejects.toThrow('no_answer')
  await phone.request(OrvoBleCommands.getTopology)
  // The light is on although the phone heard nothing: the request was carried out and just its
  // answer was lost.
  expect(strip.state.isOn).toBe(true)

  strip.recover()
  strip.answerAfter(500)
  await expect(phone.invoke(onOff(0))).rejects.toThrow('no_answer')
  expect(strip.state.isOn).toBe(false)
  vi.advanceTimersByTime(500)
  // Emptied here because a late answer left behind would be popped by the silent case below, which
  // expects none.
  expect(phone.answers.splice(0)).toHaveLength(1)

  strip.recover()
  // The status byte comes first and survives the cut, so the request itself succeeds. Too little
  // data is left behind it, and decoding fails.
  strip.changeAnswers(OrvoBleOpcode.getTopology, (payload) => payload.subarray(0, 7))
  const short = await phone.request(OrvoBleCommands.getTopology)
  expect(() => short.decodeTopology()).toThrow('GET_TOPOLOGY response data must be 10 bytes')

  strip.recover()
  strip.goSilent()
  await expect(switchOn()).rejects.toThrow('no_answer')
  // The light was switched off two cases earlier, so false shows that the silent strip didn't
  // carry out the request.
  expect([strip.state.isOn, strip.advertise()]).toEqual([false, null])
  strip.loseLink()
  expect(phone.isConnected).toBe(false)
})

test('noise changes nothing and leaves it able to answer', async () => {
  const { strip, phone } = await connectedPhone()
  // A copy is needed: the strip changes its state in place, and comparing the object with itself
  // would always succeed.
  const before = structuredClone(strip.state)
  // The seed makes a failing run repeatable with the same bytes.
  const random = seededRandom(9)
  for (let round = 0; round < 500; round += 1) await strip.write(service, rx, randomBytes(random, 244))
  expect(strip.state).toEqual(before)
  // Noise may have left half a frame in the strip's buffers. Reconnecting clears them but also
  // forgets the greeting, so the phone greets again.
  phone.connect()
  await phone.greet()
  await phone.request(OrvoBleCommands.getTopology)
})
