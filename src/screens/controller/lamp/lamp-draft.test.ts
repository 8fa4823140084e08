/*
 * Checks the rules of the draft without rendering anything: how it is made from a lamp, laid over
 * it and turned into a patch, and how the palette changes with an effect or an added colour. The
 * last test covers when a group counts as mixed. All of them vary one lamp by spreading it, so the
 * shared object itself stays unchanged.
 */
import { expect, test } from 'vitest'
import { lampColorFromHex, type MultiChannelLamp } from '../../../state/lamps'
import { appearanceOf, colorsForEffect, createLampDraft, draftedLamp, withColor } from './lamp-draft'
import { isMixed } from './lamp-subject'

const [red, blue, green] = ['#FF0000', '#0000FF', '#00FF00'].map(lampColorFromHex) as [
  MultiChannelLamp['color'],
  MultiChannelLamp['color'],
  MultiChannelLamp['color'],
]
const redWheel = { hue: 0, saturation: 1, value: 1 }

/**
 * Shows white but has colours as well, with red in it twice, in capitals and in small letters.
 */
const lamp = {
  id: 'lamp',
  type: 'rgbtw',
  on: true,
  brightness: 40,
  temperature: 3000,
  speed: 60,
  colorMode: 'cct',
  rgbEffect: 'static',
  colors: [red, { ...red, hex: '#ff0000' }, blue],
  color: red,
} as MultiChannelLamp

test('a draft has each colour once, and follows the lamp where nobody touched it', () => {
  const draft = createLampDraft(lamp)
  // Colours are compared by hex in capitals, so the second red goes and the first one stays.
  expect(draft.look.colors).toEqual([red, blue])
  const brighter = { ...lamp, brightness: 90 }
  // The draft only touched the speed, so the brightness of 90 comes from the changed lamp.
  expect(draftedLamp(brighter, { ...draft, values: { speed: 5 } }, true)).toMatchObject({
    brightness: 90,
    speed: 5,
    colorMode: 'cct',
  })
  // Where white can't be set, the mode becomes `rgb` although the draft still says `cct`.
  expect(draftedLamp(lamp, draft, false).colorMode).toBe('rgb')
})

// In white the patch leaves out effect and colours. A `tw` lamp has no mode to send either.
test.each([
  ['white', lamp, true, { colorMode: 'cct', brightness: 40, temperature: 3000, speed: 60, on: true }],
  ['a white lamp', { ...lamp, type: 'tw' }, true, { brightness: 40, temperature: 3000, speed: 60, on: true }],
  ['a white lamp without a range', { ...lamp, type: 'tw' }, false, null],
  ['a switched load', { ...lamp, type: 'other' }, true, null],
] as const)('what is sent for %s', (_, shown, hasWhite, patch) => {
  expect(appearanceOf(shown, hasWhite)).toEqual(patch)
})

test('an effect keeps what it can of the palette', () => {
  expect(colorsForEffect('static', lamp, blue, redWheel)).toEqual([blue])
  // Pulsing works with a single colour, so none is added.
  expect(colorsForEffect('pulse', { colors: [red], color: red }, red, redWheel)).toEqual([red])
  // The first of the usual colours that isn't there yet.
  expect(colorsForEffect('cycle', { colors: [red], color: red }, red, redWheel)).toEqual([
    red,
    expect.objectContaining({ hex: '#DF604B' }),
  ])
})

test('a colour that is there already is only chosen, and a full palette takes no more', () => {
  const colors = [red, blue]
  // Pure blue is already at place 1.
  expect(withColor(colors, redWheel, { red: 0, green: 0, blue: 255 })).toEqual({ colors, index: 1 })
  expect(withColor(colors, redWheel, { red: 0, green: 255, blue: 0 })).toEqual({
    colors: [red, blue, green],
    index: 2,
  })
  // Eight different colours, from #0000F0 to #0000F7.
  const full = Array.from({ length: 8 }, (_, index) => lampColorFromHex(`#0000F${index}`))
  expect(withColor(full, redWheel)).toBeNull()
})

test('a group is mixed when one of its lamps looks different', () => {
  const strip = { ...lamp, type: 'light-strip' } as const
  const areMixed = (one: MultiChannelLamp, other: MultiChannelLamp) =>
    isMixed({ members: [one, other], appearance: one })
  expect(areMixed(lamp, { ...lamp })).toBe(false)
  expect(areMixed(lamp, { ...lamp, speed: 1 })).toBe(true)
  // A strip isn't compared by speed, but by its scene.
  expect(areMixed(strip, { ...strip, speed: 1 })).toBe(false)
  expect(areMixed(strip, { ...strip, stripSceneId: 3 })).toBe(true)
  // A single member has nothing to differ from, whatever the appearance says.
  expect(isMixed({ members: [lamp], appearance: { ...lamp, speed: 1 } })).toBe(false)
})
