/*
 * Runs the recipe edits on the protocol's own templates and lets its validator judge the results,
 * so the rules are not written out a second time here. Around that broad check stand small cases
 * with exact results for directions, music, the order of units and the limit on their number.
 */
import { expect, test } from 'vitest'
import {
  type BuiltInRecipe,
  LIGHT_RECIPE_MUSIC_TEMPLATES,
  LIGHT_RECIPE_SCENE_TEMPLATES,
  type RecipeUnit,
  validateDiyRecipeMode,
} from '../../../light-protocol'
import {
  appendUnit,
  canAddUnit,
  diyDirections,
  diyEffects,
  firstUnitOnly,
  moveUnit,
  removeUnit,
  replaceEffect,
  supportsDirection,
  unitForEffect,
} from './recipe-edits'

/**
 * The casts hide that a list of templates could be empty. Both need a first entry, and the aurora
 * recipe a first unit, since the other tests build on them.
 */
const aurora = LIGHT_RECIPE_SCENE_TEMPLATES[0]?.recipe as BuiltInRecipe
const music = LIGHT_RECIPE_MUSIC_TEMPLATES[0]?.recipe as BuiltInRecipe
/**
 * A full unit in which a test names only the fields it is about.
 */
const unit = (fields: Partial<RecipeUnit>) => ({ ...(aurora.units[0] as RecipeUnit), ...fields })

test('whatever effect is chosen, also after music, the recipe keeps to the rules', () => {
  // Starting from music as well covers the way out of it, where `loopType` and the music fields
  // have to change along with the effect.
  for (const start of [aurora, music]) {
    for (const { effect, variants } of diyEffects) {
      for (const variant of variants) {
        const edited = replaceEffect(start, 0, effect, variant)
        expect(() => validateDiyRecipeMode('simple', edited)).not.toThrow()
        // Only the simple check takes music, as the editor doesn't offer it for mixed recipes.
        if (effect !== 'music') {
          const added = appendUnit(aurora, unitForEffect(unit({}), effect, variant))
          expect(() => validateDiyRecipeMode('mixed', added)).not.toThrow()
        }
      }
    }
  }
  // Counts the variants of all effects together, so a changed limit in the protocol table shows up
  // here.
  expect(diyEffects.flatMap(({ variants }) => variants)).toHaveLength(70)
})

// The first case keeps its direction because the new variant allows it. The others fall back to
// the first entry of `diyDirections` that the target supports: for wave 2 that is the last one,
// for wipe 0 the first.
test.each([
  {
    from: unit({ effect: 'marquee', variant: 4, direction: 'reverse' }),
    to: ['marquee', 6],
    direction: 'reverse',
  },
  {
    from: unit({ effect: 'wave', variant: 0, direction: 'reverse' }),
    to: ['wave', 2],
    direction: 'bidirectional',
  },
  {
    from: unit({ effect: 'flow', variant: 0, direction: 'pingPong' }),
    to: ['wipe', 0],
    direction: 'forward',
  },
] as const)(
  '$from.effect $from.direction becomes $to $direction',
  ({ from, to: [effect, variant], direction }) => {
    expect(unitForEffect(from, effect, variant).direction).toBe(direction)
  },
)

test('music plays once and has a sensitivity, which other effects drop; single colour flow keeps one colour', () => {
  const playing = replaceEffect(aurora, 0, 'music', 2)
  expect(playing).toMatchObject({ loopType: 'once', units: [{ sensitivity: 70 }] })
  // `inputSource` is put in by hand, so that its removal can be seen.
  const back = replaceEffect(
    { ...playing, units: [{ ...unit(playing.units[0] ?? {}), inputSource: 'phone' }] },
    0,
    'flow',
    2,
  )
  expect(back.loopType).toBe('loop')
  expect(back.units[0]).not.toHaveProperty('sensitivity')
  expect(back.units[0]).not.toHaveProperty('inputSource')
  // Flow with variant 2 has a single colour, so only the first is left.
  expect(back.units[0]?.colors).toEqual(aurora.units[0]?.colors.slice(0, 1))
})

test('units are added up to 64, change places and go', () => {
  const mixed: BuiltInRecipe = {
    ...aurora,
    units: ['fade', 'jump', 'fire'].map((effect) => unit({ effect: effect as 'fade', variant: 0 })),
  }
  const effects = ({ units }: BuiltInRecipe) => units.map(({ effect }) => effect).join(' ')
  // The target index counts in the list without the moved unit. Taking out "fire" leaves "fade
  // jump", and index 1 lies between them.
  expect(effects(moveUnit(mixed, 2, 1))).toBe('fade fire jump')
  expect(effects(moveUnit(mixed, 0, 1))).toBe('jump fade fire')
  expect(effects(removeUnit(mixed, 1))).toBe('fade fire')
  expect(effects(firstUnitOnly({ ...mixed, loopType: 'once' }))).toBe('fade')
  // All 64 places hold the same object, which is fine here because only the length is read.
  const full = { ...mixed, units: Array<RecipeUnit>(64).fill(unit({})) }
  expect([canAddUnit('mixed', mixed), canAddUnit('mixed', full), canAddUnit('simple', aurora)]).toEqual([
    true,
    false,
    false,
  ])
})

test('only directions that the effect knows are offered', () => {
  // The rest of the recipe must be valid too, since `supportsDirection` validates all of it and
  // takes any error as a no.
  const recipe = { ...aurora, units: [unit({ effect: 'marquee', variant: 6 })] }
  expect(diyDirections.filter((direction) => supportsDirection(recipe, 0, direction))).toEqual([
    'forward',
    'reverse',
    'bidirectional',
  ])
})
