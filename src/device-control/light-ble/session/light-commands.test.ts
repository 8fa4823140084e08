/*
 * Sends power, brightness and colour commands from a session to a simulated strip, then looks at
 * both ends: the state of the strip and the snapshot of the session. The first tests follow
 * commands that succeed. A table of refusals then shows that bad input is stopped before any
 * request goes out, and the last test has the strip itself refuse. The clock is faked throughout.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectedStrip } from '../../../simulator/connected-strip.fixture'
import type { LightStripSessionController } from './light-strip-session-controller'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

type Command = (session: LightStripSessionController) => Promise<unknown>

test('power and brightness reach the strip, which is read back', async () => {
  const { strip, session } = await connectedStrip()
  const beforeWrite = vi.fn()
  expect(await session.setPower('hedge', true, beforeWrite)).toMatchObject({
    deviceId: 'hedge',
    quality: 'reported',
    state: { power: true, brightness: 100 },
  })
  expect(beforeWrite).toHaveBeenCalledOnce()
  // On a scale of 254, 50 percent is 127. 0.2 percent is 0.508 and becomes 1, while 0.1 percent is
  // 0.254 and becomes 0.
  for (const [percent, level] of [
    [50, 127],
    [0.2, 1],
    [0.1, 0],
  ] as const) {
    await session.setBrightness('hedge', percent)
    expect(strip.state.level).toBe(level)
  }
  // A level of 0 doesn't switch the light off: the power stays as it was set.
  expect(session.snapshot?.basicState).toMatchObject({ power: true, brightness: 0 })
})

test('a colour of the whole strip ends the show', async () => {
  const { strip, session } = await connectedStrip()
  // A scene has to be running first, or there would be no show for the colour to end.
  await session.applyScene('hedge', { sceneId: 216, speed: 50, intensity: 50, direction: 0 })
  await session.setGlobalColor('hedge', { red: 255, green: 128, blue: 0, white: 0 })
  // This orange lies at about 30 of 360 degrees, which is about 21.2 on a scale of 254 and is sent
  // as 21. It has no grey in it, so the saturation is the full 254.
  expect(strip.state).toMatchObject({ hue: 21, saturation: 254, show: null })
  expect(session.snapshot).toMatchObject({
    basicState: { mode: 'static', colorMode: 'rgb', currentHue: 21 },
    recipeState: { running: false, recipe: null },
  })
  await session.setWholeColorTemperature('hedge', 300)
  expect(strip.state).toMatchObject({ colorMode: 'temperature', mireds: 300 })
  expect(session.snapshot?.basicState).toMatchObject({ colorMode: 'cw', colorTemperatureMireds: 300 })
})

test('segments are painted in ranges of one colour', async () => {
  const { strip, session } = await connectedStrip()
  const red = { red: 255, green: 0, blue: 0 }
  // The two red ranges are given out of order on purpose. Sorted, 0 to 2 and 3 to 5 touch and
  // become one range of 6. Ends are inclusive, so 49 to 49 is one segment, the last of the 50.
  const assignments = [
    { start: 3, end: 5, color: red },
    { start: 0, end: 2, color: red },
    { start: 49, end: 49, color: { warmWhite: 255 } },
  ]
  await session.paintSegments('hedge', assignments, 1)
  const first = { source: 'hsb', value1: 0, value2: 254, brightness: 254 }
  expect(strip.state.show).toEqual({
    kind: 'static',
    ranges: [
      { start: 0, count: 6, color: first },
      { start: 49, count: 1, color: { source: 'cct', value1: 370, value2: 0, brightness: 254 } },
    ],
  })
  // Painted segments are a show of their own on the strip, so something is running although there
  // is no recipe.
  expect(session.snapshot).toMatchObject({
    recipeState: { running: true, recipe: null },
    musicState: { active: false },
  })
})

const refusals: { what: string; code: string; colorFeatureMap?: number; command: Command }[] = [
  {
    what: 'a brightness above 100',
    code: 'light_brightness_invalid',
    command: (session) => session.setBrightness('hedge', 100.5),
  },
  {
    what: 'yellow on the whole strip',
    code: 'light_physical_color_channels_unsupported',
    // Even the smallest amount of yellow is refused, not rounded away.
    command: (session) => session.setGlobalColor('hedge', { yellow: 1 }),
  },
  {
    what: 'a channel above 255',
    code: 'light_color_channel_out_of_range',
    // 255 is the highest value of a channel, so this is the first one beyond it.
    command: (session) => session.setGlobalColor('hedge', { red: 256 }),
  },
  {
    what: 'a white between two steps',
    code: 'light_color_temperature_invalid',
    command: (session) => session.setWholeColorTemperature('hedge', 200.5),
  },
  {
    what: 'white on a strip of colours',
    code: 'light_cw_unsupported',
    colorFeatureMap: 1,
    // The map of 1 has no whites, and that is found out before the temperature is looked at.
    command: (session) => session.setWholeColorTemperature('hedge', 200),
  },
  {
    what: 'black on a strip of whites',
    code: 'light_rgb_unsupported',
    colorFeatureMap: 16,
    // A colour without channels is black, which counts as a colour and not as a white, so this
    // strip can't show it.
    command: (session) => session.paintSegments('hedge', [{ start: 0, end: 0, color: {} }], 1),
  },
  {
    what: 'a segment beyond the end',
    code: 'orvoble_segment_assignment_invalid',
    // The strip has 50 segments, numbered from 0, so 50 is the first index outside.
    command: (session) => session.paintSegments('hedge', [{ start: 0, end: 50, color: {} }], 1),
  },
  {
    what: 'a strip that was cut meanwhile',
    code: 'orvoble_topology_revision_changed',
    // The strip's topology is at revision 1, as the painting test above uses, so 0 stands for a
    // caller with an outdated view.
    command: (session) => session.paintSegments('hedge', [{ start: 0, end: 0, color: {} }], 0),
  },
]

// The map is 17 unless a case sets its own, so that a missing kind of colour can't hide the
// refusal that is meant.
test.each(refusals)('$what: nothing is sent', async ({ code, colorFeatureMap = 17, command }) => {
  const { session, requests } = await connectedStrip({ hardware: { colorFeatureMap } })
  await expect(command(session)).rejects.toThrow(code)
  expect(requests).toEqual([])
})

test('a refused command changes nothing in the session', async () => {
  const { strip, session } = await connectedStrip()
  const before = session.snapshot
  strip.refuse(7)
  await expect(session.setGlobalColor('hedge', { red: 255 })).rejects.toThrow('qel_status_error:7')
  // Compares identity: the snapshot must not even be replaced by an equal one.
  expect(session.snapshot).toBe(before)
})
