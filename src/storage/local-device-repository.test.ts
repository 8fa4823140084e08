/*
 * Drives the device repository through its public methods against a database opened for each test,
 * and judges it by what later reads return. The clock is a plain variable, so a test moves time by
 * assigning to it and can then tell a real write from one that changed nothing. Two builders
 * supply valid input, and each case overrides just the fields it is about. Refusal tests read the
 * records before and after the failing call, because an error code alone would not show that
 * nothing was written. Records added over Bluetooth and records mirrored from the cloud meet in
 * many tests, since both land in the same list of devices.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { lightStrip, openTestDatabase } from './database.fixture'
import type { LocalDatabase } from './local-database'
import { LocalDeviceRepository } from './local-device-repository'
import type { LocalDeviceSaveInput } from './save-device'
import type { CloudDeviceSyncInput } from './sync-cloud-device'

let database: LocalDatabase
/**
 * The repository's current time. It reads this through a closure at each call, so assigning a new
 * value in the middle of a test is enough.
 */
let now: number
let devices: LocalDeviceRepository

// A database is opened and the time put back to 1,000 before each test, so no test depends on the
// records or the time another one left.
beforeEach(async () => {
  database = await openTestDatabase()
  now = 1_000
  devices = new LocalDeviceRepository(
    async () => database,
    () => now,
  )
})

/**
 * A valid cloud input, already bound. It leaves out hardwareId, capabilities and homeVisible on
 * purpose: several tests need an input that says nothing of them, to see the stored values
 * survive. The changes are spread last and so win over the defaults.
 */
const cloudStrip = (changes: Partial<CloudDeviceSyncInput> = {}): CloudDeviceSyncInput => ({
  deviceId: 'cloud-strip',
  cloudBound: true,
  accountId: 'account',
  yardId: 'yard',
  areaId: null,
  kind: 'light-strip',
  driverId: 'strip-driver',
  model: 'Cloud strip',
  displayName: 'Terrace',
  ...changes,
})

/**
 * An endpoint without its deviceId, which the repository adds on reading. The metadata differs
 * with the order, so sortOrder 1 carries zone 2 and mixed up rows would show.
 */
const zone = (endpointId: string, sortOrder = 0) => ({
  endpointId,
  displayName: endpointId,
  areaId: null,
  sortOrder,
  enabled: true,
  metadata: { zone: sortOrder + 1 },
})

