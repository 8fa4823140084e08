/*
 * Checks the rules of the package that need no cloud: presets, shared capabilities, segments, the
 * colour wheel, the two effect editors, scenes, schedules and places. Everything is imported
 * through the index, as a host would do it, so a missing export fails here too. The tests call
 * functions with small hand-made values and compare whole results. Where an edit has to be a no-op
 * they compare with toBe, because the same object must come back and not an equal copy.
 */
import { describe, expect, test } from 'vitest'
import type { YardLocationSync } from '../domain'
import { layer, programOf } from '../light-protocol/diy/diy-layer.fixture'
import {
  colorWheelCursorPosition,
  colorWheelValueAtPoint,
  commonLightCapabilities,
  createControllerEffectEditor,
  dailyLightColor,
  dailyLightPresets,
  expandSceneActions,
  filterPresets,
  LightDiyEditor,
  lightPresets,
  parseYardLocationForm,
  presentYardLocationSync,
  reduceControllerEffectEditor,
  resolvePresetColors,
  type ScheduleProblem,
  type SharedLightCapabilities,
  scheduleDeliveryRoute,
  simpleDiyIntent,
  validateScheduleDraft,
  type WorkspaceSchedule,
  yardTargetName,
} from '.'

describe('presets', () => {
  test('the catalog with the names of its palettes', () => {
    // Pins the size of the catalog: adding or removing a scene means changing this number and the
    // one for the "all" filter below.
    expect(lightPresets).toHaveLength(32)
    const ofKey = (key: string) => lightPresets.find((preset) => preset.key === key)
    expect(ofKey('ocean_waves')).toEqual({
      key: 'ocean_waves',
      category: 'natural',
      name: 'palettes.ocean',
      editable: 3,
      speed: 30,
      intensity: 55,
      recommended: false,
    })
    // The editable values are sums of flags, so 7 holds the two flags that make up the 3 of
    // "ocean_waves" and one more.
    expect(ofKey('neon_scanner')).toMatchObject({ name: 'palettes.neonParty', editable: 7 })
    // The order counts as well: filtering keeps the order of the catalog.
    expect(filterPresets('recommended').map(({ key }) => key)).toEqual([
      'aurora',
      'fire',
      'dream_breathe',
      'starlight_twinkle',
      'rainbow_cycle',
      'starlight_comet',
      'christmas_marquee',
      'autumn_flow',
    ])
    expect([filterPresets('all').length, filterPresets('festival').length]).toEqual([32, 8])
    expect(() => resolvePresetColors('fire', '#ff0000')).toThrow('bad_request')
  })

  test('everyday lights shine in their colour, at the brightness that is asked for', () => {
    // Takes the first entry, so the warm white has to stay at the head of the list.
    const [warmWhite] = dailyLightPresets
    expect(warmWhite).toEqual({
      id: 'warmWhite',
      name: ['暖白', 'Warm white'],
      rgb: [255, 218, 166],
      brightness: 74,
    })
    // The largest channel is 255 and the smallest 166, 89 apart. The hue is 60 × (218 − 166) / 89,
    // about 35.06, and the saturation 89 / 255, about 34.9 percent. Brightness is 100 and not the
    // preset's 74, since none was given.
    expect(dailyLightColor({ rgb: [255, 218, 166] })).toEqual({
      mode: 'hueSaturation',
      hueDegrees: expect.closeTo(35.06, 2),
      saturationPercent: expect.closeTo(34.9, 2),
      brightnessPercent: 100,
    })
  })
})

