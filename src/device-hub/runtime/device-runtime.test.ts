/*
 * Runs the runtime, its stores and the PIN holder against a simulated radio, a test database and a
 * test secure storage. Most tests drive real objects and then read the state back through their
 * public methods, while the event store gets mocked repository methods, so that timing and failure
 * can be set by hand. Central, runtime and stores are made anew inside the tests that use them.
 * Within a test the steps build on each other, so their order matters.
 */
import { describe, expect, test, vi } from 'vitest'
import { type BleSessionSnapshot, type ScannedPeripheral, SharedBleCentral } from '../../ble'
import type { DeviceObservation } from '../../domain'
import { tidroBleDriver } from '../../irrigation'
import { createSecureStorage } from '../../platform/secure-storage.node'
import { SimulatedRadio } from '../../simulator/radio/radio'
import { lightStrip, openTestDatabase } from '../../storage/database.fixture'
import { createDeviceCredentialStore, stableCredentialAlias } from './credential-store'
import { createDeviceRuntime, getDeviceRuntime } from './device-runtime'
import {
  createDeviceRuntimeStore,
  orderDiscoveredPeripherals,
  sessionSnapshotOf,
} from './device-runtime-store'
import { OneShotPinChallenge } from './pin-challenge'
import { createTidroEventStore } from './tidro-event-store'

/**
 * Runtimes are kept by central, so a new central also means a runtime that shares no registrations
 * with another test's.
 */
const newCentral = () => new SharedBleCentral({ manager: new SimulatedRadio(), diagnostics: { record() {} } })

/**
 * Only the database is replaced; credentials, cloud access and journal stay at the runtime's
 * defaults. The database is opened once, so both repositories of a runtime work on the same one.
 */
async function newRuntime() {
  const database = await openTestDatabase()
  return createDeviceRuntime(newCentral(), { database: async () => database })
}

describe('the runtime', () => {
  test('is one for each central', () => {
    const central = newCentral()
    expect(getDeviceRuntime(central)).toBe(getDeviceRuntime(central))
    expect(getDeviceRuntime(newCentral())).not.toBe(getDeviceRuntime(central))
  })

  test('registers all that it needs, or nothing', async () => {
    const { central, ensureRuntimeRegistered } = await newRuntime()
    // Takes the driver's id beforehand. The runtime registers its light driver first and meets the
    // clash at its second step, so the first has to be undone before the error is passed on.
    const unregister = central.registerDriver(tidroBleDriver)
    expect(ensureRuntimeRegistered).toThrow(`ble_driver_already_registered:${tidroBleDriver.id}`)
    unregister()
    ensureRuntimeRegistered()
    // Without the runtime's own flag this second call would throw, as the driver's id is now
    // taken.
    ensureRuntimeRegistered()
  })

  test('finds a strip in the cloud, and a controller by what it said of itself', async () => {
    const { localDevices, cloudPresenceByDeviceId, ...runtime } = await newRuntime()
    // The spaces are deliberate: presence is filed under 'cloud strip', so it is found only if the
    // id is trimmed before the lookup.
    const bound = { cloudBindingStatus: 'bound', cloudDeviceId: ' cloud strip ' } as const
    await localDevices.save(lightStrip({ ...bound, id: 'bound' }))
    await localDevices.save(lightStrip({ id: 'unbound', hardwareId: '2' }))
    cloudPresenceByDeviceId.set('cloud strip', 'online')
    expect(await runtime.resolveLightCloudBinding('bound')).toMatchObject({
      cloudDeviceId: 'cloud strip',
      presence: 'online',
    })
    expect(await runtime.resolveLightCloudBinding('unbound')).toBeNull()

    const controller = (id: string, model: string, channelCount?: number) =>
      localDevices.save(
        lightStrip({
          id,
          hardwareId: id,
          kind: 'irrigation-controller',
          model,
          capabilities: { channelCount },
        }),
      )
    await controller('valves', 'RQ164TN', 4)
    // No channel count is stored here, so the 2 expected below has to come from the model.
    await controller('spoiled', 'RQ162TN')
    // A stored count that contradicts the model is refused, not replaced by the model's 4.
    await controller('odd', 'RQ164TN', 3)
    await controller('unknown', 'RQ9', 4)
    expect(await runtime.resolveTidroTarget('valves')).toMatchObject({
      peripheral: { peripheralId: 'peripheral-1', name: 'RQ164TN' },
      advertised: { channelCount: 4, firmwareVersion: '' },
      cachedSettings: null,
    })
    expect(await runtime.resolveTidroTarget('spoiled')).toMatchObject({ advertised: { channelCount: 2 } })
    await expect(runtime.resolveTidroTarget('odd')).rejects.toThrow('tidro_channel_count_invalid')
    await expect(runtime.resolveTidroTarget('unknown')).rejects.toThrow('tidro_model_unsupported')
    // A light strip is no mistake here but simply not a controller: the answer is null, where a
    // broken controller record throws.
    expect(await runtime.resolveTidroTarget('bound')).toBeNull()
  })

  test('keeps what is news in the open yard', async () => {
    const { localDevices, stateAggregator, publishProductionObservation } = await newRuntime()
    await localDevices.save(lightStrip())
    const scope = { accountId: 'account', yardId: 'yard', role: 'owner', key: 'account:yard' } as const
    const observation: DeviceObservation = {
      deviceId: 'strip',
      source: 'ble',
      sessionId: 'peripheral-1:1',
      observedAt: 5,
      quality: 'reported',
      state: { kind: 'light-strip', power: true, brightness: 40 },
    }
    // This is the token that scopeToken makes of the key 'account:yard' and generation 2.
    // Generation 1 gives 'account:yard:1', which doesn't match, so the observation is turned down
    // before anything is saved.
    stateAggregator.activateScope('account:yard:2')
    expect(await publishProductionObservation(observation, { ...scope, generation: 1 })).toBe(false)
    expect(await localDevices.getObservation('strip')).toBeNull()
    expect(await publishProductionObservation(observation, { ...scope, generation: 2 })).toBe(true)
    // The very same observation is no longer news the second time, though its scope is still the
    // active one.
    expect(await publishProductionObservation(observation, { ...scope, generation: 2 })).toBe(false)
    expect(await localDevices.getObservation('strip')).toMatchObject({ observation })
  })
})

