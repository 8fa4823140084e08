/*
 * Runs the reader of a yard's full device list, and the comparison of that list with the phone's
 * devices, on made-up data. `read` plays scripted pages to the reader, so a case is only its pages
 * and the outcome expected. The last test needs no reading: it compares plain arrays.
 */
import { expect, test } from 'vitest'
import type { CloudDeviceListItem } from '../../cloud'
import type { LocalDevice } from '../../domain'
import { readCompleteCloudInventory, staleCloudDeviceCaches } from './cloud-inventory'

/**
 * Sound as it stands: both ids are set, which agrees with `cloudBound: true`. A case that changes
 * one of the three without the others gets a contradictory item.
 */
const item = (deviceId: string, changes: Partial<CloudDeviceListItem> = {}) =>
  ({
    deviceId,
    yardId: 'yard',
    kind: 'light-strip',
    cloudBound: true,
    bindingId: 'binding',
    thingId: 'thing',
    ...changes,
  }) as CloudDeviceListItem

type Pages = [items: CloudDeviceListItem[], nextCursor: string | null][]

function read(pages: Pages) {
  const cursors: (string | null)[] = []
  return readCompleteCloudInventory({
    yardId: 'yard',
    assertCurrent: () => {},
    async readPage(cursor) {
      cursors.push(cursor)
      // Pages go by the number of the call, not by the cursor, so a repeated cursor can still
      // bring a new page. Past the script comes an empty last page, which ends the loop.
      const [items, nextCursor] = pages[cursors.length - 1] ?? [[], null]
      // The message holds the cursor asked for, 'null' at first, so the joined warnings show the
      // path taken.
      return { items, nextCursor, warnings: [{ code: 'runtime_state_unavailable', message: `${cursor}` }] }
    },
  })
}

test('all pages make one list', async () => {
  const pages: Pages = [
    [[item('a')], 'second'],
    [[item('b', { cloudBound: false, bindingId: null })], null],
  ]
  const { items, warnings, nextCursor } = await read(pages)
  expect(items.map(({ deviceId }) => deviceId)).toEqual(['a', 'b'])
  expect(warnings.map(({ message }) => message)).toEqual(['null', 'second'])
  expect(nextCursor).toBeNull()
})

test.each<[what: string, code: string, pages: Pages]>([
  ['a device of another yard', 'identity_mismatch', [[[item('a', { yardId: 'other' })], null]]],
  ['a device without an id', 'identity_mismatch', [[[item('')], null]]],
  ['a device that is bound to nothing', 'identity_mismatch', [[[item('a', { thingId: null })], null]]],
  [
    'a device on two pages',
    'identity_mismatch',
    [
      [[item('a')], '2'],
      [[item('a')], null],
    ],
  ],
  [
    'a page that leads to itself',
    'invalid_cursor',
    [
      [[item('a')], '2'],
      [[item('b')], '2'],
    ],
  ],
  ['an empty page that isn’t the last', 'invalid_cursor', [[[], '2']]],
  ['an empty cursor', 'invalid_cursor', [[[item('a')], '']]],
])('%s spoils the list', async (_, code, pages) => {
  await expect(read(pages)).rejects.toThrow(`cloud_inventory_${code}`)
})

test('what the cloud no longer lists is stale, but not what only this phone knows', () => {
  const device = (id: string, changes: Partial<LocalDevice> = {}) =>
    ({ id, kind: 'light-strip', cloudBindingStatus: 'bound', cloudDeviceId: id, ...changes }) as LocalDevice
  const localOnly = { cloudBindingStatus: 'local-only', cloudDeviceId: null } as const
  const devices = [
    device('listed'),
    device('mirror', { cloudDeviceId: 'listed too' }),
    device('gone'),
    device('of another kind'),
    device('valves', { kind: 'irrigation-controller', ...localOnly }),
    device('strip never bound', localOnly),
  ]
  const items = [
    item('listed'),
    item('listed too'),
    item('of another kind', { kind: 'multi-channel-controller' }),
    item('gone', { cloudBound: false }),
  ]
  // 'gone' is listed but unbound, and 'of another kind' is bound under a different kind. 'mirror'
  // stays because its `cloudDeviceId` is looked up before its own id. Being local-only spares
  // irrigation controllers alone, so the strip goes.
  expect(staleCloudDeviceCaches(devices, items).map(({ id }) => id)).toEqual([
    'gone',
    'of another kind',
    'strip never bound',
  ])
})