describe('save', () => {
  test('stores a new device with its binding and endpoints', async () => {
    // The texts are padded and the hardware id is in small letters, so the expected record below
    // shows the trimming and upper-casing. The endpoints are given in reverse order.
    const input = lightStrip({
      displayName: ' Hedge ',
      hardwareId: ' aa:bb:cc:dd:ee:01 ',
      peripheralLocator: ' peripheral-1 ',
      credentialAlias: 'pin-1',
      endpoints: [zone('zone:2', 1), zone('zone:1', 0)],
    })

    expect(await devices.save(input)).toEqual({
      id: 'strip',
      accountId: 'account',
      yardId: 'yard',
      areaId: null,
      kind: 'light-strip',
      driverId: 'strip-driver',
      model: 'Strip',
      displayName: 'Hedge',
      hardwareId: 'AA:BB:CC:DD:EE:01',
      identityQuality: 'stable',
      capabilitySchemaVersion: 1,
      capabilities: { colorModel: 'rgb' },
      homeVisible: true,
      cloudDeviceId: null,
      cloudBindingStatus: 'local-only',
      createdAt: 1_000,
      updatedAt: 1_000,
    })
    // The alias is stored with the binding and not on the device, and the time of discovery comes
    // from the same clock as the device's own times.
    expect(await devices.getBleBinding('strip')).toEqual({
      deviceId: 'strip',
      route: 'ble',
      peripheralLocator: 'peripheral-1',
      credentialAlias: 'pin-1',
      lastDiscoveredAt: 1_000,
    })
    // Endpoints come back by sortOrder, 0 before 1, and not in the order they were given.
    expect(await devices.listEndpoints('strip')).toEqual([
      { deviceId: 'strip', ...zone('zone:1', 0) },
      { deviceId: 'strip', ...zone('zone:2', 1) },
    ])
  })

  test('a device known by its hardware id keeps its record and takes the new values', async () => {
    await devices.save(lightStrip({ credentialAlias: 'pin-1', endpoints: [zone('zone:1')] }))
    now = 2_000
    // The hardware id matches the stored one once it is in capitals. That match decides, so the
    // new id 'another' is dropped and 'strip' stays.
    const saved = await devices.save(
      lightStrip({ id: 'another', hardwareId: 'aa:bb:cc:dd:ee:01', model: 'Strip 2', displayName: 'Gate' }),
    )

    expect(saved).toMatchObject({ id: 'strip', model: 'Strip 2', displayName: 'Gate' })
    expect(saved).toMatchObject({ createdAt: 1_000, updatedAt: 2_000 })
    expect(await devices.list('account', 'yard')).toHaveLength(1)
    // The binding is replaced as a whole: a save that names no alias ends with null and does not
    // keep pin-1.
    expect(await devices.getBleBinding('strip')).toMatchObject({ credentialAlias: null })
    // Endpoints follow another rule than the alias. Left out, they stay as they were; only an
    // empty list, as in the next save, removes them.
    expect(await devices.listEndpoints('strip')).toHaveLength(1)

    await devices.save(lightStrip({ endpoints: [] }))
    expect(await devices.listEndpoints('strip')).toEqual([])
  })

  // The mirrored record has the cloud id as its own id. Saving over Bluetooth with that cloud id
  // finds it, so the result keeps 'cloud-strip' and the id of the input is not used.
  test('a device mirrored from the cloud earlier becomes the one added over Bluetooth', async () => {
    await devices.syncCloudDevice(cloudStrip({ cloudBound: false }))
    const saved = await devices.save(
      lightStrip({ cloudDeviceId: 'cloud-strip', cloudBindingStatus: 'bound' }),
    )
    expect(saved).toMatchObject({
      id: 'cloud-strip',
      identityQuality: 'stable',
      cloudDeviceId: 'cloud-strip',
    })
  })

  // Each row spoils a valid input. The first has both the account and the yard blank and expects
  // the account's code, which fixes the order of those two checks. A blank hardware id gets a
  // different code for a stable identity than for a provisional one, and ' zone:1' counts as a
  // duplicate of 'zone:1' because ids are trimmed before they are compared.
  test.each<[string, Partial<LocalDeviceSaveInput>]>([
    ['account_id_required', { accountId: ' ', yardId: '' }],
    ['yard_id_required', { yardId: ' ' }],
    ['device_name_required', { displayName: ' ' }],
    ['peripheral_locator_required', { peripheralLocator: ' ' }],
    ['stable_hardware_id_required', { hardwareId: ' ' }],
    ['hardware_id_empty', { hardwareId: ' ', identityQuality: 'provisional' }],
    ['cloud_device_id_required', { cloudDeviceId: ' ', cloudBindingStatus: 'bound' }],
    ['cloud_binding_status_invalid', { cloudDeviceId: 'cloud', cloudBindingStatus: 'pending' }],
    ['cloud_binding_status_invalid', { cloudDeviceId: 'cloud' }],
    ['endpoint_id_required', { endpoints: [zone(' ')] }],
    ['duplicate_endpoint_id', { endpoints: [zone('zone:1'), zone(' zone:1')] }],
  ])('refuses with %s', async (code, changes) => {
    await expect(devices.save(lightStrip(changes))).rejects.toThrow(code)
    expect(await devices.list('account', 'yard')).toEqual([])
  })

  // These inputs are valid by themselves and clash with what is stored. With another yard alone,
  // the hardware id is what collides; with a new hardware id as well, only the record id is left
  // to collide. Another account gets the code for the id and not the one for the hardware id, as
  // hardware ids are looked up within one account.
  test.each<[string, Partial<LocalDeviceSaveInput>]>([
    ['stable_device_owned_by_another_workspace', { yardId: 'other yard' }],
    ['stable_device_driver_conflict', { driverId: 'other driver' }],
    ['stable_device_driver_conflict', { kind: 'irrigation-controller' }],
    ['local_device_id_owned_by_another_account', { accountId: 'other account' }],
    ['local_device_id_owned_by_another_workspace', { yardId: 'other yard', hardwareId: 'NEW' }],
    ['local_device_cloud_identity_conflict', { cloudDeviceId: 'cloud-strip', cloudBindingStatus: 'bound' }],
  ])('leaves the stored devices alone and fails with %s', async (code, changes) => {
    await devices.save(lightStrip())
    await devices.syncCloudDevice(cloudStrip())
    // Read after both records exist, since the last row of the table needs the cloud record to
    // clash with.
    const before = await devices.list('account', 'yard')

    // The new name is there so that a partial write would show in the comparison below.
    await expect(devices.save(lightStrip({ displayName: 'Gate', ...changes }))).rejects.toThrow(code)
    expect(await devices.list('account', 'yard')).toEqual(before)
  })

  test('the same device saved twice at once is stored once', async () => {
    // Without an id in the input, the hardware id alone can tell that the two are the same device.
    // Both calls start before either has finished, so a lookup and an insert that were not kept
    // together would give two records or an error.
    const [first, second] = await Promise.all([
      devices.save(lightStrip({ id: undefined })),
      devices.save(lightStrip({ id: undefined })),
    ])
    expect(second.id).toBe(first.id)
  })
})