test('a controller’s news is stored in the order in which it came, also after a failure', async () => {
  const stored: number[] = []
  // The first write fails, and the later ones take less time the newer they are: 3 ms for the
  // second, 2 ms for the third. Writes running side by side would end as 3, 2, so only a queue
  // gives 2, 3.
  const saveSettings = vi.fn(async (_id: string, _settings: unknown, readAt = 0) => {
    if (readAt === 1) throw new Error('storage_full')
    await new Promise((resolve) => setTimeout(resolve, 5 - readAt))
    stored.push(readAt)
  })
  const others = { saveProgramConfirmed: vi.fn(), saveRunningProgram: vi.fn(), importRecords: vi.fn() }
  const store = createTidroEventStore({ saveSettings, ...others })
  const news = { quality: 'reported', settings: {} as never } as const
  for (const observedAt of [1, 2, 3]) {
    store('valves', { type: 'observation', observation: { category: 'settings', observedAt, ...news } })
  }
  const program = { category: 'program', quality: 'reported', program: null, observedAt: 4 } as const
  store('valves', { type: 'observation', observation: program })
  // The program was handed in last for the same controller, so once its write begins, the settings
  // writes before it have ended and the list can be checked.
  await vi.waitFor(() => expect(others.saveRunningProgram).toHaveBeenCalledWith('valves', null, 4))
  expect(stored).toEqual([2, 3])
})

