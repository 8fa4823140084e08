/*
 * Runs the shared central against a simulated radio while the app is hidden, comes back or starts
 * anew with a link the system kept. The first two tests hand the central a radio and change
 * `appState`; the others begin with `restored()`, then give a driver and an authorizer and look at
 * what becomes of the link. Fake timers stand still until a test moves them, and a step of 0 ms
 * lets promises that nobody awaits run on.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { appState } from '../platform/app-state.node'
import { installBluetoothManager, restoreBluetoothDevices } from '../platform/bluetooth.node'
import { EchoDevice, echoDriver } from '../simulator/radio/echo-device'
import { type RadioFault, SimulatedRadio } from '../simulator/radio/radio'
import { type BleDriver, SharedBleCentral, sameBleUuid } from './index'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  installBluetoothManager(null)
  vi.useRealTimers()
})

const diagnostics = { record: () => {} }

// `#followApp` awaits `stopAllScans` before it calls the hooks, and calls the hooks before the
// drivers, so the order in `heard` is the order of its steps.
test('scans stop before anybody else hears that the app went away', async () => {
  const manager = new SimulatedRadio()
  manager.add(new EchoDevice('A1'))
  const central = new SharedBleCentral({ manager, diagnostics })
  const heard: unknown[] = []
  const onAppStateChange: NonNullable<BleDriver['lifecycle']>['onAppStateChange'] = ({ generation }, state) =>
    heard.push(`driver ${generation} ${state}`)
  central.registerDriver(echoDriver({ onAppStateChange }))
  await central.connect({ peripheralId: 'A1', driverId: 'echo' })
  // The error becomes a rejected promise that `allSettled` takes in, so the next hook and the
  // driver are still called.
  central.registerAppStateHook(() => {
    throw new Error('ignored')
  })
  central.registerAppStateHook((state) => heard.push(`hook ${state}, scanning: ${manager.isScanning}`))
  central.attachAppState()
  // A second call keeps the first subscription: the hook hears "background" once, and this one
  // function ends it.
  const detach = central.attachAppState()

  await central.startScan({ onDevice() {}, onStateChange: (state) => heard.push(state) })
  appState.change('background')
  await vi.advanceTimersByTimeAsync(0)
  expect(heard).toEqual([
    'starting',
    'scanning',
    'stopped',
    'hook background, scanning: false',
    'driver 1 background',
  ])

  detach()
  appState.change('active')
  await vi.advanceTimersByTimeAsync(0)
  expect(heard).toHaveLength(5)
})

test('a hidden app begins no scan', async () => {
  // Also runs when an expectation fails, else the tests that follow would begin in a hidden app.
  onTestFinished(() => appState.change('active'))
  const manager = new SimulatedRadio()
  const central = new SharedBleCentral({ manager, diagnostics })
  const heard: unknown[] = []
  // `attachAppState` wasn't called, so it isn't `#followApp` that ends this scan: starting one has
  // to heed the app state by itself.
  appState.change('background')
  await central.startScan(
    { onDevice() {}, onStateChange: (state) => heard.push(state) },
    { durationMs: 6000 },
  )
  expect(heard).toEqual(['starting', 'stopped'])
  expect(manager.isScanning).toBe(false)

  appState.change('active')
  await central.startScan({ onDevice() {} })
  expect(manager.isScanning).toBe(true)
})

/** An iPhone that starts the app anew and hands back its link to one device. */
async function restored() {
  const radio = new SimulatedRadio()
  radio.add(new EchoDevice('A1'))
  await radio.connect('A1')
  installBluetoothManager(radio)
  // Without a `manager` the central makes its own, and only for "ios" with a callback for restored
  // devices. So the radio is installed before this line, and the devices are handed over after it.
  const central = new SharedBleCentral({ diagnostics, platform: 'ios' })
  restoreBluetoothDevices(await radio.devices(['A1']))
  return { radio, central, stateNow: () => central.getSessionSnapshot('A1')?.state }
}

test('a kept link waits for a driver and for leave to go on', async () => {
  const { central, stateNow } = await restored()
  const authorizer = vi.fn().mockResolvedValue(true)
  await central.setStateRestorationAuthorizer(authorizer)
  expect(authorizer).not.toHaveBeenCalled()
  // Registering a driver starts `resume()` without waiting for it, hence the step of 0 ms.
  central.registerDriver(echoDriver())
  await vi.advanceTimersByTimeAsync(0)
  expect(authorizer).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ peripheralId: 'A1', driverId: 'echo' }),
  )
  expect(stateNow()).toBe('ready')
})

test.each([
  { isAllowed: true, links: ['A1'] },
  { isAllowed: false, links: [] },
])(
  'a kept link finds a driver that knows its device by a service: $isAllowed',
  async ({ isAllowed, links }) => {
    const { radio, central } = await restored()
    const match: BleDriver['match'] = ({ serviceUuids }) =>
      serviceUuids.some((uuid) => sameBleUuid(uuid, '180F'))
    central.registerDriver({ ...echoDriver(), match })
    radio.faults = [{ at: 'discover', effect: 'fail' }]
    await central.setStateRestorationAuthorizer(() => isAllowed)
    radio.faults = []
    await vi.advanceTimersByTimeAsync(1000)
    expect(radio.connectedIds).toEqual(links)
    expect(central.listSessionSnapshots().map(({ state }) => state)).toEqual(links.map(() => 'ready'))
  },
)

test('a refused link is closed and forgotten', async () => {
  const { radio, central, stateNow } = await restored()
  central.registerDriver(echoDriver())
  // A rejected answer counts as a no, and the yes given afterwards finds nothing left to take up.
  await central.setStateRestorationAuthorizer(() => Promise.reject(new Error('unknown device')))
  expect(radio.connectedIds).toEqual([])
  await central.setStateRestorationAuthorizer(() => true)
  expect(stateNow()).toBeUndefined()
})

test('an answer given for an earlier authorizer counts for nothing', async () => {
  const { central, stateNow } = await restored()
  central.registerDriver(echoDriver())
  let answer = (_isAllowed: boolean) => {}
  const slow = new Promise<boolean>((resolve) => {
    answer = resolve
  })
  void central.setStateRestorationAuthorizer(() => slow)
  await central.setStateRestorationAuthorizer(null)
  answer(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(stateNow()).toBeUndefined()
  // Nobody refused the link, so it is still there for a new authorizer to allow.
  await central.setStateRestorationAuthorizer(() => true)
  expect(stateNow()).toBe('ready')
})

test.each<{ fault: RadioFault; again: boolean }>([
  { fault: { at: 'discover', effect: 'fail' }, again: true },
  { fault: { at: 'characteristics', effect: 'lose-link' }, again: false },
])('after a failure at "$fault.at" the link is tried again: $again', async ({ fault, again }) => {
  const { radio, central, stateNow } = await restored()
  central.registerDriver(echoDriver())
  radio.faults = [fault]
  await central.setStateRestorationAuthorizer(() => true)
  radio.faults = []
  // The second try comes after 1000 ms: at 999 nothing is ready yet, and one more completes it.
  // The radio works again by then, so a link that isn't ready at the end wasn't held up by the
  // fault still being set.
  await vi.advanceTimersByTimeAsync(999)
  expect(stateNow()).not.toBe('ready')
  await vi.advanceTimersByTimeAsync(1)
  expect(stateNow() === 'ready').toBe(again)
})
