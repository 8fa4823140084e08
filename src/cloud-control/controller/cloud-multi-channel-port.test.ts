/*
 * The tests run the port in three settings: against a garden fixture that stands in for the cloud,
 * against a fixture that gives the same page to every request, and with a client that has nothing
 * at all. Two more tests skip the port and give hand-made items straight to the presenters. In the
 * garden tests the order of the calls matters: a group is saved before it is read and removed, and
 * a controller or lamp is looked up before it is imported.
 */
import { expect, test } from 'vitest'
import { startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { type CloudDeviceListItem, createRequestId } from '../../cloud'
import { cloudAnswering } from '../../cloud/cloud-answering.fixture'
import { type ControllerImport, createCloudMultiChannelPort } from './cloud-multi-channel-port'
import { controllerId, controllerItem, id, lampItem, snapshotOf, yardId } from './controller.fixture'
import {
  applyControllerGroupSnapshot,
  presentCloudControllers,
  presentDeviceListControllers,
} from './presenters'

/**
 * The port picks its parts from the client when it is created, so the sign-in has to be finished
 * first. The switches go back to the test, which can make single cloud functions fail with them.
 */
async function openGarden() {
  const { signIn, switches } = await startGarden()
  return { port: createCloudMultiChannelPort(await signIn(), createRequestId), switches }
}

/**
 * The group holds both seeded lamps, and the kind is a literal because a plain string would not
 * fit the request type.
 */
const group = {
  id: id(50),
  name: 'Both',
  kind: 'rgbtw-light' as const,
  memberIds: [...seeded.lampIds],
}

test('a controller is read with its lamps, commands and groups', async () => {
  const { port } = await openGarden()
  const identity = { yardId: seeded.yardId, controllerId: seeded.controllerId }
  // Revision 0 is what a group that doesn't exist yet is saved against. The save makes it revision
  // 1, which the read below shows and the removal has to name.
  const save = { ...identity, operation: 'save', requestId: id(51), expectedRevision: 0, group } as const
  await port.mutateGroup?.(save)
  await port.master?.({ ...identity, requestId: id(52), on: true })

  const [pool, ...others] = await port.read(seeded.yardId)
  expect(others).toEqual([])
  expect(pool).toMatchObject({ id: seeded.controllerId, model: '三路控制器', online: 'online' })
  // Display numbers run against the ids: number 1 is output 3, and number 3 is output 1.
  expect(pool?.outputs).toEqual([
    { id: '3', displayNumber: 1, name: '分区 1', on: true, observedAt: expect.any(String) },
    { id: '2', displayNumber: 2, name: '分区 2', on: true, observedAt: expect.any(String) },
    { id: '1', displayNumber: 3, name: '分区 3', on: true, observedAt: expect.any(String) },
  ])
  // Only the type of the limits is checked, so other temperatures in the seed don't break the
  // test.
  const lampRange = { min: expect.any(Number), max: expect.any(Number) }
  expect(pool?.endpoints).toMatchObject([
    { id: seeded.lampIds[0], name: 'Left lamp', type: 'rgbtw', on: false, temperatureRange: lampRange },
    { id: seeded.lampIds[1], name: 'Right lamp', type: 'rgbtw', on: false, temperatureRange: lampRange },
  ])
  expect(pool?.groups).toMatchObject([{ id: group.id, type: 'rgbtw', cloud: { revision: 1 } }])
  // A single master command and the saved group leave three operations in the history.
  expect(pool?.operations).toHaveLength(3)

  // The detail is cut from the same read, so it equals the full view. An unknown id gives an empty
  // list and no error.
  expect(await port.readDetail(seeded.yardId, seeded.controllerId)).toEqual([pool])
  expect(await port.readDetail(seeded.yardId, id(99))).toEqual([])

  const remove = { ...identity, operation: 'remove', requestId: id(53), expectedRevision: 1 } as const
  expect(await port.mutateGroup?.({ ...remove, groupId: group.id })).toMatchObject({ groups: [] })
})

// History and groups fail independently of each other. A history that can't be read stays
// undefined, while an empty list says that there are no commands; the control gate tells these two
// apart.
test.each([
  { broken: 'controller-command-v1', operations: undefined, groups: { groups: [] } },
  { broken: 'controller-groups-v1', operations: [], groups: undefined },
])('a controller is shown without what $broken would tell', async ({ broken, operations, groups }) => {
  const { port, switches } = await openGarden()
  switches.faults.set(broken, 'unavailable')
  const [pool] = await port.read(seeded.yardId)
  expect(pool?.operations).toEqual(operations)
  // The key itself has to be absent; a groupSnapshot that is present but undefined would fail
  // here.
  if (groups) expect(pool?.groupSnapshot).toMatchObject(groups)
  else expect(pool).not.toHaveProperty('groupSnapshot')
})

// The fixture answers each request with the same page, whose next cursor is id(7). With an item,
// the second page brings that item again and the inventory conflicts. Without one, the cursors are
// null, then id(7), then id(7) again, which is refused before a third request goes out.
test.each([
  { items: [controllerItem], problem: 'controller_inventory_conflict' },
  { items: [], problem: 'controller_cursor_conflict' },
])('pages that repeat themselves end in $problem', async ({ items, problem }) => {
  const cloud = await cloudAnswering({ items, nextCursor: id(7) })
  const port = createCloudMultiChannelPort(cloud, createRequestId)
  await expect(port.read(yardId)).rejects.toThrow(problem)
  const requestIds = cloud.requests.map(({ body }) => (body as { requestId: string }).requestId)
  // Two different ids for two pages: a request id is made per page, not per read.
  expect(new Set(requestIds).size).toBe(2)
})

test('a controller is found and bound, then its lamp', async () => {
  const { port } = await openGarden()
  const { shelf } = seeded
  const { thingId, serialNumber } = shelf.controller
  expect(await port.lookup(seeded.yardId, thingId)).toMatchObject({ thingId })
  expect(await port.lookupBySerialNumber(seeded.yardId, serialNumber)).toMatchObject({ thingId })
  const [lamp] = await port.discover(seeded.yardId, seeded.controllerId)
  expect(lamp).toMatchObject({ thingId: shelf.lamp.thingId })

  const device = { yardId: seeded.yardId, name: 'New', areaId: null }
  const childImport: ControllerImport = { ...device, action: 'importChild', thingId: shelf.lamp.thingId }
  await port.import({ ...device, action: 'bind', thingId }, id(60))
  // The port refuses this by itself, before the cloud hears of it, so the same request id can
  // serve the complete import on the next line.
  await expect(port.import(childImport, id(61))).rejects.toThrow('controller_required')
  await port.import({ ...childImport, controllerId: seeded.controllerId }, id(61))
  const controllers = await port.read(seeded.yardId)
  // The seeded controller now has its two lamps and the imported one; the controller that was just
  // bound has none.
  expect(controllers.map(({ endpoints }) => endpoints.length)).toEqual([3, 0])
})

test('a client without controllers has no port to them', async () => {
  const port = createCloudMultiChannelPort({}, createRequestId)
  expect(port).toMatchObject({ mode: 'cloud', writable: false })
  // The chain is undefined only when all three members are missing.
  expect(port.control ?? port.mutateGroup ?? port.lighting).toBeUndefined()
  await expect(port.read(yardId)).rejects.toThrow('controller_query_unavailable')
  await expect(port.lookup(yardId, 'thing')).rejects.toThrow('controller_query_unavailable')
  const device = { action: 'bind', yardId, thingId: 'thing', name: 'New', areaId: null } as const
  await expect(port.import(device, id(60))).rejects.toThrow('controller_onboarding_unavailable')
  await expect(port.execute()).rejects.toThrow('controller_control_unavailable')
})

// The items are deliberately mixed: one lamp comes before its controller, and one belongs to
// another parent. The stray lamp must vanish and the other two must keep their order.
test('lamps belong to their own controller, in the order of the inventory', () => {
  const stray = lampItem(id(8), { parentDeviceId: id(9) })
  const white = lampItem(id(10), { kind: 'tw-light', control: null })
  const [pool] = presentCloudControllers([white, stray, controllerItem, lampItem(id(11))])
  expect(pool?.endpoints).toMatchObject([
    { id: id(10), type: 'tw', on: null, temperatureRange: null },
    { id: id(11), type: 'rgbtw' },
  ])
  expect(pool?.outputs.map(({ on }) => on)).toEqual([null, null, null])
  // If no controller came back, nothing would be thrown and the expectation would fail, so the
  // guard hides no mistake.
  expect(() => pool && applyControllerGroupSnapshot(pool, { ...snapshotOf(), controllerId: id(12) })).toThrow(
    'controller_group_identity_conflict',
  )
})

/**
 * There is one reading only, for endpoint 4. The first output shows it, and the other two have to
 * stay null, not off.
 */
const listed = {
  deviceId: controllerId,
  name: 'Pool',
  areaId: null,
  kind: 'multi-channel-controller',
  runtimeDisplayName: null,
  productKey: 'K7',
  reachable: null,
  connectionStatus: null,
  onOff: [{ endpointId: '4', on: true, observedAt: null }],
} as unknown as CloudDeviceListItem

// A known reachable value wins over the text, even when they disagree. Without it the text
// decides, whatever its letter case and the spaces around it, and a word that means neither state
// gives unknown.
test.each([
  { reachable: null, connectionStatus: ' CONNECTED ', online: 'online' },
  { reachable: null, connectionStatus: 'Disconnected', online: 'offline' },
  { reachable: null, connectionStatus: 'pairing', online: 'unknown' },
  { reachable: null, connectionStatus: null, online: 'unknown' },
  { reachable: false, connectionStatus: 'online', online: 'offline' },
  { reachable: true, connectionStatus: 'offline', online: 'online' },
])('reachable $reachable and "$connectionStatus" is $online', ({ online, ...connection }) => {
  // The strip has the same id as the controller and differs only in kind, so the kind must be what
  // keeps it out of the result.
  const strip = { ...listed, kind: 'light-strip' }
  const controllers = presentDeviceListControllers([strip, { ...listed, ...connection }], () => false)
  expect(controllers).toMatchObject([{ online, model: 'K7', homeVisible: false, operations: [] }])
  expect(controllers[0]?.outputs.map(({ on }) => on)).toEqual([true, null, null])
})
