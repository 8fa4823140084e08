/*
 * Tests the provisioning controller together with the bridge and its error codes, on top of a
 * simulated phone. The tests build the controller through openTool, read the network, start a task
 * without awaiting it, and then move the fake clock until the simulated phone answers or the limit
 * runs out. The last test calls the result normalizer directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EspTouch } from '../../../platform/esp-touch'
import { createSimulatedEspTouch } from '../../../simulator/esp-touch'
import {
  getEspTouchNetworkInfo,
  normalizeEspTouchResult,
  startEspTouchProvisioning,
} from './esp-touch-bridge'
import { EspTouchProvisioningController } from './esp-touch-provisioning-controller'

// The limit and the simulated answers wait on timers, so fake ones let 70 seconds pass at once.
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

/**
 * Null stands for a phone without the native module. The default applies to undefined alone, so an
 * explicit null gets through to the bridge.
 */
function openTool(phone: EspTouch | null = createSimulatedEspTouch()) {
  return new EspTouchProvisioningController({
    getNetworkInfo: (interactive) => getEspTouchNetworkInfo(interactive, phone),
    start: (password) => startEspTouchProvisioning(password, phone),
    cancel: () => phone?.cancelProvisioning(),
  })
}

test('a device nearby takes the password of the phone’s Wi-Fi', async () => {
  const tool = openTool()
  // No network has been read yet, so start returns at once and the status stays 'idle'.
  await tool.start('too early')
  expect(tool.snapshot.status).toBe('idle')
  await tool.loadNetwork(true)
  expect(tool.snapshot).toMatchObject({
    status: 'ready',
    network: { ssid: 'Garden', bssid: 'A4:2B:B0:11:22:33' },
  })

  // Awaiting the task here would hang, because its answer comes from a timer that the next line
  // has to run.
  const task = tool.start('long enough')
  await vi.runAllTimersAsync()
  await task
  expect(tool.snapshot).toMatchObject({ status: 'succeeded', result: { deviceIp: '192.168.1.74' } })
})

test('without an answer the task ends after 70 seconds, and what comes later changes nothing', async () => {
  const phone = createSimulatedEspTouch({ answerMs: 200_000 })
  // The cancel is silenced so that the simulated task goes on and still answers after the limit.
  // That late answer is what the end of this test needs.
  const cancel = vi.spyOn(phone, 'cancelProvisioning').mockImplementation(() => {})
  const tool = openTool(phone)
  await tool.loadNetwork(true)
  const task = tool.start('long enough')
  // One millisecond short of the limit the task still runs; the next millisecond ends it.
  await vi.advanceTimersByTimeAsync(69_999)
  expect(tool.snapshot.status).toBe('provisioning')
  await vi.advanceTimersByTimeAsync(1)
  await task
  expect(tool.snapshot).toMatchObject({ status: 'failed', errorCode: 'timeout' })
  expect(cancel).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(200_000)
  expect(tool.snapshot.status).toBe('failed')
})

test('cancelling and leaving end the task on the phone', async () => {
  const phone = createSimulatedEspTouch()
  const cancel = vi.spyOn(phone, 'cancelProvisioning')
  const tool = openTool(phone)
  await tool.loadNetwork(true)
  void tool.start('long enough')
  await vi.advanceTimersByTimeAsync(100)
  tool.cancel()
  await vi.runAllTimersAsync()
  expect(tool.snapshot).toMatchObject({ status: 'cancelled', errorCode: null, network: { ssid: 'Garden' } })

  // Cancelling kept the network in the snapshot, so a second task can start without another read.
  void tool.start('long enough')
  await vi.advanceTimersByTimeAsync(100)
  tool.dispose()
  // One call comes from cancel and one from dispose, which ends the task because it was still
  // provisioning.
  expect(cancel).toHaveBeenCalledTimes(2)
})

test.each([
  { info: { ssid: '""', bssid: 'a4:2b:b0:11:22:33' }, code: 'wifi_info_unavailable' },
  { info: { ssid: 'Garden', bssid: 'a4-2b-b0-11-22-33' }, code: 'wifi_info_unavailable' },
  { rejection: { code: 'WIFI_ERROR' }, code: 'wifi_info_unavailable' },
  { rejection: new Error('whatever'), code: 'unknown' },
  { isPermitted: false, code: 'location_permission_denied' },
  { isMissing: true, code: 'native_module_unavailable' },
])(
  'reading the network fails with $code',
  async ({ info, rejection, isPermitted = true, isMissing, code }) => {
    const phone: EspTouch = {
      ...createSimulatedEspTouch(),
      isPermitted: async () => isPermitted,
      requestPermission: async () => isPermitted,
      // A case without info or rejection answers with an empty object. In the permission and
      // missing-module cases the expected code thus has to come from those conditions.
      getCurrentWifiInfo: () => (rejection ? Promise.reject(rejection) : Promise.resolve(info ?? {})),
    }
    const tool = openTool(isMissing ? null : phone)
    await tool.loadNetwork(true)
    expect(tool.snapshot).toMatchObject({ status: 'failed', errorCode: code })
  },
)

test('of what the phone tells about a task only sound details are kept', () => {
  const transportDiagnostics = {
    transport: 'pigeon',
    wifiPrefixLength: 31,
    sentPackets: 12,
    sendFailures: -1,
    routeProbe: { sourceSubnet: { lastErrno: 1.5 } },
    password: 'secret',
  }
  // The code counts as success as text too, while the blank IP and the malformed BSSID are
  // dropped. Of the diagnostics only sentPackets: 12 remains: the negative count, the fractional
  // errno and the unknown password key don't get through.
  const raw = { code: '200', deviceIp: ' ', deviceBssid: 'no address', transportDiagnostics }
  expect(normalizeEspTouchResult(raw)).toEqual({
    acknowledged: true,
    transportDiagnostics: { sentPackets: 12 },
  })
  expect(normalizeEspTouchResult({ code: 200, transportDiagnostics: { wifiBound: 1 } })).toEqual({
    acknowledged: true,
  })
  // Other codes throw: with the phone's own message where there is one, and as a cancellation for
  // -2.
  expect(() => normalizeEspTouchResult({ code: 0, msg: 'nobody there' })).toThrow('nobody there')
  expect(() => normalizeEspTouchResult({ code: -2 })).toThrow('cancelled')
})
