/*
 * These tests run the session's switch to the updater against a simulated strip under fake time.
 * The first follows a strip that goes, the table holds strips that refuse, stay silent or stay
 * connected, and the last has no updater. Pending calls need the clock moved forward before they
 * can settle.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  ORVO_BLE_FEATURE_FRAGMENTATION,
  ORVO_BLE_FEATURE_QEL_BODY,
  OrvoBleOpcode,
  OrvoBleStatus,
} from '../../../light-protocol'
import { connectedStrip } from '../../../simulator/connected-strip.fixture'
import type { SimulatedLightStrip } from '../../../simulator/light-strip/light-strip'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

const { enterBleOta } = OrvoBleOpcode

test('the strip leaves for its updater', async () => {
  const { strip, session, radio } = await connectedStrip()
  const entry = session.enterBleOta()
  await vi.advanceTimersByTimeAsync(300)
  await entry
  expect([strip.state.isUpdatingFirmware, radio.connectedIds]).toEqual([true, []])
  // Once the strip has left, the connection guard fails before anything is sent.
  await expect(session.enterBleOta()).rejects.toThrow('ota_connection_required')
})

const faults: { code: string; fault: (strip: SimulatedLightStrip) => void }[] = [
  { code: 'ota_not_supported', fault: (strip) => strip.refuse(OrvoBleStatus.unsupported, enterBleOta) },
  { code: 'ota_enter_failed', fault: (strip) => strip.refuse(OrvoBleStatus.busy, enterBleOta) },
  { code: 'ota_enter_failed', fault: (strip) => strip.loseRequests(enterBleOta) },
  {
    code: 'ota_enter_ack_invalid',
    // The extra byte ends up as data in an answer that must have none.
    fault: (strip) => strip.changeAnswers(enterBleOta, (payload) => Uint8Array.of(...payload, 1)),
  },
  {
    // It only says that it will go.
    code: 'ota_disconnect_timeout',
    fault: (strip) => {
      strip.refuse(OrvoBleStatus.busy, enterBleOta)
      // Byte 0 is the status, so the refused request now looks accepted while the strip stays
      // connected.
      strip.changeAnswers(enterBleOta, (payload) => payload.with(0, OrvoBleStatus.ok))
    },
  },
]

test.each(faults)('a strip that stays fails with $code', async ({ code, fault }) => {
  const { strip, session } = await connectedStrip()
  fault(strip)
  const entry = expect(session.enterBleOta()).rejects.toThrow(code)
  // 100 checks with 100 ms after each take 10,000 ms, so the slowest case just ends here.
  await vi.advanceTimersByTimeAsync(10_000)
  await entry
})

test('a strip without an updater isn’t asked', async () => {
  const featureBits = ORVO_BLE_FEATURE_FRAGMENTATION | ORVO_BLE_FEATURE_QEL_BODY
  const { session, requests } = await connectedStrip({ hardware: { featureBits } })
  await expect(session.enterBleOta()).rejects.toThrow('ota_not_supported')
  expect(requests).toEqual([])
})