describe('a PIN', () => {
  test('is kept under its device’s hardware id', async () => {
    const storage = createSecureStorage()
    const credentials = createDeviceCredentialStore(storage)
    await credentials.setTidroPin(stableCredentialAlias(' aa:bb '), '0417')
    expect(await credentials.get(stableCredentialAlias('AA:BB'))).toBe('0417')
    // The full name is spelled out because stored PINs are found by it: a changed prefix or
    // encoding would lose them. The colon becomes %3A.
    expect(await storage.getItem('app.tidro.rudidev.device-pin.AA%3ABB')).toBe('0417')
    // A second store over the same storage shows that the list is read from there and not from
    // memory.
    expect(await createDeviceCredentialStore(storage).list()).toEqual(['AA:BB'])
    await credentials.remove('AA:BB')
    expect(await credentials.get('AA:BB')).toBeNull()
    expect(await credentials.list()).toEqual([])

    await expect(credentials.get(' ')).rejects.toThrow('credential_alias_empty')
    await expect(credentials.setTidroPin('AA:BB', '123')).rejects.toThrow('invalid_legacy_pin')
    // The storage's message contains the PIN, so the error that comes out must be the store's own.
    // The alias was removed above, so the write of the list is already the one that fails.
    vi.spyOn(storage, 'setItem').mockRejectedValue(new Error('can’t store 0417'))
    await expect(credentials.setTidroPin('AA:BB', '0417')).rejects.toThrow('credential_store_failed')
    expect(() => stableCredentialAlias(' ')).toThrow('hardware_id_empty')
  })

  test('that was typed is given out once', async () => {
    const challenge = new OneShotPinChallenge()
    const question = { challengeKey: 'valves' }
    challenge.supply('valves', '0417')
    // A malformed PIN is refused before it is stored, so the good one supplied earlier is still
    // there for the next request.
    expect(() => challenge.supply('valves', '12a4')).toThrow('invalid_legacy_pin')
    expect(await challenge.request(question)).toBe('0417')
    await expect(challenge.request(question)).rejects.toThrow('tidro_pin_required')
    challenge.supply('valves', '0417')
    challenge.clear('valves')
    await expect(challenge.request(question)).rejects.toThrow('tidro_pin_required')
  })
})

test('what a scan finds is listed once for each device, and only news is told', () => {
  const peripheral = (peripheralId: string, changes: Partial<ScannedPeripheral> = {}): ScannedPeripheral => ({
    peripheralId,
    name: null,
    localName: null,
    rssi: -50,
    isConnectable: true,
    mtu: null,
    serviceUuids: [],
    manufacturerData: null,
    serviceData: new Map(),
    rawScanRecord: null,
    lastSeenAt: 0,
    matches: [{ driver: tidroBleDriver, confidence: 100 }],
    preferredDriverId: tidroBleDriver.id,
    hardwareMac: null,
    ...changes,
  })
  const store = createDeviceRuntimeStore()
  const tell = vi.fn()
  store.subscribe(tell)
  const { upsertDiscovered } = store.getState()
  const names = () =>
    orderDiscoveredPeripherals(store.getState().discovered).map(({ name, hardwareMac }) => [
      name,
      hardwareMac,
    ])

  upsertDiscovered(peripheral('A', { name: 'Valves' }))
  upsertDiscovered(peripheral('B'))
  upsertDiscovered(peripheral(' a ', { rssi: -90, lastSeenAt: 9 }))
  // The report before this one counts as news, because the id is written differently, though it
  // belongs to the same device. From here on only strength and time differ.
  tell.mockClear()
  upsertDiscovered(peripheral(' a ', { rssi: -70, lastSeenAt: 10 }))
  expect(tell).not.toHaveBeenCalled()
  // With a MAC known, the entry moves from its peripheral id to the MAC as its key. It is deleted
  // and added again, which puts it behind 'B'; the name is kept from the first report.
  upsertDiscovered(peripheral('a', { hardwareMac: 'AA:BB' }))
  // The peripheral id is new, but the MAC leads to the same entry, which keeps its place and takes
  // over the newer spelling.
  upsertDiscovered(peripheral('a new id', { hardwareMac: 'aa:bb' }))
  expect(names()).toEqual([
    [null, null],
    ['Valves', 'aa:bb'],
  ])
})

test('a session is found by its peripheral id, however that is written', () => {
  const store = createDeviceRuntimeStore()
  // The cast is enough, since the store reads nothing of a snapshot but its peripheral id.
  const session = { peripheralId: 'aa:bb', state: 'ready' } as BleSessionSnapshot
  store.getState().updateSession(session)
  expect(sessionSnapshotOf(store.getState(), ' AA:BB ')).toBe(session)
  expect(sessionSnapshotOf(store.getState(), ' ')).toBeNull()
  expect(sessionSnapshotOf(store.getState(), null)).toBeNull()
  store.getState().forgetSession('AA:BB')
  expect(sessionSnapshotOf(store.getState(), 'aa:bb')).toBeNull()
})