describe('what several lights have in common', () => {
  const light: SharedLightCapabilities = {
    power: true,
    brightness: true,
    rgb: true,
    diy: false,
    colorTemperature: { minimumKelvin: 2700, maximumKelvin: 6500 },
    presetCatalogRevision: '1',
    presets: [{ key: 'fire', editable: 15, defaultDirection: 'forward', directions: ['forward'] }],
  }
  const kelvin = (minimumKelvin: number, maximumKelvin: number) => ({
    colorTemperature: { minimumKelvin, maximumKelvin },
  })

  // Each row changes one light and names what is left for both. Ranges of colour temperature are
  // cut to their overlap: 2700–6500 with 3000–7000 leaves 3000–6500, while 7000–8000 leaves none
  // and gives null. An ability that only one light states becomes false. Presets of different
  // catalog revisions are not compared, so the list is emptied, and of the editable flags 15 and 3
  // the shared 3 remain.
  test.each<{ other: Partial<SharedLightCapabilities>; common: Partial<SharedLightCapabilities> }>([
    { other: {}, common: light },
    { other: kelvin(3000, 7000), common: kelvin(3000, 6500) },
    { other: kelvin(7000, 8000), common: { colorTemperature: null } },
    { other: { colorTemperature: null, rgb: false }, common: { colorTemperature: null, rgb: false } },
    { other: { stopColorShow: true }, common: { stopColorShow: false } },
    { other: { presetCatalogRevision: '2' }, common: { presetCatalogRevision: undefined, presets: [] } },
    {
      other: { presets: light.presets.map((preset) => ({ ...preset, editable: 3 })) },
      common: { presets: light.presets.map((preset) => ({ ...preset, editable: 3 })) },
    },
  ])('with $other it is $common', ({ other, common }) => {
    // The expected value is the first light with the row's differences on top. An undefined
    // revision may also be absent, for toEqual does not tell the two apart.
    expect(commonLightCapabilities([light, { ...light, ...other }])).toEqual({ ...light, ...common })
  })

  // Null means that nothing can be said yet, which is different from lights that share no ability.
  // An empty selection counts as unknown too.
  test('is unknown where one light is', () => {
    expect([commonLightCapabilities([]), commonLightCapabilities([light, null])]).toEqual([null, null])
  })
})

test('segments are painted by the numbers that people give them', () => {
  // Pure red has the value 1, so the brightness of 50 arrives unchanged.
  expect(simpleDiyIntent(3, 5, 10, '#FF0000', 50)).toEqual({
    operation: 'paintSegments',
    ranges: [
      {
        startIndex: 2,
        segmentCount: 3,
        color: { mode: 'hueSaturation', hueDegrees: 0, saturationPercent: 100, brightnessPercent: 50 },
      },
    ],
  })
  // In turn: a range that runs backwards, one that ends past the tenth segment, a colour that
  // isn't six hex digits, and a brightness that isn't a number.
  for (const [first, last, color, brightness] of [
    [5, 3, '#FF0000', 50],
    [1, 11, '#FF0000', 50],
    [1, 1, 'red', 50],
    [1, 1, '#FF0000', Number.NaN],
  ] as const) {
    expect(() => simpleDiyIntent(first, last, 10, color, brightness)).toThrow('bad_request')
  }
})

// The frame below puts the centre at 60, 70. A point 23.5 under it has half the saturation, so the
// full one is reached at 47, and the points on the edge, 50 away, are held at 1. Hue runs
// clockwise from the top. In the middle no direction exists, and 90 is what comes out.
test.each([
  { at: 'the top', x: 60, y: 20, hue: 0, saturation: 1 },
  { at: 'the right', x: 110, y: 70, hue: 90, saturation: 1 },
  { at: 'the middle', x: 60, y: 70, hue: 90, saturation: 0 },
  { at: 'halfway down', x: 60, y: 93.5, hue: 180, saturation: 0.5 },
])('the wheel has at $at hue $hue and saturation $saturation', ({ x, y, hue, saturation }) => {
  const frame = { left: 10, top: 20, width: 100, height: 100 }
  const before = { hue: 1, saturation: 1, value: 0.3 }
  const color = colorWheelValueAtPoint(before, { x, y }, frame)
  expect(color).toEqual({ hue: expect.closeTo(hue), saturation: expect.closeTo(saturation), value: 0.3 })
  // A frame without width, as before a layout, has no wheel to point at, so the old colour itself
  // is returned.
  expect(colorWheelValueAtPoint(before, { x, y }, { ...frame, width: 0 })).toBe(before)
  // The way back works only inside the wheel: a point on the edge of the frame was pulled in, so
  // its cursor lies elsewhere.
  if (saturation < 1) {
    const place = colorWheelCursorPosition(color)
    expect([10 + place.x * 100, 20 + place.y * 100]).toEqual([expect.closeTo(x), expect.closeTo(y)])
  }
})

test('a copied layer is named without a language', () => {
  const editor = new LightDiyEditor(programOf([layer('a', { name: 'Aurora' })]))
  editor.duplicateSelectedLayer('b')
  expect(editor.program.layers[1]?.name).toBe('Aurora (copy)')
})

