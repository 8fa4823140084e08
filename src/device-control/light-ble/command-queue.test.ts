/*
 * Runs LightCommandQueue against a simulated strip and checks how requests are written, matched
 * with answers, timed out, refused and cancelled. Each test gets a started queue from
 * startedQueue, then slows, silences or breaks the strip or the radio and moves a fake clock
 * forward. What reached the strip is read from requests and strip.state, and what the queue made
 * of incoming bytes from the onEvent and onProtocolIssue mocks. Sequence numbers in the
 * expectations count on the greeting having used number 0.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  createGetTopologyCommand,
  createGetWifiProvisioningStateCommand,
  createHelloCommand,
  createPushMusicFeaturesCommand,
  createSetWifiCredentialsCommand,
  ORVO_BLE_UUIDS,
  OrvoBleControl,
  OrvoBleFrame,
  OrvoBleOpcode,
  OrvoBleStatus,
  Qel,
  qelInvokeRequest,
  qelReadRequest,
} from '../../light-protocol'
import { encodeQelBody } from '../../light-protocol/qel/body'
import { linkedStrip } from '../../simulator/connected-strip.fixture'
import type { SimulatedLightStripOptions } from '../../simulator/light-strip/light-strip'
import { LightCommandQueue } from './command-queue'

// Time limits and radio delays run on the fake clock, so they pass only when a test advances it.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

/**
 * The names take the strip's side: the queue writes to rx and listens on tx.
 */
const { service: serviceUuid, rx, tx } = ORVO_BLE_UUIDS

/** A queue that has greeted its strip; `hear` hands it bytes as if the strip had sent them. */
async function startedQueue(options?: SimulatedLightStripOptions) {
  const garden = await linkedStrip(options)
  const { transport, requests } = garden
  // Has to be in place before start, because hear takes the notification listener from the first
  // recorded subscribe call.
  const subscribe = vi.spyOn(transport, 'subscribe')
  const onEvent = vi.fn()
  const onProtocolIssue = vi.fn()
  const queue = new LightCommandQueue(
    transport,
    { serviceUuid, characteristicUuid: rx },
    { serviceUuid, characteristicUuid: tx },
    { onEvent, onProtocolIssue },
  )
  // Requests throw orvoble_queue_not_started until this is done.
  await queue.start()
  await queue.execute((sequence) => createHelloCommand(sequence))
  // Forgets the greeting but keeps the same array, which the tests go on reading. Its number 0
  // stays used, so the first request of a test gets 1.
  requests.length = 0
  const hear = (frame: OrvoBleFrame) => subscribe.mock.calls[0]?.[1](frame.encode())
  return { ...garden, queue, hear, onEvent, onProtocolIssue }
}

const credentials = { ssid: 'Hedge', password: 'green thumbs', hidden: false }
const sendCredentials = (sequence: number) => createSetWifiCredentialsCommand(sequence, credentials)
const powerOn = (messageId = 7) => qelInvokeRequest(messageId, [{ cluster: Qel.onOff, command: 1 }])
const music = { frameSequence: 0, gateOpen: true, volume: 9, bass: 0, mid: 0, high: 0 }
const pushMusic = (sequence: number) =>
  createPushMusicFeaturesCommand(sequence, { ...music, visualConfidence: 0, visualSequence: 0 })