describe('syncCloudDevice', () => {
  test('mirrors a device under its cloud id, first pending and then bound', async () => {
    // While the binding is pending, the record already has the cloud id as its own id, but
    // cloudDeviceId stays null until the cloud reports it bound.
    const pending = await devices.syncCloudDevice(cloudStrip({ cloudBound: false, displayName: ' Terrace ' }))
    expect(pending).toMatchObject({
      id: 'cloud-strip',
      displayName: 'Terrace',
      hardwareId: null,
      identityQuality: 'provisional',
      capabilities: {},
      homeVisible: true,
      cloudDeviceId: null,
      cloudBindingStatus: 'pending',
    })

    // Sent once and then left out of the next sync, together with homeVisible. Both must survive,
    // because a field the cloud does not mention is not a field it clears.
    const capabilities = { route: 'cloud' }
    await devices.syncCloudDevice(cloudStrip({ capabilities, homeVisible: false }))
    now = 2_000
    expect(await devices.syncCloudDevice(cloudStrip({ model: 'Cloud strip 2' }))).toMatchObject({
      model: 'Cloud strip 2',
      capabilities,
      homeVisible: false,
      cloudDeviceId: 'cloud-strip',
      cloudBindingStatus: 'bound',
      createdAt: 1_000,
      updatedAt: 2_000,
    })
  })

  test('many are stored as one by one, whatever the phone knows of them', async () => {
    // Stored first under another yard and later synced into this one. A bound device may change
    // yards this way; the same change with cloudBound false is refused further down.
    const moved = cloudStrip({ deviceId: 'moved' })
    await devices.syncCloudDevice({ ...moved, yardId: 'another yard' })
    const known = await devices.syncCloudDevice(cloudStrip({ deviceId: 'known', homeVisible: false }))
    const inputs = [cloudStrip({ deviceId: 'new' }), cloudStrip({ deviceId: 'known', displayName: 'Hedge' })]
    now = 2_000
    const together = await devices.syncCloudDevices(inputs)
    // The known device keeps homeVisible false and its creation time of 1,000, since its new input
    // mentions neither; only the name and the time of change differ. The new device is created at
    // 2,000.
    expect(together).toMatchObject([
      { value: { id: 'new', cloudDeviceId: 'new', createdAt: 2_000 } },
      { value: { ...known, displayName: 'Hedge', updatedAt: 2_000 } },
    ])
    // Repeating the first two inputs at the same time must give the same results, so the third is
    // the only change.
    expect(await devices.syncCloudDevices([...inputs, moved])).toMatchObject([
      ...together,
      { value: { id: 'moved', yardId: moved.yardId } },
    ])
  })

  test('many of which the cloud tells nothing new keep their order', async () => {
    const inputs = ['gate', 'hedge', 'pond'].map((deviceId) =>
      cloudStrip({ deviceId, capabilities: { routes: ['cloud'] } }),
    )
    await devices.syncCloudDevices(inputs)
    const { accountId, yardId } = cloudStrip()
    now = 2_000
    // This lifts pond to 2,000 while gate and hedge stay at 1,000. It also sets a value that the
    // inputs do not mention and that the sync must leave alone.
    await devices.updateMetadata(accountId, yardId, 'pond', { homeVisible: false })
    const before = await devices.list(accountId, yardId)
    now = 3_000
    await devices.syncCloudDevices(inputs)
    // The list is ordered by time of change, so a sync that wrote unchanged devices at 3,000 would
    // alter both the times and the order, and pond would no longer lead.
    expect(await devices.list(accountId, yardId)).toEqual(before)
    const [, hedge] = inputs
    // One real change is enough to move a device: hedge gets 3,000 and goes ahead of pond at 2,000
    // and gate at 1,000.
    await devices.syncCloudDevices(hedge ? [{ ...hedge, areaId: 'lawn' }] : [])
    expect((await devices.list(accountId, yardId)).map(({ id }) => id)).toEqual(['hedge', 'pond', 'gate'])
  })

  // Covers the shortcut for unchanged devices: an address that was missing counts as news by
  // itself.
  test('a phone that never learnt the address of a strip learns it, though nothing else is new', async () => {
    const inputs = [cloudStrip({ hardwareId: ' ' })]
    await devices.syncCloudDevices(inputs)
    await devices.syncCloudDevices([cloudStrip({ hardwareId: 'aa:bb:cc:dd:ee:99' })])
    // The blank address comes once more, after the real one is known, and must not wipe it.
    await devices.syncCloudDevices(inputs)
    expect(await devices.list('account', 'yard')).toMatchObject([{ hardwareId: 'AA:BB:CC:DD:EE:99' }])
  })

  test('of many, one that can not be stored leaves the others', async () => {
    const results = await devices.syncCloudDevices([
      cloudStrip({ deviceId: 'first' }),
      cloudStrip({ deviceId: 'nameless', displayName: ' ' }),
      cloudStrip({ deviceId: 'last' }),
    ])
    // The results stand in the order of the inputs, so a caller can match a failure to its device
    // by position.
    expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
    const { accountId, yardId } = cloudStrip()
    // Both were stored at the same time, which leaves their order in the list open; hence the
    // sort.
    expect((await devices.list(accountId, yardId)).map(({ id }) => id).sort()).toEqual(['first', 'last'])
  })

  test('a device added over Bluetooth keeps what it said about itself', async () => {
    const added = await devices.save(
      lightStrip({ cloudDeviceId: 'cloud-strip', cloudBindingStatus: 'bound' }),
    )
    // The cloud input differs from the stored record in model and hardware id too, but for a
    // device added over Bluetooth only the name, the area and the visibility are taken from it.
    const synced = await devices.syncCloudDevice(
      cloudStrip({ areaId: 'terrace', homeVisible: false, hardwareId: 'AA:BB:CC:DD:EE:99' }),
    )
    expect(synced).toEqual({ ...added, displayName: 'Terrace', areaId: 'terrace', homeVisible: false })
  })

  // A record id is unique across accounts, so the second account can't also use 'cloud-strip' for
  // its record. It gets an id of its own, and from then on its record is found by account and
  // cloud id.
  test('gives each account a record of its own, found again by the cloud id', async () => {
    const first = await devices.syncCloudDevice(cloudStrip())
    const theirs = { accountId: 'other account', yardId: 'other yard' }
    const second = await devices.syncCloudDevice(cloudStrip(theirs))
    expect(second.id).not.toBe(first.id)
    expect(await devices.syncCloudDevice(cloudStrip({ ...theirs, displayName: 'Gate' }))).toEqual({
      ...second,
      displayName: 'Gate',
    })
    // The cloud id is passed where a record id is expected. Within the yard either one finds the
    // device, and here it must reach the second account's record and not the first one's, whose
    // own id is that very text.
    await devices.updateMetadata('other account', 'other yard', 'cloud-strip', { homeVisible: false })
    expect(await devices.getScoped('other account', 'other yard', 'cloud-strip')).toMatchObject({
      id: second.id,
      homeVisible: false,
    })

    // Without the const assertion the status would widen to string and no longer fit the input
    // type.
    const bluetooth = { cloudDeviceId: 'cloud-strip', cloudBindingStatus: 'bound' } as const
    const added = await devices.save(lightStrip({ ...theirs, ...bluetooth }))
    expect(added).toMatchObject({ id: second.id, identityQuality: 'stable' })
    // The whole first record is compared, so none of the changes made for the other account may
    // have reached it.
    expect(await devices.getById('cloud-strip')).toEqual(first)
  })

  // The device id is checked before the account, as the first row with both blank shows. The two
  // ownership rows need cloudBound false: a bound device gets a record of its own in another
  // account, and may move to another yard, so there the same change would succeed.
  test.each<[string, Partial<CloudDeviceSyncInput>]>([
    ['cloud_device_id_required', { deviceId: ' ', accountId: '' }],
    ['account_id_required', { accountId: ' ' }],
    ['yard_id_required', { yardId: ' ' }],
    ['device_name_required', { displayName: ' ' }],
    ['local_device_id_owned_by_another_account', { accountId: 'other account', cloudBound: false }],
    ['cloud_device_owned_by_another_workspace', { yardId: 'other yard', cloudBound: false }],
    ['cloud_device_driver_conflict', { driverId: 'other driver' }],
  ])('refuses with %s', async (code, changes) => {
    const before = await devices.syncCloudDevice(cloudStrip())
    await expect(devices.syncCloudDevice(cloudStrip(changes))).rejects.toThrow(code)
    // Looked up by id alone, so a record moved to another account or yard would still be found and
    // would fail the comparison.
    expect(await devices.getById('cloud-strip')).toEqual(before)
  })
})