describe('the editor of a controller effect', () => {
  const colors = [0, 90, 180, 270].map((hue) => ({ hue, saturation: 100 }))
  // Shared by the tests below, which works only as long as the reducer copies its input and never
  // changes it.
  const four = createControllerEffectEditor({ mode: 'cycle', speed: 50, brightness: 50, colors })

  test('begins with red and blue, and keeps what a cycle needs', () => {
    const editor = createControllerEffectEditor()
    expect(editor).toEqual({
      recipe: {
        mode: 'cycle',
        speed: 50,
        brightness: 50,
        colors: [colors[0], { hue: 240, saturation: 100 }],
      },
      selected: 0,
    })
    // A cycle can't have fewer than two colours, so removing one of two is ignored. The same goes
    // for selecting index 2, which doesn't exist.
    expect(reduceControllerEffectEditor(editor, { kind: 'remove', index: 0 })).toBe(editor)
    expect(reduceControllerEffectEditor(editor, { kind: 'select', index: 2 })).toBe(editor)
  })

  // The selection follows its colour: with 2 selected, removing 0 moves it to 1, and removing 3
  // leaves an earlier selection alone. If the selected colour at the end is removed, the new last
  // one is taken.
  test.each([
    { selected: 2, removed: 0, next: 1 },
    { selected: 3, removed: 3, next: 2 },
    { selected: 1, removed: 3, next: 1 },
  ])('with colour $selected selected, removing $removed selects $next', ({ selected, removed, next }) => {
    const edited = reduceControllerEffectEditor({ ...four, selected }, { kind: 'remove', index: removed })
    expect([edited.selected, edited.recipe.colors.length]).toEqual([next, 3])
  })

  test('colours are copied, changed and limited', () => {
    let editor = reduceControllerEffectEditor({ ...four, selected: 1 }, { kind: 'add' })
    // The copy is of the selected colour, goes to the end and becomes the selected one, so the
    // next colour edit changes the copy and not the original.
    expect([editor.selected, editor.recipe.colors[4]]).toEqual([4, colors[1]])
    editor = reduceControllerEffectEditor(editor, { kind: 'color', hue: 10, saturation: 20 })
    expect(editor.recipe.colors.slice(3)).toEqual([colors[3], { hue: 10, saturation: 20 }])
    // Five colours and seven more make twelve, where a further one is ignored.
    for (let count = 5; count < 12; count += 1) editor = reduceControllerEffectEditor(editor, { kind: 'add' })
    expect(reduceControllerEffectEditor(editor, { kind: 'add' })).toBe(editor)

    // A pulse may have a single colour. Going over to a cycle repeats that colour, so that the
    // minimum of two holds.
    const pulse = createControllerEffectEditor({ ...four.recipe, mode: 'pulse', colors: colors.slice(0, 1) })
    const cycle = reduceControllerEffectEditor(pulse, { kind: 'mode', value: 'cycle' })
    expect(cycle.recipe.colors).toEqual([colors[0], colors[0]])
  })

  test('an unknown edit changes nothing', () => {
    // JSON.parse returns any, which lets an edit through that the types would refuse.
    expect(reduceControllerEffectEditor(four, JSON.parse('{"kind":"shuffle"}'))).toBe(four)
  })

  test('a value that no controller takes is refused', () => {
    // Zero is a valid speed but not a valid brightness. A value out of range throws, unlike the
    // edits above, which are ignored.
    expect(reduceControllerEffectEditor(four, { kind: 'speed', value: 0 }).recipe.speed).toBe(0)
    expect(() => reduceControllerEffectEditor(four, { kind: 'brightness', value: 0 })).toThrow(
      expect.objectContaining({ code: 'bad_request' }),
    )
  })
})