test('long requests travel in pieces that don’t mix, and answers find their requests in any order', async () => {
  const { queue, transport, strip } = await startedQueue()
  const write = vi.spyOn(transport, 'write')
  // The credentials need 51 bytes, so a limit of 20 splits them into 20, 20 and 11.
  queue.setPeerMaxRxFrame(20)
  strip.answerAfter(500)
  const wifi = queue.execute(sendCredentials)
  const topology = queue.execute(createGetTopologyCommand)
  // Lets the writes run without letting time pass, so that no answer has come yet.
  await vi.advanceTimersByTimeAsync(0)
  // The topology request was made while the first one was being written, yet its piece comes after
  // all three.
  expect(write.mock.calls.map(([, bytes, options]) => [bytes.length, options?.transactionLabel])).toEqual([
    [20, 'orvoble-33-1of3'],
    [20, 'orvoble-33-2of3'],
    [11, 'orvoble-33-3of3'],
    [6, 'orvoble-80-1of1'],
  ])
  await vi.advanceTimersByTimeAsync(500)
  expect((await topology).decodeTopology()).toMatchObject({ committedCutUnits: 50 })
  expect((await wifi).decodeWifiProvisioningState()).toMatchObject({ hasCandidate: true })
})

test('a silent strip fails the request, whose number isn’t used again at once', async () => {
  const { queue, strip, requests } = await startedQueue()
  strip.goSilent()
  // The expectations are attached before the clock moves, so that the rejections find a handler.
  // The messages end in sequence number and opcode: request 1 with opcode 32, request 2 with
  // opcode 2.
  const failures = Promise.all([
    expect(queue.execute(createGetWifiProvisioningStateCommand)).rejects.toThrow(
      'orvoble_response_timeout:1:32',
    ),
    expect(queue.executeQel(powerOn(), 3000)).rejects.toThrow('orvoble_response_timeout:2:2'),
  ])
  await vi.advanceTimersByTimeAsync(8000)
  await failures
  strip.recover()
  await queue.execute(createGetTopologyCommand)
  // Numbers 1 and 2 are free again, but the next request gets 3. A late answer to either of them
  // would find no new request under its number.
  expect(requests.map(({ sequence }) => sequence)).toEqual([1, 2, 3])
})

test('a request that timed out in the row is still written, unless it changes the light', async () => {
  const { queue, radio, strip, requests } = await startedQueue()
  // Holds the first write for 3 seconds, so the two requests behind it pass their limit of 1
  // second while still waiting for their turn.
  radio.faults = [{ at: 'write', effect: { delayMs: 3000 } }]
  const first = queue.execute(createGetTopologyCommand)
  const beforeWrite = vi.fn()
  const late = Promise.all([
    expect(queue.executeQel(powerOn(), 1000, beforeWrite)).rejects.toThrow('orvoble_response_timeout'),
    expect(queue.execute(createGetWifiProvisioningStateCommand, { timeoutMs: 1000 })).rejects.toThrow(
      'orvoble_response_timeout',
    ),
  ])
  await vi.advanceTimersByTimeAsync(6000)
  await Promise.all([first, late])
  // The power command is missing. executeQel looks before each piece whether its request is still
  // pending, while the writing in execute doesn't, so the plain read still goes out.
  expect(requests.map(({ opcode }) => opcode)).toEqual([
    OrvoBleOpcode.getTopology,
    OrvoBleOpcode.getWifiProvisioningState,
  ])
  expect(beforeWrite).not.toHaveBeenCalled()
  expect(strip.state.isOn).toBe(false)
})

type Send = (queue: LightCommandQueue, beforeWrite: () => void) => Promise<unknown>
/**
 * Both ways are tested because executeQel has a write loop of its own, apart from the one behind
 * execute.
 */
const sendings: [string, Send][] = [
  ['command', (queue, beforeWrite) => queue.executeQel(powerOn(), 8000, beforeWrite)],
  ['plain request', (queue, beforeWrite) => queue.execute(sendCredentials, { beforeWrite })],
]

test.each(sendings)('a step before each write of a %s can keep the rest back', async (_, send) => {
  const { queue, strip, requests } = await startedQueue()
  queue.setPeerMaxRxFrame(20)
  // The first call passes and the second throws, so one piece is written and the next is held
  // back. The strip never has a whole request to act on.
  const beforeWrite = vi.fn().mockImplementationOnce(() => {})
  beforeWrite.mockImplementation(() => {
    throw new Error('workspace_scope_changed')
  })
  await expect(send(queue, beforeWrite)).rejects.toThrow('workspace_scope_changed')
  expect(beforeWrite).toHaveBeenCalledTimes(2)
  expect([requests, strip.state.isOn]).toEqual([[], false])
})

