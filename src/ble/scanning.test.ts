/*
 * Runs the shared scan against a simulated radio and checks, word for word, what each consumer
 * hears. Every consumer writes its states, device ids and error codes into one list, so a single
 * comparison covers both content and order. Time is faked and moves only when a test advances it,
 * which lets a test stop, join or break a scan at a chosen moment of its start. Where the radio
 * itself has to fail or be counted, its startScan is spied on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EchoDevice, echoDriver } from '../simulator/radio/echo-device'
import { SimulatedRadio } from '../simulator/radio/radio'
import { mapAdvertisement } from './advertisement'
import type { DiagnosticEventInput } from './diagnostics'
import { type BleScanOptions, SharedBleCentral } from './index'
import { normalizeBleMacAddress } from './mac-address'

// The fake clock covers Date as well as timers, so time limits and the times of past starts move
// together.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function garden() {
  const radio = new SimulatedRadio({ scanIntervalMs: 1000 })
  const device = new EchoDevice('A1')
  radio.add(device)
  const events: DiagnosticEventInput[] = []
  const diagnostics = { record: (event: DiagnosticEventInput) => void events.push(event) }
  const central = new SharedBleCentral({ manager: radio, diagnostics, platform: 'android' })
  central.registerDriver(echoDriver())

  /** Notes what a consumer hears: states, found devices, errors. */
  const scan = (options?: BleScanOptions) => {
    const heard: string[] = []
    // Left as a promise: a test can read the list while the scan is still starting, or expect the
    // start to fail.
    const handle = central.startScan(
      {
        onStateChange: (state) => heard.push(state),
        onDevice: ({ peripheralId }) => heard.push(peripheralId),
        onError: ({ code }) => heard.push(code),
      },
      options,
    )
    return { heard, handle }
  }
  return { radio, device, central, events, scan }
}

test('consumers share one scan; each ends in its own time', async () => {
  const { radio, scan } = garden()
  const start = vi.spyOn(radio, 'startScan')
  const first = scan({ durationMs: 12_000 })
  const second = scan({ allowDuplicates: true })
  // One millisecond short of the first consumer's limit. It has A1 only once, as it didn't ask for
  // duplicates.
  await vi.advanceTimersByTimeAsync(11_999)
  expect(first.heard).toEqual(['starting', 'scanning', 'A1'])
  await vi.advanceTimersByTimeAsync(1)
  expect(first.heard.at(-1)).toBe('stopped')
  // The second consumer has no limit and keeps the radio busy after the first has gone.
  expect(radio.isScanning).toBe(true)

  const { stop } = await second.handle
  // The second call finds the consumer already removed and returns, so "stopped" is told once.
  await Promise.all([stop(), stop()])
  expect(second.heard.filter((word) => word === 'stopped')).toHaveLength(1)
  expect(radio.isScanning).toBe(false)
  expect(start).toHaveBeenCalledOnce()
})

test('who joins a running scan hears what it has heard already', async () => {
  const { radio, central, scan } = garden()
  radio.add(new EchoDevice('B1'))
  scan()
  await vi.advanceTimersByTimeAsync(5000)
  // Both devices were reported before this consumer came. It gets them from what the running scan
  // remembers, before its handle resolves.
  const joined = scan()
  await joined.handle
  expect(joined.heard).toEqual(['starting', 'scanning', 'A1', 'B1'])

  await central.stopAllScans()
  // That memory lasts for one scan only. Were it kept, the next consumer would still hear of A1,
  // which is gone.
  radio.remove('A1')
  const next = scan()
  await vi.advanceTimersByTimeAsync(0)
  expect(next.heard).toEqual(['starting', 'scanning', 'B1'])
})

test('only claimed devices are reported, and one that shows up under two ids counts once', async () => {
  const { radio, central, scan } = garden()
  // Both B devices carry this one address, and the scanner counts devices by address where there
  // is one. B2 is thus a repeat of B1, passed on only to the consumer that allows duplicates.
  const hardwareMac = normalizeBleMacAddress('d4c138f01b2e')
  central.registerDriver({
    ...echoDriver(undefined, 'with-mac'),
    match: ({ peripheralId }) => (peripheralId.startsWith('B') ? { confidence: 100, hardwareMac } : null),
  })
  const stranger = new EchoDevice('C1')
  // Differs from the other devices by its name alone, and no driver claims it. It is then neither
  // reported nor remembered.
  stranger.advertise = () => ({ ...EchoDevice.prototype.advertise.call(stranger), name: 'Kettle' })
  for (const device of [new EchoDevice('B1'), new EchoDevice('B2'), stranger]) radio.add(device)

  const { heard } = scan()
  const repeated = scan({ allowDuplicates: true })
  await vi.advanceTimersByTimeAsync(0)
  expect(heard).toEqual(['starting', 'scanning', 'A1', 'B1'])
  expect(repeated.heard).toEqual(['starting', 'scanning', 'A1', 'B1', 'B2'])
  // Ids are trimmed and compared in lower case, so this finds A1. A blank id throws instead of
  // giving null.
  expect(central.getLastAdvertisement(' a1 ')).toMatchObject({ peripheralId: 'A1', rssi: -60 })
  expect(central.getLastAdvertisement('C1')).toBeNull()
  expect(() => central.getLastAdvertisement(' ')).toThrow('ble_target_not_found')
})

