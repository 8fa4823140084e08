/*
 * Covers finding controllers and lamps, then bringing them into a yard, against a cloud fixture
 * that gives a fixed answer and records the requests. Most cases start from a good answer and
 * spoil one part of it. Bad requests must fail as "bad_request", and bad answers as
 * "internal_error" with the message of the API that was called.
 */
import { expect, test } from 'vitest'
import { cloudAnswering } from '../cloud-answering.fixture'

/**
 * Takes a single digit: two would make the last block of the UUID too long.
 */
const id = (digit: number) => `00000000-0000-4000-8000-00000000000${digit}`
const yard = { yardId: id(1), requestId: id(2) }
const invalidQuery = { code: 'internal_error', message: 'Invalid controller query response' }
const invalidImport = { code: 'internal_error', message: 'Invalid controller import response' }
const refused = { code: 'bad_request', message: 'Invalid controller request' }
const controller = { thingId: 'thing-1', kind: 'multi-channel-controller', name: 'Shed' }
const lamp = { thingId: 'thing-2', kind: 'tw-light', name: 'Path' }

test('the inventory is read page by page', async () => {
  const { controllers, requests } = await cloudAnswering({ items: [], nextCursor: id(3) })
  expect(await controllers.list({ ...yard, cursor: null })).toEqual({ items: [], nextCursor: id(3) })
  expect(requests[0]).toMatchObject({ path: '/functions/v1/controller-query-v1' })
  expect(requests[0]?.body).toEqual({ ...yard, action: 'list', cursor: null })

  // Kept in a variable because TypeScript reports excess members on object literals passed
  // directly. This way `limit` gets past the compiler and is refused at run time. The count below
  // stays at 1, so nothing was sent.
  const request = { ...yard, cursor: null, limit: 10 }
  await expect(controllers.list(request)).rejects.toMatchObject(refused)
  expect(requests).toHaveLength(1)

  // A cursor has to look like an id: id(3) passed above, 'next' doesn't.
  const broken = await cloudAnswering({ items: [], nextCursor: 'next' })
  await expect(broken.controllers.list({ ...yard, cursor: null })).rejects.toMatchObject(invalidQuery)
})

test('a lookup finds the controller that was asked for, and no lamp', async () => {
  // The answer is fixed when the fixture is made, so each lookup needs a new one.
  const lookup = async (data: object) =>
    (await cloudAnswering(data)).controllers.lookup({ ...yard, thingId: 'thing-1' })
  expect(await lookup(controller)).toEqual(controller)
  await expect(lookup({ ...controller, thingId: 'thing-3' })).rejects.toMatchObject(invalidQuery)
  // The thing id matches here, which leaves the lamp's kind as the reason for the refusal.
  await expect(lookup({ ...lamp, thingId: 'thing-1' })).rejects.toMatchObject(invalidQuery)
})

test('a serial number is sent without the space around it', async () => {
  const found = { ...controller, serialNumber: 'SN 1' }
  const { controllers, requests } = await cloudAnswering(found)
  expect(await controllers.lookupBySerialNumber({ ...yard, serialNumber: ' SN 1 ' })).toEqual(found)
  expect(requests[0]?.body).toEqual({ ...yard, action: 'lookupBySerialNumber', serialNumber: 'SN 1' })

  // The fixture goes on answering with 'SN 1', so the same answer that was right before is now
  // refused.
  const other = controllers.lookupBySerialNumber({ ...yard, serialNumber: 'SN 2' })
  await expect(other).rejects.toMatchObject(invalidQuery)
  // 129 characters are too many for a serial number, and the request is refused rather than the
  // answer.
  const endless = controllers.lookupBySerialNumber({ ...yard, serialNumber: '1'.repeat(129) })
  await expect(endless).rejects.toMatchObject(refused)
})

test('a controller discovers lamps only, each of them once', async () => {
  const discover = async (items: object[]) =>
    (await cloudAnswering({ items })).controllers.discover({ ...yard, controllerId: id(3) })
  expect(await discover([])).toEqual({ items: [] })
  expect(await discover([lamp])).toEqual({ items: [lamp] })
  // Two entries with the same thing id make the whole list invalid; the second isn't quietly
  // dropped.
  await expect(discover([lamp, lamp])).rejects.toMatchObject(invalidQuery)
  await expect(discover([lamp, controller])).rejects.toMatchObject(invalidQuery)
})

const bound = {
  deviceId: id(4),
  bindingId: id(5),
  yardId: id(1),
  thingId: 'thing-1',
  kind: 'multi-channel-controller',
  name: ' Shed ',
  areaId: null,
  parentDeviceId: null,
}
/**
 * The name has space around it on purpose: the request goes out with 'Shed', while the ' Shed ' in
 * the answer is returned untouched.
 */
const binding = { ...yard, thingId: 'thing-1', name: ' Shed ', areaId: null }

test('a controller is bound under its trimmed name', async () => {
  const { controllerOnboarding, requests } = await cloudAnswering({ ...bound, installationSync: null })
  // The null `installationSync` comes back as undefined, which `toEqual` treats like a missing
  // member.
  expect(await controllerOnboarding.bind(binding)).toEqual(bound)
  expect(requests[0]).toMatchObject({ path: '/functions/v1/controller-onboarding-v1' })
  expect(requests[0]?.body).toEqual({ ...binding, action: 'bind', name: 'Shed', controllerId: null })

  // A name of spaces is empty once trimmed. It is refused before sending, so the count stays at 1.
  await expect(controllerOnboarding.bind({ ...binding, name: '  ' })).rejects.toMatchObject(refused)
  expect(requests).toHaveLength(1)
})

// Each row spoils one member of a good answer. The undefined `areaId` shows that null is accepted
// there but a missing value isn't, and the parent fails because a bind asks for none.
test.each([
  { parentDeviceId: id(3) },
  { kind: 'tw-light' },
  { name: ' ' },
  { thingId: 'thing-2' },
  { bindingId: 'binding' },
  { areaId: undefined },
  { installationSync: {} },
])('a bound controller with %o is refused', async (change) => {
  const { controllerOnboarding } = await cloudAnswering({ ...bound, ...change })
  await expect(controllerOnboarding.bind(binding)).rejects.toMatchObject(invalidImport)
})

test('a lamp is imported under its controller, with the location it was given', async () => {
  const installationSync = {
    operationId: null,
    status: 'not_configured',
    fields: {},
    errorCode: null,
    retryable: false,
  }
  const imported = { ...bound, kind: 'rgbtw-light', parentDeviceId: id(3), installationSync }
  const { controllerOnboarding } = await cloudAnswering(imported)
  const request = { ...binding, controllerId: id(3) }
  expect(await controllerOnboarding.importChild(request)).toEqual(imported)

  // The parent still matches the request, so the kind alone makes this answer invalid.
  const wrongKind = await cloudAnswering({ ...imported, kind: 'multi-channel-controller' })
  await expect(wrongKind.controllerOnboarding.importChild(request)).rejects.toMatchObject(invalidImport)
})