test('a refusal fails the request, unless the caller wants to read it', async () => {
  const { queue, strip, onProtocolIssue } = await startedQueue()
  strip.refuse(OrvoBleStatus.busy)
  const refused = queue.execute(createGetTopologyCommand)
  await expect(refused).rejects.toMatchObject({ message: 'Device is busy', status: 7, opcode: 80 })
  // Without the option, assertOk would turn the same answer into an error, as it did just above.
  const { status } = await queue.execute(createGetTopologyCommand, { allowErrorResponse: true })
  expect(status).toBe(OrvoBleStatus.busy)
  expect(onProtocolIssue).not.toHaveBeenCalled()
})

test('an answer to another question fails a command at once, and one to another request is ignored', async () => {
  const { queue, strip, hear, onProtocolIssue } = await startedQueue()
  // Changes one byte of the answer's body, which still decodes but then fails the check of message
  // id and opcode.
  strip.changeAnswers(OrvoBleOpcode.qelBody, (payload) => payload.with(1, 99))
  const mismatch = 'qel_response_message_or_opcode_mismatch'
  await expect(queue.executeQel(powerOn())).rejects.toThrow(mismatch)
  // Besides failing the command, the mismatch is reported, because it isn't an
  // OrvoBleProtocolError as a refusal is.
  expect(onProtocolIssue.mock.calls).toEqual([[mismatch]])

  strip.answerAfter(100)
  const topology = queue.execute(createGetTopologyCommand)
  const control = OrvoBleControl.responseComplete
  // Number 2 is that of the waiting topology request, but its opcode is 80 and not 81. The frame
  // is dropped before the request is forgotten, so the real answer still finds it.
  hear(new OrvoBleFrame({ control, sequence: 2, opcode: 81, payload: new Uint8Array(5) }))
  await vi.advanceTimersByTimeAsync(100)
  expect((await topology).isOk).toBe(true)
})

test('of the strip’s own messages, reports are handed on and nonsense is reported', async () => {
  const { queue, hear, onEvent, onProtocolIssue } = await startedQueue()
  const event = (opcode: number) =>
    new OrvoBleFrame({
      control: OrvoBleControl.eventComplete,
      sequence: 0,
      opcode: OrvoBleOpcode.qelBody,
      payload: encodeQelBody({ opcode, messageId: 0, entries: [] }),
    })
  // A well-formed event that isn't a report is dropped silently, which is why three bad messages
  // lead to only two issues below.
  hear(event(Qel.invokeResponse))
  hear(new OrvoBleFrame({ ...event(Qel.reportData), control: OrvoBleControl.eventComplete | 3 }))
  // A body of one byte can't be decoded. The error is caught for this piece alone and reported.
  hear(new OrvoBleFrame({ ...event(Qel.reportData), payload: Uint8Array.of(1) }))
  expect(onEvent).not.toHaveBeenCalled()
  expect(onProtocolIssue.mock.calls).toEqual([
    ['ORVO-BLE fragment does not belong to the active logical frame'],
    ['qel_body_truncated'],
  ])
  hear(event(Qel.reportData))
  expect(onEvent).toHaveBeenCalledOnce()
  expect((await queue.execute(createGetTopologyCommand)).isOk).toBe(true)
})