/**
 * Fails after 10 ms, which leaves time to join or stop the scan while it starts.
 */
const refuse = () => new Promise<never>((_, reject) => setTimeout(reject, 10, new Error('busy')))

test('a scan that fails to start ends everybody who waits for it', async () => {
  const { radio, scan } = garden()
  vi.spyOn(radio, 'startScan').mockImplementationOnce(refuse)
  const first = scan()
  const joined = scan()
  // Attached before the clock moves; otherwise the rejection would come while nobody handles it.
  const failure = expect(first.handle).rejects.toThrow('ble_native_error')
  await vi.advanceTimersByTimeAsync(10)
  // Only the consumer that began the start gets a rejected handle. The one that joined waits for a
  // promise that settles without failing, and learns of the error through its listener.
  await Promise.all([failure, joined.handle])
  expect(first.heard).toEqual(['starting', 'error', 'ble_native_error'])
  expect(joined.heard).toEqual(['starting', 'error', 'ble_native_error'])

  const next = scan()
  await next.handle
  expect(next.heard).toEqual(['starting', 'scanning'])
})

test('who is stopped while the scan starts hears no more, and who comes then gets a scan of its own', async () => {
  const { radio, central, scan } = garden()
  // The radio takes 100 ms to start and the stop comes at 50. The next scan has to wait until the
  // first start is over before it begins its own.
  radio.faults = [{ at: 'scan', effect: { delayMs: 100 } }]
  const stopped = scan({ durationMs: 500 })
  await vi.advanceTimersByTimeAsync(50)
  await central.stopAllScans()
  expect(radio.isScanning).toBe(false)
  const next = scan()
  await vi.advanceTimersByTimeAsync(1000)
  expect(stopped.heard).toEqual(['starting', 'stopped'])
  expect(next.heard).toEqual(['starting', 'scanning', 'A1'])
})

test('a scan that fails to start after it was stopped leaves the next one alone', async () => {
  const { radio, central, scan } = garden()
  // The failure arrives at 10 ms, after the stop at 5. It belongs to an earlier generation by then
  // and is dropped, so it can't end the consumer that came in between.
  vi.spyOn(radio, 'startScan').mockImplementationOnce(refuse)
  const stopped = scan()
  await vi.advanceTimersByTimeAsync(5)
  await central.stopAllScans()
  const next = scan()
  await vi.advanceTimersByTimeAsync(10)
  expect(stopped.heard).toEqual(['starting', 'stopped'])
  expect(next.heard).toEqual(['starting', 'scanning', 'A1'])
})

test('an error of the running scan reaches every consumer, and a new scan starts afresh', async () => {
  const { radio, scan } = garden()
  const { heard, handle } = scan()
  await vi.advanceTimersByTimeAsync(0)
  radio.setState('PoweredOff')
  await vi.advanceTimersByTimeAsync(0)
  // Stopping after an error adds nothing: the list ends with the error, without a "stopped".
  await (await handle).stop()
  expect(heard).toEqual(['starting', 'scanning', 'A1', 'error', 'ble_powered_off'])

  // Refused by the readiness check, before the consumer is registered. It therefore doesn't even
  // hear "starting"; only the handle tells.
  const refused = scan()
  await expect(refused.handle).rejects.toThrow('ble_powered_off')
  expect(refused.heard).toEqual([])

  radio.setState('PoweredOn')
  const next = scan()
  await vi.advanceTimersByTimeAsync(0)
  expect(next.heard).toEqual(['starting', 'scanning', 'A1'])
})

test('one consumer that fails leaves the others their devices', async () => {
  const { central, scan } = garden()
  // The listener's error ends up here. It is muted for the test and checked at the end.
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  await central.startScan({
    onDevice() {
      throw new Error('broken')
    },
  })
  const { heard } = scan()
  await vi.advanceTimersByTimeAsync(0)
  expect(heard).toContain('A1')
  expect(logged).toHaveBeenCalled()
})

test('a report that tells little is filled up', () => {
  const device = {
    id: 'A1',
    name: null,
    localName: 'Strip',
    rssi: null,
    isConnectable: null,
    mtu: Number.NaN,
    serviceUUIDs: null,
    manufacturerData: 'not base64!',
    serviceData: { '180f': 'AQI=', '1810': '!' },
    rawScanRecord: 'AQ==',
  }
  // Missing values get defaults: no rssi becomes -127, and an unknown isConnectable counts as
  // true. Unreadable manufacturer data becomes null, while an unreadable service entry keeps its
  // key with empty bytes.
  expect(mapAdvertisement(device, 5)).toEqual({
    peripheralId: 'A1',
    name: null,
    localName: 'Strip',
    rssi: -127,
    isConnectable: true,
    mtu: null,
    serviceUuids: [],
    manufacturerData: null,
    serviceData: new Map([
      ['1810', new Uint8Array()],
      ['180f', Uint8Array.of(1, 2)],
    ]),
    rawScanRecord: Uint8Array.of(1),
    lastSeenAt: 5,
  })
})

