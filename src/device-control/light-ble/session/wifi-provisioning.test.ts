/*
 * These tests cover reading, sending and cancelling Wi-Fi credentials through a session with a
 * simulated strip. Most of them spoil answers or requests by opcode, then check the result and the
 * order of opcodes that reached the strip. Time is fake, so response timeouts and the waits of the
 * recovery pass only when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  ORVO_BLE_FEATURE_FRAGMENTATION,
  ORVO_BLE_FEATURE_QEL_BODY,
  OrvoBleOpcode,
  OrvoBleStatus,
} from '../../../light-protocol'
import { connectedStrip } from '../../../simulator/connected-strip.fixture'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

const { getWifiProvisioningState, setWifiCredentials, cancelWifiProvisioning } = OrvoBleOpcode
const hedge = { ssid: 'Hedge', password: 'green thumbs', hidden: false }
const pond = { ssid: 'Pond', password: '', hidden: true }

/** The status and revisions of an answer, without its data. */
const withoutState = (payload: Uint8Array) => payload.slice(0, 5)

test('the strip joins the network that it is sent', async () => {
  const { strip, session } = await connectedStrip()
  expect(await session.setWifiCredentials(hedge)).toMatchObject({ phase: 'applying', attemptId: 1 })
  await vi.advanceTimersByTimeAsync(3000)
  expect(await session.readWifiProvisioningState()).toMatchObject({ phase: 'connected', wifiConnected: true })
  expect(strip.state.wifi.stored).toEqual(hedge)
  // This attempt is still a candidate when the cancellation arrives, so it ends as cancelled.
  await session.setWifiCredentials(pond)
  expect(await session.cancelWifiProvisioning()).toMatchObject({ phase: 'failed', lastError: 'cancelled' })
})

test('credentials whose answer gets lost are found on the strip, and not sent twice', async () => {
  const { strip, session, requests } = await connectedStrip()
  strip.loseAnswers(setWifiCredentials)
  const beforeWrite = vi.fn()
  const submission = session.setWifiCredentials(hedge, beforeWrite)
  // The submission times out after 8000 ms, and the first recovery read follows 250 ms later.
  await vi.advanceTimersByTimeAsync(8250)
  expect(await submission).toMatchObject({ attemptId: 1 })
  expect(beforeWrite).toHaveBeenCalledOnce()
  // 32 reads the earlier attempt number, 33 sends the credentials, and the second 32 finds the new
  // attempt.
  expect(requests.map(({ opcode }) => opcode)).toEqual([32, 33, 32])
})

test('credentials that never arrived fail, although the strip is on its old network', async () => {
  // The strip keeps reporting attempt 4 without a candidate. That equals the number read before
  // the submission, so it doesn't count as news.
  const wifi = { stored: pond, candidate: null, attemptId: 4, lastError: 'none', networkReason: 0 } as const
  const { strip, session } = await connectedStrip({
    state: { wifi: { ...wifi, outcome: 'none', joinMs: 0 } },
  })
  strip.loseRequests(setWifiCredentials)
  const submission = vi.fn()
  session.setWifiCredentials(hedge).catch(submission)
  // The timeout and all three recovery waits add up to 10,500 ms; this stops one millisecond
  // before the last read.
  await vi.advanceTimersByTimeAsync(8000 + 250 + 750 + 1499)
  expect(submission).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  const { message } = submission.mock.calls[0]?.[0] ?? {}
  // The caller gets the timeout of the submission itself (33), not an error from the reads that
  // searched for it.
  expect(message).toMatch(/^orvoble_response_timeout:\d+:33$/)
})

test('the search for lost credentials goes on while the strip is busy, and ends with a refusal', async () => {
  const { strip, session, requests } = await connectedStrip()
  // This leaves a state in the session, so the submission needs no read of its own beforehand and
  // the list starts with 33.
  await session.readWifiProvisioningState()
  strip.changeAnswers(setWifiCredentials, withoutState)
  strip.refuse(OrvoBleStatus.busy, getWifiProvisioningState)
  requests.length = 0
  const submission = expect(session.setWifiCredentials(hedge)).rejects.toMatchObject({
    message: 'Device rejected an invalid parameter',
    opcode: getWifiProvisioningState,
  })
  // The read at 250 ms meets the busy status. The next comes at 250 + 750 = 1000 ms and meets the
  // refusal, which ends the search before its third read.
  await vi.advanceTimersByTimeAsync(500)
  strip.refuse(OrvoBleStatus.invalidParameter, getWifiProvisioningState)
  await vi.advanceTimersByTimeAsync(500)
  await submission
  expect(requests.map(({ opcode }) => opcode)).toEqual([33, 32, 32])
})

test('a refusal that tells the strip’s state carries it', async () => {
  const { strip, session } = await connectedStrip()
  // Only the status byte changes; the state behind it stays, so the error can carry attempt 1.
  strip.changeAnswers(setWifiCredentials, (payload) => payload.with(0, OrvoBleStatus.invalidParameter))
  await expect(session.setWifiCredentials(hedge)).rejects.toMatchObject({
    name: 'WifiProvisioningProtocolError',
    message: '设备未返回配网错误',
    state: { attemptId: 1 },
  })
  // A timeout status that comes with a new attempt number, here 2 after 1, counts as a successful
  // submission.
  strip.changeAnswers(setWifiCredentials, (payload) => payload.with(0, OrvoBleStatus.timeout))
  expect(await session.setWifiCredentials(hedge)).toMatchObject({ attemptId: 2 })
})

test('an answer without the state is followed by a question for it', async () => {
  const { strip, session, requests } = await connectedStrip()
  strip.changeAnswers(cancelWifiProvisioning, withoutState)
  expect(await session.cancelWifiProvisioning()).toMatchObject({ phase: 'idle' })
  // A read asks once more when the state is missing, and the second short answer fails in
  // decoding. That makes two of the three trailing 32s; the first belongs to the cancellation.
  strip.changeAnswers(getWifiProvisioningState, withoutState)
  await expect(session.readWifiProvisioningState()).rejects.toThrow('must be 8 bytes')
  expect(requests.map(({ opcode }) => opcode)).toEqual([34, 32, 32, 32])
})

test('a strip without Wi-Fi is sent no credentials', async () => {
  const featureBits = ORVO_BLE_FEATURE_FRAGMENTATION | ORVO_BLE_FEATURE_QEL_BODY
  const { session, requests } = await connectedStrip({ hardware: { featureBits } })
  await expect(session.setWifiCredentials(hedge)).rejects.toThrow('light_wifi_provisioning_unsupported')
  expect(requests).toEqual([])
})