test('scenes switch the devices that are behind their groups', () => {
  const named = (id: string) => ({ id, name: id.toUpperCase() })
  // The members of "both" are listed as b, a, the reverse of the devices, to show whose order
  // counts. "broken" has a member that is no device of the yard.
  const yard = {
    devices: ['a', 'b'].map(named),
    groups: [
      { ...named('both'), memberIds: ['b', 'a'] },
      { ...named('broken'), memberIds: ['a', 'gone'] },
    ],
    scenes: [named('night')],
  }
  const group = (deviceId: string) => ({ deviceId, targetKind: 'light-group' as const, on: true })
  // A group is replaced in its place by its members, in the order of memberIds. Nothing is merged:
  // device a is switched off first and on again by the group, so the order of the actions decides
  // how it ends.
  expect(expandSceneActions(yard, [{ deviceId: 'a', on: false }, group('both')])).toEqual([
    { deviceId: 'a', on: false },
    { deviceId: 'b', on: true },
    { deviceId: 'a', on: true },
  ])
  // One missing member refuses the whole group, instead of switching those that are left.
  for (const id of ['broken', 'unknown']) {
    expect(() => expandSceneActions(yard, [group(id)])).toThrow('not_found')
  }
  // Without a kind the id is looked up among the devices, so the scene "night" has no name there
  // and gives an empty text.
  expect([
    yardTargetName(yard, 'a'),
    yardTargetName(yard, 'both', 'light-group'),
    yardTargetName(yard, 'night', 'scene'),
    yardTargetName(yard, 'night'),
  ]).toEqual(['A', 'BOTH', 'NIGHT', ''])
})

test("the package's own schedules can be checked before they are saved", () => {
  const evening: WorkspaceSchedule = {
    id: 'evening',
    kind: 'fixed-time',
    name: 'Evening',
    enabled: true,
    target: { kind: 'device', id: 'strip' },
    targetName: '',
    targetDetail: '',
    repeatRule: { kind: 'daily', excludedDates: [] },
    actions: [
      {
        id: 'on',
        kind: 'power-on',
        time: { kind: 'clock', hour: 20, minute: 0 },
        lightState: { mode: 'explicit', brightness: 70, effect: { kind: 'app-preset', key: 'fire' } },
      },
    ],
  }
  // Taking the package's own schedule type here also makes the compiler check that the validator
  // of the domain accepts it.
  const problemsOf = (schedule: WorkspaceSchedule): ScheduleProblem[] =>
    validateScheduleDraft(schedule, { requireExplicitLightState: true })
  expect(problemsOf(evening)).toEqual([])
  // A name made of spaces counts as none. All problems are returned together, not just the first.
  expect(problemsOf({ ...evening, name: ' ', actions: [] })).toEqual(['name-required', 'action-required'])
})

test('a schedule goes where it was delivered', () => {
  const route = (schedule: Parameters<typeof scheduleDeliveryRoute>[0]) => scheduleDeliveryRoute(schedule)
  // The cloud wins where both bindings exist. A device binding counts by being there, even as an
  // empty object, and with neither the route is null.
  expect(route({ deliveryBinding: { route: 'cloud', scheduleId: '1' }, deviceScheduleBinding: {} })).toBe(
    'cloud',
  )
  expect([route({ deviceScheduleBinding: {} }), route({})]).toEqual(['ble', null])
})

// Spaces around a number are dropped, but a blank field is an error, although Number(" ") would
// make it 0. Longitude ends at 180, so 180.0001 is out. The country is worked out, not entered.
test.each([
  {
    form: [' 121.5 ', '31.2', 'Asia/Shanghai'],
    result: { longitude: 121.5, latitude: 31.2, countryCode: 'CN' },
  },
  { form: ['180.0001', '0', 'Asia/Shanghai'], result: 'yard_location_invalid' },
  { form: ['0', ' ', 'Asia/Shanghai'], result: 'yard_location_invalid' },
  { form: ['0', '0', 'Moon/Base'], result: 'yard_timezone_invalid' },
] as const)('the place $form gives $result', ({ form: [longitude, latitude, timeZone], result }) => {
  const parse = () => parseYardLocationForm(longitude, latitude, timeZone)
  if (typeof result === 'string') expect(parse).toThrow(new Error(result))
  else expect(parse()).toEqual({ ...result, timeZone })
})

// With the status "unknown" the error code picks the label. Only the retired binding can't be
// reset.
test.each([
  { status: 'retired', errorCode: null, label: '绑定已失效', canReset: false },
  { status: 'unknown', errorCode: 'refused', label: '安装信息尚未受理', canReset: true },
  { status: 'unknown', errorCode: null, label: '同步状态未知', canReset: true },
] as const)(
  'a delivery that is $status with the error $errorCode: $label',
  ({ label, canReset, ...state }) => {
    // The operation id and the retryable flag go in but must not come out: the comparison below
    // fails on any further field that has a value.
    const sync: YardLocationSync = { operationId: null, fields: {}, retryable: false, ...state }
    expect(presentYardLocationSync(sync)).toEqual({ ...state, fields: {}, label, canReset })
  },
)
