/*
 * Checks how percent levels become channel bytes and which sliders a set of emitters gets. The
 * slider labels come from i18n, so English has to be loaded before the tests run.
 */
import { beforeAll, expect, test } from 'vitest'
import { initI18nForTests } from '../../i18n'
import { lightEmitterColorChannels, lightEmitterControls, whiteColorChannels } from './white-emitters'

beforeAll(() => initI18nForTests('en'))

test('white emitters share the white level, the yellow one has its own', () => {
  const color = { red: 1, green: 2, blue: 3 }
  // 50 percent of 255 is 127.5, which rounds up to 128. Yellow has no level here and falls back to
  // 0.
  expect(lightEmitterColorChannels({ white: 50 }, ['white', 'coolWhite', 'yellow'], color)).toEqual({
    ...color,
    white: 128,
    coolWhite: 128,
    yellow: 0,
  })
  // The caller's colour must stay as it was, since the channels go into a copy.
  expect(color).toEqual({ red: 1, green: 2, blue: 3 })
  expect(lightEmitterColorChannels({ white: 150, yellow: -10 }, ['warmWhite', 'yellow'])).toMatchObject({
    warmWhite: 255,
    yellow: 0,
  })
  expect(whiteColorChannels(100, ['yellow'])).toEqual({ red: 0, green: 0, blue: 0, yellow: 255 })
})

test.each([
  [
    ['warmWhite', 'yellow'],
    ['white: White W = 40', 'yellow: Yellow Y = 20'],
  ],
  [['white', 'coolWhite'], ['white: White = 40']],
  [['yellow'], ['yellow: Yellow Y = 20']],
  [[], []],
] as const)('emitters %j get the sliders %j', (emitters, sliders) => {
  const controls = lightEmitterControls(emitters, { white: 40, yellow: 20 })
  expect(controls.map(({ id, label, value }) => `${id}: ${label} = ${value}`)).toEqual(sliders)
  // Put together, the sliders cover each emitter once. The order matches only because yellow
  // stands last in the rows.
  expect(controls.flatMap((control) => control.emitters)).toEqual(emitters)
})