/**
 * All scans of this radio write into one list, and each ends by itself after two seconds.
 */
function androidGarden() {
  const radio = new SimulatedRadio({ linksInTurn: true })
  for (const id of ['A1', 'A2']) radio.add(new EchoDevice(id))
  const central = new SharedBleCentral({ manager: radio, diagnostics: { record() {} }, platform: 'android' })
  central.registerDriver(echoDriver())
  const heard: string[] = []
  const scan = () =>
    central.startScan(
      {
        onStateChange: (state) => heard.push(state),
        onDevice: ({ peripheralId }) => heard.push(peripheralId),
      },
      { durationMs: 2_000 },
    )
  return { radio, central, heard, scan }
}

test('Android refuses a sixth scan within 30 seconds, so that one begins when it is allowed', async () => {
  const { radio, central, heard, scan } = androidGarden()
  const start = radio.startScan.bind(radio)
  // The app notes a start before it calls the radio, so this puts the phone's count 100 ms behind.
  // The phone allows a sixth start at 30,100 ms, and the app waits until 30,500.
  vi.spyOn(radio, 'startScan').mockImplementationOnce((...call) => {
    // The phone counts from a moment later than the app.
    vi.setSystemTime(Date.now() + 100)
    return start(...call)
  })
  for (let count = 0; count < 5; count++) {
    expect(central.refusesScanForMs()).toBe(0)
    const { stop } = await scan()
    await stop()
  }
  // Empties the list in place, since the listeners hold on to this very array.
  heard.length = 0
  void scan()
  // The clock stood at 100 ms, so 30,400 were left to wait. After 29,000 there are 1,400 to go;
  // the next 2,000 carry it past the start but not to the scan's own limit.
  await vi.advanceTimersByTimeAsync(29_000)
  expect(heard).toEqual(['starting'])
  // Whoever can do without a scan had better not wait for this one.
  expect(central.refusesScanForMs()).toBeGreaterThan(0)
  await vi.advanceTimersByTimeAsync(2_000)
  expect(heard).toEqual(['starting', 'scanning', 'A1', 'A2'])
})

test('a scan that waits until Android allows it can be stopped at once, and then never begins', async () => {
  const { radio, heard, scan } = androidGarden()
  for (let count = 0; count < 5; count++) await (await scan()).stop()
  heard.length = 0
  const starts = vi.spyOn(radio, 'startScan')
  // While the phone refuses, the handle comes without waiting for the scan to begin. Otherwise
  // stop couldn't be reached in time.
  const waiting = scan().then(({ stop }) => stop())
  await vi.advanceTimersByTimeAsync(100)
  expect(heard).toEqual(['starting', 'stopped'])
  // Well past the end of the wait: the delayed start finds its generation outdated and leaves the
  // radio alone.
  await vi.advanceTimersByTimeAsync(60_000)
  await waiting
  expect(starts).not.toHaveBeenCalled()
})

test('on Android a scan begins once the attempt to reach a distant device is over, and then has its whole time', async () => {
  const { radio, central, heard, scan } = androidGarden()
  radio.faults = [{ at: 'connect', deviceId: 'A2', effect: 'hang' }]
  // The attempt is bound to fail, and its rejection is of no interest here.
  central.connect({ peripheralId: 'A2', driverId: 'echo' }).catch(() => {})
  await vi.advanceTimersByTimeAsync(100)
  void scan()
  void scan()
  // The hanging attempt still holds the radio's turn. Had the two-second limits run from the
  // request, both scans would have ended long ago.
  await vi.advanceTimersByTimeAsync(11_000)
  expect(heard).toEqual(['starting', 'starting'])
  await vi.advanceTimersByTimeAsync(1_500)
  // Sorted because the words of the two consumers mix. No "stopped" is among them, so the limits
  // began with the scan.
  expect(heard.slice(2).sort()).toEqual(['A1', 'A1', 'A2', 'A2', 'scanning', 'scanning'])
})

test('a signal stops a scan whose turn has yet to come', async () => {
  const { radio, central } = androidGarden()
  radio.faults = [{ at: 'connect', deviceId: 'A2', effect: 'hang' }]
  central.connect({ peripheralId: 'A2', driverId: 'echo' }).catch(() => {})
  await vi.advanceTimersByTimeAsync(100)
  const starts = vi.spyOn(radio, 'startScan')
  const states: string[] = []
  const search = new AbortController()
  const onStateChange = (state: string) => void states.push(state)
  // The handle resolves only once the scan has begun, so until then the signal is the caller's way
  // to stop it.
  void central.startScan({ onDevice() {}, onStateChange }, { signal: search.signal })
  await vi.advanceTimersByTimeAsync(100)
  search.abort()
  // No time passes between the abort and this check: the consumer is told at once.
  expect(states).toEqual(['starting', 'stopped'])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(starts).not.toHaveBeenCalled()
})
