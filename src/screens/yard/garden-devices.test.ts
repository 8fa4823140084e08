/*
 * Checks how gardenDevices merges its sources into one list and how countBoxes counts that list.
 * Both tests spread the shared empty sources and override just what they are about, so everything
 * else stays empty. The translations are set up once, before either test runs.
 */
import { beforeAll, expect, test } from 'vitest'
import type { MultiChannelController } from '../../cloud-control'
import type { CloudArea, LocalDevice } from '../../domain'
import { initI18nForTests } from '../../i18n'
import { createEmptyYardWorkspace } from '../../state/garden'
import { countBoxes, gardenDevices } from './garden-devices'

beforeAll(() => initI18nForTests())

/**
 * Only some fields are filled and the cast hides the rest, so a field that gardenDevices starts to
 * read has to be added here as well.
 */
const local = (id: string, fields: Partial<LocalDevice>) =>
  ({ id, kind: 'light-strip', displayName: id, model: 'S1', areaId: null, ...fields }) as LocalDevice
const controller = (id: string, areaId: string | null) =>
  ({ id, name: id, model: 'C3', areaId, online: 'offline' }) as MultiChannelController
const areas = [
  ['a1', 'Patio'],
  ['a2', 'Pool'],
].map(([id, name]) => ({ id, name }) as CloudArea)

const empty = {
  yard: createEmptyYardWorkspace({ areas: ['Patio', 'Pool'] }),
  areas,
  devices: [],
  isConnected: () => false,
  controllers: [],
}

test('a garden in the cloud has what the phone and the controllers know, by area id', () => {
  const found = gardenDevices({
    ...empty,
    devices: [
      local('strip', { areaId: 'a1' }),
      local('valves', { kind: 'irrigation-controller', areaId: 'gone' }),
      // The phone's copy of the controller below.
      local('copy', { kind: 'multi-channel-controller', cloudDeviceId: 'box', areaId: 'a1' }),
    ],
    // Matches by id, so the strip alone is connected among the phone's devices.
    isConnected: ({ id }) => id === 'strip',
    controllers: [controller('box', 'a2'), controller('new box', null)],
  })
  // The controller appears once, under the phone's id 'copy' but in the controller's own area: a2
  // gives Pool, not the phone's a1. The area id 'gone' matches nothing and gives null.
  expect(found.map(({ place, type, area, isConnected }) => [place.id, type, area, isConnected])).toEqual([
    ['strip', 'light', 'Patio', true],
    ['valves', 'irrigation', null, false],
    ['copy', 'controller', 'Pool', false],
    ['new box', 'controller', null, false],
  ])
  expect(found.every(({ place }) => place.kind === 'local')).toBe(true)
})

test("lights and configured channels of this phone's own gardens stand in areas by name", () => {
  const yard = createEmptyYardWorkspace({ areas: ['Patio'] })
  // Names are compared exactly, so 'patio' doesn't match 'Patio' and the third light, l2, stands
  // in no area.
  const lights = ['Patio', 'Patio', 'patio'].map((area, index) => ({
    id: `l${index}`,
    name: `Light ${index}`,
    model: 'S1',
    area,
    on: false,
  }))
  const channels = yard.channels.map((channel) => ({
    ...channel,
    configured: channel.id <= 2,
    area: 'Removed',
  }))
  const found = gardenDevices({ ...empty, yard: { ...yard, lights, channels } })
  // Three lights and two configured channels make five entries; the two channels count as one box,
  // so 5 - 2 + 1 = 4.
  expect(found).toHaveLength(5)
  expect(countBoxes(found)).toBe(4)
  expect(found.filter(({ area }) => area === null).map(({ place }) => place)).toEqual([
    { kind: 'light', id: 'l2' },
    { kind: 'channel', id: '1' },
    { kind: 'channel', id: '2' },
  ])
})