test('finds devices within the yard, the account, or anywhere', async () => {
  await devices.save(lightStrip())
  now = 2_000
  // Saved later than the strip, so it must come first in the list. It has no stable hardware id
  // and can be found only by its locator or id.
  await devices.save(
    lightStrip({ id: 'lamp', hardwareId: null, identityQuality: 'provisional', peripheralLocator: 'ab:cd' }),
  )
  // In the same account but another yard, which tells lookups by yard from lookups by account.
  await devices.save(
    lightStrip({ id: 'far', yardId: 'other yard', hardwareId: 'FAR', peripheralLocator: 'far' }),
  )

  expect((await devices.list('account', 'yard')).map((device) => device.id)).toEqual(['lamp', 'strip'])
  expect(await devices.getScoped('account', 'yard', 'far')).toBeNull()
  expect(await devices.getById('far')).toMatchObject({ yardId: 'other yard' })
  // The argument is trimmed and put in capitals before the search, so ' far' finds 'FAR'. A blank
  // one is an error and not a miss.
  expect(await devices.findByStableHardwareId('account', ' far')).toMatchObject({ id: 'far' })
  await expect(devices.findByStableHardwareId('account', ' ')).rejects.toThrow('hardware_id_empty')

  // Locators are compared without regard to case or outer spaces, yet the list below gives them as
  // they were stored.
  expect(await devices.findByBleLocator('account', 'yard', ' AB:CD ')).toMatchObject({ id: 'lamp' })
  expect(await devices.findByBleLocator('account', 'yard', 'far')).toBeNull()
  expect(await devices.findByBleLocatorForAccount('account', 'FAR')).toMatchObject({ id: 'far' })
  expect(await devices.getBleBindingScoped('account', 'yard', 'far')).toBeNull()
  expect((await devices.listBleLocatorsForAccount('account')).sort()).toEqual([
    'ab:cd',
    'far',
    'peripheral-1',
  ])
  // The lamp is missing here because its identity is provisional and its hardware id null.
  expect((await devices.listStableHardwareIdsForAccount('account')).sort()).toEqual([
    'AA:BB:CC:DD:EE:01',
    'FAR',
  ])
  expect(await devices.listStableHardwareIdsForAccount('other account')).toEqual([])
  expect(await devices.listYardIdsByHardwareId('account')).toEqual({
    'AA:BB:CC:DD:EE:01': 'yard',
    FAR: 'other yard',
  })
})

