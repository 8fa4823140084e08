/*
 * Runs the device calls of the client against a local backend that gives one fixed answer, then
 * checks both what was sent and what was made of the answer. Complete sample records stand beside
 * the tests that use them, and a failing case changes one of them in a single place, so the
 * refusal can be put down to that change. A backend never varies its answer, so a test that needs
 * a second answer starts a second one.
 */
import { expect, test } from 'vitest'
import { connect, startBackend } from '../backend.fixture'

/** The device families over a backend that answers every call with this data. */
async function devicesAnswering(data: unknown) {
  // The handler ignores the request, so the data must have the shape that the method under test
  // reads: an array for a list, a record for an update.
  const backend = await startBackend(() => ({ json: { ok: true, data } }))
  return { ...connect(backend).devices, requests: backend.requests }
}

/**
 * Compared with `toMatchObject`, so an error may carry more than this, such as `details`.
 */
const unexpected = { code: 'internal_error', message: '服务端未返回预期数据' }

/**
 * Has no `macAddress`, which older or other answers may leave out as far as the reader is
 * concerned: it fills in null, as the first test expects.
 */
const item = {
  deviceId: 'device-1',
  yardId: 'yard-1',
  areaId: null,
  name: 'Fence',
  kind: 'light-strip',
  cloudBound: true,
  bindingId: 'binding-1',
  thingId: 'thing-1',
  productKey: 'K7QD2RX9MAP',
  runtimeDisplayName: null,
  connectionStatus: 'online',
  reachable: true,
  connectorState: null,
  lastSeenAt: null,
  stateVersion: 0,
  onOff: [{ endpointId: '1', on: null, observedAt: null }],
  runtimeUpdatedAt: null,
  warnings: [{ code: 'runtime_state_not_found', message: 'No state' }],
}
const page = { items: [item], nextCursor: null, warnings: [] }
/**
 * Builds a copy, so the shared samples stay whole. A member left out is another case than one that
 * is null: `areaId: null` is accepted, no `areaId` is not.
 */
const without = (record: object, name: string) =>
  Object.fromEntries(Object.entries(record).filter(([key]) => key !== name))

test('a page of the inventory is asked for with what the caller gave and read whole', async () => {
  const { listByYard, requests } = await devicesAnswering(page)
  expect(await listByYard({ yardId: 'yard-1', requestId: 'r', cursor: null })).toEqual({
    ...page,
    items: [{ ...item, macAddress: null }],
  })
  // The first request has a null cursor and the second has none. The bodies must differ in the
  // same way: null is sent as null, and `limit` goes along only where it was given.
  await listByYard({ yardId: 'yard-1', requestId: 'r', limit: 50 })
  expect(requests.map(({ body }) => body)).toEqual([
    { yardId: 'yard-1', requestId: 'r', cursor: null },
    { yardId: 'yard-1', requestId: 'r', limit: 50 },
  ])
})

// `details` is the path to the refused member without the index of the item: a `stateVersion` of
// 1.5 in the first item gives `items.stateVersion`. Where two members contradict each other, as
// `cloudBound: true` does with a null `bindingId`, neither is named and the path ends at `items`.
test.each([
  { what: 'a missing area', change: without(item, 'areaId'), details: 'items.areaId' },
  { what: 'an empty name', change: { ...item, name: '' }, details: 'items.name' },
  { what: 'a binding without its id', change: { ...item, bindingId: null }, details: 'items' },
  { what: 'both ids without a binding', change: { ...item, cloudBound: false }, details: 'items' },
  { what: 'half a state version', change: { ...item, stateVersion: 1.5 }, details: 'items.stateVersion' },
  {
    what: 'an unknown warning',
    change: { ...item, warnings: [{ code: 'odd', message: 'Odd' }] },
    details: 'items.warnings.code',
  },
  {
    what: 'a warning about no device',
    change: { ...item, warnings: [{ ...item.warnings[0], affectedCount: 0 }] },
    details: 'items.warnings.affectedCount',
  },
])('an inventory with $what is refused, and the error names the member', async ({ change, details }) => {
  const { listByYard } = await devicesAnswering({ ...page, items: [change] })
  await expect(listByYard({ yardId: 'yard-1', requestId: 'r' })).rejects.toMatchObject({
    ...unexpected,
    details,
  })
})

// The sample has `nextCursor: null` and is accepted, so it is the absence of the member that is
// refused here.
test('a page must say whether another follows', async () => {
  const { listByYard } = await devicesAnswering(without(page, 'nextCursor'))
  await expect(listByYard({ yardId: 'yard-1', requestId: 'r' })).rejects.toMatchObject(unexpected)
})

