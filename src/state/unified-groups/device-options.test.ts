/*
 * Checks how strips and controller lamps become the options for a group, how the chosen ones
 * narrow the list, and what the chosen lamps can do together. The options list strips first and
 * lamps after them, and several checks pick entries by that position.
 */
import { expect, test } from 'vitest'
import {
  controllerId,
  controllerView,
  lampIds,
  yardId,
} from '../../cloud-control/controller/controller.fixture'
import type { LocalDevice } from '../../domain'
import { MOCK_LIGHT_STRIP_ID } from '../preview'
import {
  buildGroupDeviceOptions,
  commonControllerLightingCapabilities,
  filterGroupDeviceOptions,
} from './device-options'

const scope = { accountId: 'ana', yardId }
const strip = (id: string, changes: Partial<LocalDevice> = {}): LocalDevice => ({
  ...scope,
  id,
  areaId: null,
  kind: 'light-strip',
  driverId: 'driver',
  model: 'Strip 4',
  displayName: id,
  hardwareId: null,
  identityQuality: 'stable',
  capabilitySchemaVersion: 1,
  capabilities: {},
  homeVisible: true,
  cloudDeviceId: `cloud-${id}`,
  cloudBindingStatus: 'bound',
  createdAt: 0,
  updatedAt: 0,
  ...changes,
})

/**
 * One strip for each case: "fence" can be chosen, "loose" and "blank" are offered but disabled,
 * since an id of only a space counts as no binding. The last three are left out: another yard,
 * another kind, and the preview's strip.
 */
const strips = [
  strip('fence'),
  strip('loose', { cloudBindingStatus: 'pending' }),
  strip('blank', { cloudDeviceId: ' ' }),
  strip('far', { yardId: 'yard-2' }),
  strip('valves', { kind: 'irrigation-controller' }),
  strip(MOCK_LIGHT_STRIP_ID),
]

/**
 * The change reaches only the second lamp, at index 1; the first stays as the fixture makes it.
 */
const lampsOf = (lamp?: Parameters<typeof controllerView>[0]) =>
  buildGroupDeviceOptions([], [controllerView(lamp)], scope)

test('only lights of the yard are offered, with what keeps them from being chosen', () => {
  const options = buildGroupDeviceOptions(strips, [controllerView({ lamp: { topology: 'missing' } })], scope)
  expect(options.map(({ name, disabledReason }) => [name, disabledReason])).toEqual([
    ['fence', undefined],
    ['loose', 'cloud_binding_missing'],
    ['blank', 'cloud_binding_missing'],
    ['Pool lights', undefined],
    ['Pool lights', 'child_binding_missing'],
  ])
  // Both lamps are called "Pool lights", so only the key, made of controller and lamp id, tells
  // them apart.
  expect(options[3]).toMatchObject({
    key: JSON.stringify(['controller-child', controllerId, lampIds[0]]),
    type: 'rgbtw',
  })
  // Without a scope the other yard's strip counts too: four strips and two lamps make six.
  expect(buildGroupDeviceOptions(strips, [controllerView()])).toHaveLength(6)
  expect(buildGroupDeviceOptions([], [controllerView()], { ...scope, yardId: 'yard-2' })).toEqual([])
  // A lamp that names another parent is dropped altogether, while one without control data stays
  // in the list, disabled.
  expect(lampsOf({ lamp: { parentDeviceId: 'other' } })).toHaveLength(1)
  expect(lampsOf({ lamp: { control: null } })[1]?.disabledReason).toBe('child_capabilities_unavailable')
})

test('the first light chosen decides what goes with it', () => {
  const options = buildGroupDeviceOptions(strips, [controllerView()], scope)
  const typesWith = (...keys: string[]) => [
    ...new Set(filterGroupDeviceOptions(options, keys).map(({ type }) => type)),
  ]
  expect(typesWith()).toEqual(['light-strip', 'rgbtw'])
  expect(typesWith('gone')).toEqual(['light-strip', 'rgbtw'])
  // Keys that match no option are passed over, and the order of the keys decides, not that of the
  // list: options[4] is a lamp and comes before the strip options[0], so only lamps remain.
  expect(typesWith('gone', options[4]?.key ?? '', options[0]?.key ?? '')).toEqual(['rgbtw'])
})

test('lamps can together what each of them can', () => {
  const [full] = lampsOf()
  const control = full?.endpoint?.cloud?.control
  if (!control) throw new Error('no lamp')
  const colorful = { ...control, color: true }
  const pair = (temperature: typeof control.temperature) =>
    commonControllerLightingCapabilities(lampsOf({ lamp: { control: { ...colorful, temperature } } }))

  // Colour needs both lamps, and only the second has it. The temperature is the range they share:
  // 3000 to 5000 lies within the first lamp's range, whereas 7000 to 8000 doesn't meet it and
  // gives null.
  expect(pair({ minimumKelvin: 3000, maximumKelvin: 5000 })).toEqual({
    power: true,
    brightness: true,
    preview: true,
    color: false,
    effect: true,
    temperature: { minimumKelvin: 3000, maximumKelvin: 5000 },
  })
  expect(pair({ minimumKelvin: 7000, maximumKelvin: 8000 }).temperature).toBeNull()
  expect(pair(null).temperature).toBeNull()

  const none = {
    power: false,
    brightness: false,
    preview: false,
    color: false,
    effect: false,
    temperature: null,
  }
  // Strips among lamps, or two types of lamp, share nothing at all, not even power. The empty list
  // needs its own check, because every() over no lamps would be true.
  const mixed = buildGroupDeviceOptions(strips, [controllerView()], scope)
  expect(commonControllerLightingCapabilities(mixed)).toEqual(none)
  expect(commonControllerLightingCapabilities(lampsOf({ lamp: { kind: 'tw-light' } }))).toEqual(none)
  expect(commonControllerLightingCapabilities([])).toEqual(none)
})