test('changes name, area and visibility only where the patch says so', async () => {
  await devices.save(lightStrip({ areaId: 'terrace' }))
  now = 2_000
  // Name and area are left out and must stay. The area starts as 'terrace' so that a wrongly
  // cleared one would show.
  await devices.updateMetadata('account', 'yard', 'strip', { homeVisible: false })
  expect(await devices.getById('strip')).toMatchObject({
    displayName: 'Hedge',
    areaId: 'terrace',
    homeVisible: false,
    updatedAt: 2_000,
  })
  // Here null is a value: it clears the area, while the visibility, left out this time, stays
  // false.
  await devices.updateMetadata('account', 'yard', 'strip', { displayName: 'Gate', areaId: null })
  expect(await devices.getById('strip')).toMatchObject({
    displayName: 'Gate',
    areaId: null,
    homeVisible: false,
  })

  // The capabilities are replaced and not merged, and the version of their schema is set in the
  // same write.
  await devices.updateCapabilities('account', 'yard', 'strip', 2, { segments: 8 })
  expect(await devices.getById('strip')).toMatchObject({
    capabilitySchemaVersion: 2,
    capabilities: { segments: 8 },
  })
})

test('another yard cannot change a device', async () => {
  await devices.save(lightStrip())
  const before = [await devices.getById('strip'), await devices.getBleBinding('strip')]
  // The right account and id with the wrong yard. The const assertion makes it a tuple, which can
  // be spread into parameters of fixed number.
  const elsewhere = ['account', 'other yard', 'strip'] as const

  // Building the array starts all five calls, and each must fail with the same code. The binding
  // is compared below as well as the device, as three of the calls are about it.
  for (const change of [
    devices.updateMetadata(...elsewhere, { displayName: 'Gate' }),
    devices.updateCapabilities(...elsewhere, 2, {}),
    devices.updateBlePeripheralLocator(...elsewhere, 'new'),
    devices.saveRecoveredBleIdentity(...elsewhere, 'NEW', 'new'),
    devices.setCredentialAlias(...elsewhere, 'pin'),
  ]) {
    await expect(change).rejects.toThrow('local_device_not_found')
  }
  expect([await devices.getById('strip'), await devices.getBleBinding('strip')]).toEqual(before)
})