/**
 * Nearly everything under `runtime` may be null at once, and `onOff` may be empty.
 * `profileRevision` is a text even where it looks like a number, so '7' passes and 7 does not.
 */
const detail = {
  deviceId: 'device-1',
  bindingId: 'binding-1',
  yardId: 'yard-1',
  areaId: 'area-1',
  name: 'Fence',
  kind: 'light-strip',
  thingId: 'thing-1',
  boundAt: null,
  runtime: {
    displayName: 'Strip',
    serialNumber: null,
    macAddress: 'aa:bb:cc:dd:ee:ff',
    productKey: null,
    profileRevision: '7',
    connectionStatus: null,
    connectorState: null,
    stateVersion: null,
    presence: { reachable: null, lastSeenAt: null, lastConnectedAt: null, lastDisconnectedAt: null },
    onOff: [],
  },
  warnings: [],
}

test('the detail of a device is read whole, its runtime included', async () => {
  const { getByThingId } = await devicesAnswering(detail)
  expect(await getByThingId({ thingId: 'thing-1', requestId: 'r' })).toEqual(detail)

  const broken = await devicesAnswering({ ...detail, runtime: { ...detail.runtime, profileRevision: 7 } })
  await expect(broken.getByThingId({ thingId: 'thing-1', requestId: 'r' })).rejects.toMatchObject(unexpected)
})

const device = { yardId: 'yard-1', deviceId: 'device-1' }
/**
 * The empty name is deliberate input: a preview of a nameless device is still valid.
 */
const preview = {
  ...device,
  name: '',
  bindingCount: 1,
  activeScheduleCount: 0,
  groupReferenceCount: 0,
  sceneReferenceCount: 2,
  unresolvedCommandCount: 0,
  unresolvedLifecycleCount: 0,
}

test('a removal preview keeps the count of children only where there is one', async () => {
  const { removal, requests } = await devicesAnswering(preview)
  expect(await removal.preview({ ...device, requestId: 'r' })).toEqual(preview)
  expect(requests[0]?.body).toEqual({ ...device, requestId: 'r', action: 'previewRemoval' })

  // The count is optional, so this answer differs from the sample by that one member and must keep
  // its value of 2.
  const controller = await devicesAnswering({ ...preview, childDeviceCount: 2 })
  expect(await controller.removal.preview({ ...device, requestId: 'r' })).toHaveProperty(
    'childDeviceCount',
    2,
  )
})

// Each fault has a message of its own. The answer must concern the device that was asked about, so
// 'device-2' is refused for a request about 'device-1'. Counts are not converted from text, and a
// count of children may be absent but not null.
test.each([
  { data: [], message: 'Invalid removal preview' },
  { data: { ...preview, deviceId: 'device-2' }, message: 'Invalid removal identity' },
  { data: { ...preview, bindingCount: '3' }, message: 'Invalid removal count' },
  { data: { ...preview, childDeviceCount: null }, message: 'Invalid child count' },
])('$message', async ({ data, message }) => {
  const { removal } = await devicesAnswering(data)
  await expect(removal.preview({ ...device, requestId: 'r' })).rejects.toMatchObject({
    code: 'internal_error',
    message,
  })
})

/**
 * `as const` keeps `true` as the literal type of the confirmation; without it the member would
 * widen to `boolean`.
 */
const removalRequest = {
  ...device,
  confirmation: 'Fence',
  physicalRemovalConfirmed: true,
  requestId: 'r',
} as const

// A retired shadow comes in two forms, with a count or with the ids of a receipt and a bundle. A
// queued one is shown with both ids. All three must come through unchanged.
test.each([
  { syncStatus: 'retired', retiredCount: 2 },
  { syncStatus: 'queued', receiptId: 'receipt-1', bundleId: 'bundle-1' },
  { syncStatus: 'retired', receiptId: 'receipt-1', bundleId: 'bundle-1' },
])('a removal ends with the shadow $syncStatus', async (shadow) => {
  const result = { ...device, status: 'removed', shadow }
  const { removal } = await devicesAnswering(result)
  expect(await removal.remove(removalRequest)).toEqual(result)
})

// One fault each: the removal has not ended, the yard is not the one asked for, or a queued shadow
// lacks its `bundleId`. In all of them the caller gets a rejection rather than a result it could
// take for a finished removal.
test.each([
  { ...device, status: 'removing', shadow: { syncStatus: 'retired', retiredCount: 2 } },
  { ...device, yardId: 'yard-2', status: 'removed', shadow: { syncStatus: 'retired', retiredCount: 2 } },
  { ...device, status: 'removed', shadow: { syncStatus: 'queued', receiptId: 'receipt-1' } },
])('a removal without proof is a failure', async (data) => {
  const { removal } = await devicesAnswering(data)
  await expect(removal.remove(removalRequest)).rejects.toThrow('Invalid removal result')
})