test('a stopped queue fails what waits, and what comes late harms no request of the next start', async () => {
  const { queue, radio, strip } = await startedQueue()
  // Keeps the old request's write under way while the queue is stopped and started again.
  radio.faults = [{ at: 'write', effect: { delayMs: 1000 } }]
  const old = expect(queue.execute(createGetTopologyCommand)).rejects.toThrow('orvoble_session_closed')
  // Finishes after the stop. By then the generation has changed, so it must not release its
  // number, which may belong to a new request.
  const oldMusic = queue.sendLatestOnly(pushMusic)
  await queue.stop('orvoble_session_closed')
  await expect(queue.execute(createGetTopologyCommand)).rejects.toThrow('orvoble_queue_not_started')
  await expect(queue.sendLatestOnly(pushMusic)).rejects.toThrow('orvoble_queue_not_started')

  await queue.start()
  strip.answerAfter(500)
  const requests = [createGetTopologyCommand, createGetWifiProvisioningStateCommand].map((build) =>
    queue.execute(build),
  )
  await vi.advanceTimersByTimeAsync(5000)
  await Promise.all([old, oldMusic])
  const answers = await Promise.all(requests)
  // Numbering starts at 0 again after the stop. The old topology request had number 1, so a late
  // answer to it would meet opcode 32 there and be ignored.
  expect(answers.map(({ sequence, opcode }) => [sequence, opcode])).toEqual([
    [0, 80],
    [1, 32],
  ])
})

test('music overtakes the requests that wait to be written', async () => {
  const { queue, radio, strip } = await startedQueue()
  radio.faults = [{ at: 'write', effect: { delayMs: 1000 } }]
  const requests = [queue.execute(createGetTopologyCommand), queue.execute(createGetTopologyCommand)]
  // This write doesn't take a turn in the row, so it goes out while the first request is still
  // held up.
  const pushed = queue.sendLatestOnly(pushMusic)
  await vi.advanceTimersByTimeAsync(1000)
  await pushed
  expect(strip.state.musicFrames).toMatchObject([{ volume: 9 }])
  // A topology request asks for an answer, and sendLatestOnly has nothing that would wait for one.
  await expect(queue.sendLatestOnly(createGetTopologyCommand)).rejects.toThrow(
    'orvoble_latest_only_requires_no_ack_frame',
  )
  await vi.advanceTimersByTimeAsync(1000)
  await Promise.all(requests)
})

test('requests end with the notifications, and a lost link refuses new ones', async () => {
  const { queue, radio, strip } = await startedQueue()
  strip.goSilent()
  const waiting = expect(queue.execute(createGetTopologyCommand)).rejects.toThrow(
    /^orvoble_notification_error:ble_/,
  )
  // Gets the request written, so that it is waiting for its answer when the notifications break.
  await vi.advanceTimersByTimeAsync(0)
  radio.breakNotifications(strip.id)
  await waiting
  // Cancelling keeps the subscription, so the queue still counts as started. What refuses the
  // request is the transport, which is no longer current.
  await expect(queue.execute(createGetTopologyCommand)).rejects.toThrow('ble_stale_session')
})

test('what isn’t a proper request is refused before it takes a number', async () => {
  const { queue, requests } = await startedQueue()
  // 11 is below the smallest frame limit, and 12.5 isn't a whole number.
  for (const length of [11, 12.5]) {
    expect(() => queue.setPeerMaxRxFrame(length)).toThrow('orvoble_peer_max_rx_frame_invalid')
  }
  // A report is an answer and not a question, so executeQel finds no matching answer opcode and
  // throws before a number is drawn.
  const report = encodeQelBody({ opcode: Qel.reportData, messageId: 1, entries: [] })
  await expect(queue.executeQel(report)).rejects.toThrow('qel_request_opcode')
  const invalid = (sequence: number) =>
    createSetWifiCredentialsCommand(sequence, { ...credentials, ssid: '' })
  await expect(queue.execute(invalid)).rejects.toThrow(RangeError)
  const path = { endpoint: Qel.endpoint, cluster: Qel.onOff, item: 0 }
  expect(await queue.executeQel(qelReadRequest(5, [path]))).toMatchObject({ messageId: 5 })
  // The builder that threw had drawn number 1. It was released, but the allocator moves on, so the
  // read goes out as 2.
  expect(requests.map(({ sequence }) => sequence)).toEqual([2])
})