test('a device found again keeps its PIN under the new peripheral id', async () => {
  await devices.save(lightStrip({ credentialAlias: 'pin-1' }))
  now = 2_000
  // Only the locator and the time of discovery change. Losing the alias here would separate the
  // device from its stored PIN.
  await devices.updateBlePeripheralLocator('account', 'yard', 'strip', ' peripheral-2 ')
  expect(await devices.getBleBinding('strip')).toMatchObject({
    peripheralLocator: 'peripheral-2',
    credentialAlias: 'pin-1',
    lastDiscoveredAt: 2_000,
  })
  await expect(devices.updateBlePeripheralLocator('account', 'yard', 'strip', ' ')).rejects.toThrow(
    'peripheral_locator_required',
  )

  // Sets the identity on the device and the locator on its binding in one call, and again leaves
  // the alias alone.
  await devices.saveRecoveredBleIdentity('account', 'yard', 'strip', ' new:mac ', 'peripheral-3')
  expect(await devices.getById('strip')).toMatchObject({ hardwareId: 'NEW:MAC', identityQuality: 'stable' })
  expect(await devices.getBleBinding('strip')).toMatchObject({
    peripheralLocator: 'peripheral-3',
    credentialAlias: 'pin-1',
  })
})

test('a recovered identity makes a binding where there was none, but never a second owner', async () => {
  await devices.save(lightStrip())
  await devices.syncCloudDevice(cloudStrip())
  const recover = (hardwareId: string) =>
    devices.saveRecoveredBleIdentity('account', 'yard', 'cloud-strip', hardwareId, 'peripheral-2')

  // The hardware id already belongs to 'strip'. The refusal must also come without a binding left
  // behind, which the next line checks.
  await expect(recover('aa:bb:cc:dd:ee:01')).rejects.toThrow('stable_device_identity_conflict')
  expect(await devices.getBleBinding('cloud-strip')).toBeNull()
  // A cloud device has had no binding so far, so this call creates one, with no alias to carry
  // over.
  await recover('new:mac')
  expect(await devices.getBleBinding('cloud-strip')).toMatchObject({ credentialAlias: null })
})

