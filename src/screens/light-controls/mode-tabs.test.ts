/*
 * Checks which tabs are usable, both by default and with flags given.
 */
import { beforeAll, expect, test } from 'vitest'
import { initI18nForTests } from '../../i18n'
import { lightControlModes } from './mode-tabs'

// The tabs are compared by their English labels.
beforeAll(() => initI18nForTests('en'))

test('a light that tells nothing has colours, scenes and DIY', () => {
  const usable = (flags: Parameters<typeof lightControlModes>[0]) =>
    lightControlModes(flags)
      .filter((mode) => !mode.disabled)
      .map((mode) => mode.label)
  expect(usable({})).toEqual(['Color', 'Scenes', 'DIY'])
  // `recipeMode` governs two tabs, so Scenes and DIY go together.
  expect(usable({ recipeMode: false, doodleMode: true, musicMode: true })).toEqual([
    'Color',
    'Doodle',
    'Music',
  ])
})