test('device settings may have an empty name and area, but not a hidden flag', async () => {
  const settings = { ...device, name: '', areaId: '', visible: true }
  const valid = await devicesAnswering([settings])
  expect(await valid.settings.list({ yardId: 'yard-1', requestId: 'r' })).toEqual([settings])

  // A record instead of an array, because `update` reads a single one. The flag 1 is not taken for
  // `true`.
  const invalid = await devicesAnswering({ ...settings, visible: 1 })
  const update = invalid.settings.update({ ...settings, requestId: 'r' })
  await expect(update).rejects.toMatchObject({
    code: 'internal_error',
    message: 'Invalid device settings response',
  })
})

/**
 * Although the status says 'pending', there is no `operationId`, and the tests below expect such a
 * state to be read as 'unknown'.
 */
const location = { operationId: null, status: 'pending', fields: {}, errorCode: null, retryable: false }

test('the state of a location on its way to a device is checked', async () => {
  const valid = await devicesAnswering(location)
  expect(await valid.settings.applyYardLocation({ ...device, requestId: 'r' })).toMatchObject({
    status: 'unknown',
  })
  expect(valid.requests[0]?.body).toEqual({ ...device, requestId: 'r', action: 'applyYardLocation' })

  // An empty record is refused, not read as an unknown state.
  const invalid = await devicesAnswering({})
  const sync = invalid.settings.getYardLocationSync({ ...device, requestId: 'r' })
  await expect(sync).rejects.toMatchObject({
    code: 'internal_error',
    message: 'Invalid installation response',
  })
})

const candidate = {
  thingId: 'thing-1',
  displayName: 'Strip',
  productKey: 'K7QD2RX9MAP',
  connectionStatus: 'offline',
  macAddress: 'aa:bb:cc:dd:ee:ff',
}

test('a light strip is looked up by its serial number', async () => {
  const { lightStripOnboarding, requests } = await devicesAnswering(candidate)
  const request = { yardId: 'yard-1', serialNumber: 'SN1', requestId: 'r' }
  expect(await lightStripOnboarding.lookupBySerialNumber(request)).toEqual(candidate)
  // The lookup has its own path, and the body must contain what the caller passed in.
  expect(requests[0]).toMatchObject({ path: '/functions/v1/light-device-lookup-v1', body: request })
})

// The answer is checked, not the request, for which 'm' will do as an address. Capital letters,
// five pairs instead of six, a status outside the known ones and a different product key each make
// the candidate unusable.
test.each([
  { macAddress: 'AA:BB:CC:DD:EE:FF' },
  { macAddress: 'aa:bb:cc:dd:ee' },
  { connectionStatus: 'connected' },
  { productKey: 'K7QF4TW8LNB' },
])('a candidate with %o is no light strip', async (change) => {
  const { lightStripOnboarding } = await devicesAnswering({ ...candidate, ...change })
  const lookup = lightStripOnboarding.lookupByMac({ yardId: 'yard-1', macAddress: 'm', requestId: 'r' })
  await expect(lookup).rejects.toMatchObject(unexpected)
})

test('a bound strip is read with the location it was given, if any', async () => {
  const binding = {
    ...device,
    bindingId: 'b',
    thingId: 'thing-1',
    name: 'Fence',
    areaId: null,
    cloudBound: true,
  }
  const request = {
    yardId: 'yard-1',
    thingId: 'thing-1',
    macAddress: 'm',
    name: 'Fence',
    areaId: null,
    requestId: 'r',
  }
  // Starts a new backend for each answer, so the cases below don't affect one another.
  const bind = async (data: object) => (await devicesAnswering(data)).lightStripOnboarding.bind(request)

  // A null `installationSync` is dropped from the result: `toEqual` would tell null from a missing
  // member.
  expect(await bind({ ...binding, installationSync: null })).toEqual(binding)
  expect(await bind({ ...binding, installationSync: location })).toHaveProperty(
    'installationSync.status',
    'unknown',
  )
  // The message differs from the 'Invalid installation response' of the settings calls, so it
  // shows that the location inside a binding was at fault.
  await expect(bind({ ...binding, installationSync: {} })).rejects.toThrow('Invalid installation result')
  await expect(bind({ ...binding, cloudBound: 'true' })).rejects.toMatchObject(unexpected)
  // A strip without an area has to say so with null, as the sample does.
  await expect(bind(without(binding, 'areaId'))).rejects.toMatchObject(unexpected)
})