test('sets and clears the PIN alias of a device with a binding', async () => {
  await devices.save(lightStrip())
  await devices.syncCloudDevice(cloudStrip())
  const setAlias = (id: string, alias: string | null) =>
    devices.setCredentialAlias('account', 'yard', id, alias)

  // The alias is stored trimmed, so the question below has to use the trimmed text.
  await setAlias('strip', ' pin-1 ')
  expect(await devices.isCredentialAliasBound('pin-1')).toBe(true)
  await setAlias('strip', null)
  expect(await devices.isCredentialAliasBound('pin-1')).toBe(false)
  // Clearing takes null. A blank text is refused and not read as a wish to clear.
  await expect(setAlias('strip', ' ')).rejects.toThrow('credential_alias_empty')
  // An alias lives on the binding, and a device known only from the cloud has none to put it on.
  await expect(setAlias('cloud-strip', 'pin-1')).rejects.toThrow('ble_binding_not_found')
})

test('the journal keeps an attempt to add a device until it is finished', async () => {
  const attempt = {
    accountId: 'account',
    yardId: 'yard',
    driverId: 'driver',
    peripheralLocator: 'peripheral-1',
    hardwareId: null,
    credentialAlias: null,
    stage: 'connected' as const,
  }
  const entry = await devices.beginOnboarding(attempt)
  expect(entry).toEqual({ ...attempt, id: entry.id, createdAt: 1_000, updatedAt: 1_000 })
  expect(entry.id).toMatch(/^onboarding-rs-[0-9a-z]{10}$/)

  now = 2_000
  await devices.updateOnboarding(entry.id, { stage: 'identified', hardwareId: 'MAC', credentialAlias: 'pin' })
  // The hardware id is left out and stays 'MAC', while the alias is given as null and is cleared.
  await devices.updateOnboarding(entry.id, { stage: 'saving', credentialAlias: null })
  // The limit is exclusive: an entry changed at 2,000 is not stale before 2,000, but is before
  // 2,001.
  expect(await devices.listStaleOnboarding(2_000)).toEqual([])
  expect(await devices.listStaleOnboarding(2_001)).toEqual([
    { ...entry, stage: 'saving', hardwareId: 'MAC', credentialAlias: null, updatedAt: 2_000 },
  ])

  await devices.finishOnboarding(entry.id)
  // Finishing twice is allowed, so a caller may repeat it. Updating a finished entry is an error,
  // even with an empty patch.
  await devices.finishOnboarding(entry.id)
  expect(await devices.listStaleOnboarding(Number.MAX_SAFE_INTEGER)).toEqual([])
  await expect(devices.updateOnboarding(entry.id, {})).rejects.toThrow('onboarding_journal_not_found')
})

test('a spoiled text costs what it told, and not the devices', async () => {
  const hedge = await devices.save(lightStrip({ endpoints: [zone('zone:1')] }))
  const pond = await devices.save(lightStrip({ id: 'pond', hardwareId: 'AA:BB:CC:DD:EE:02' }))
  // Written past the repository, as its own methods store complete JSON. The text breaks off
  // inside a key and can't be parsed.
  await database.execute(`UPDATE local_devices SET capability_json = '{"color' WHERE id = ?`, [hedge.id])
  await database.execute(`UPDATE local_device_endpoints SET metadata_json = '}'`)

  const listed = await devices.list('account', 'yard')
  expect(listed).toHaveLength(2)
  // The damaged field reads as an empty object and the rest of the record is intact. Both devices
  // have the same time of change, so their order is not asserted.
  expect(listed).toEqual(expect.arrayContaining([{ ...hedge, capabilities: {} }, pond]))
  expect(await devices.listEndpoints(hedge.id)).toMatchObject([{ endpointId: 'zone:1', metadata: {} }])
})
