// How each edit changes a recipe. Nothing is changed in place, and what comes out is checked before it counts.

import {
  BUILTIN_EFFECT_PROTOCOL,
  type BuiltInEffect,
  type BuiltInRecipe,
  type DiyRecipeMode,
  type RecipeDirection,
  type RecipeUnit,
  supportsBuiltInDirection,
  validateBuiltInRecipe,
} from '../../../light-protocol'

/** Doodles have an editor of their own. */
export type DiyEffect = Exclude<BuiltInEffect, 'doodle'>

export const maxEditedUnits = 64

const firstMusicSensitivity = 70

/** The order in which they are offered. */
export const diyDirections = [
  'forward',
  'reverse',
  'pingPong',
  'fromCenter',
  'toCenter',
  'bidirectional',
] as const satisfies RecipeDirection[]

export const diyEffects = Object.entries(BUILTIN_EFFECT_PROTOCOL)
  .filter(([effect]) => effect !== 'doodle')
  .map(([effect, { maximumVariant }]) => ({
    effect: effect as DiyEffect,
    variants: Array.from({ length: maximumVariant + 1 }, (_, variant) => variant),
  }))

/** Only one kind of flow has a single colour, and it has no more. */
export const hasSingleColor = ({ effect, variant }: Pick<RecipeUnit, 'effect' | 'variant'>) =>
  effect === 'flow' && variant === 2

/** The unit with another effect, and as much of its look as that one allows. */
export function unitForEffect(unit: RecipeUnit, effect: BuiltInEffect, variant: number): RecipeUnit {
  const { sensitivity, inputSource, ...plain } = unit
  const direction = supportsBuiltInDirection(effect, variant, unit.direction)
    ? unit.direction
    : diyDirections.find((other) => supportsBuiltInDirection(effect, variant, other))
  return {
    ...plain,
    effect,
    variant,
    direction: direction ?? 'forward',
    colors: hasSingleColor({ effect, variant }) ? unit.colors.slice(0, 1) : unit.colors,
    ...(effect === 'music' && { sensitivity: sensitivity ?? firstMusicSensitivity }),
    ...(effect === 'music' && inputSource && { inputSource }),
  }
}

/** What music needs while the unit has none of its own. */
export const sensitivityOf = ({ sensitivity }: RecipeUnit) => sensitivity ?? firstMusicSensitivity

export function supportsDirection(recipe: BuiltInRecipe, index: number, direction: RecipeDirection): boolean {
  try {
    validateBuiltInRecipe(withUnit(recipe, index, { direction }))
    return true
  } catch {
    return false
  }
}

export const withUnit = (
  recipe: BuiltInRecipe,
  index: number,
  change: Partial<RecipeUnit>,
): BuiltInRecipe => ({
  ...recipe,
  units: recipe.units.map((unit, other) => (other === index ? { ...unit, ...change } : unit)),
})

/** Only the first unit stays, whichever mode it goes to. */
export const firstUnitOnly = (recipe: BuiltInRecipe): BuiltInRecipe => ({
  ...recipe,
  loopType: 'loop',
  units: recipe.units.slice(0, 1),
  ranges: [],
})

/** Music plays once: it ends when somebody stops it. */
export function replaceEffect(
  recipe: BuiltInRecipe,
  index: number,
  effect: BuiltInEffect,
  variant: number,
): BuiltInRecipe {
  const before = recipe.units[index]
  if (!before) return recipe
  const leavesMusic = before.effect === 'music' && effect !== 'music'
  const loopType = effect === 'music' ? 'once' : leavesMusic ? 'loop' : recipe.loopType
  const units = recipe.units.map((unit, other) =>
    other === index ? unitForEffect(before, effect, variant) : unit,
  )
  return { ...recipe, loopType, units }
}

export const appendUnit = (recipe: BuiltInRecipe, unit: RecipeUnit): BuiltInRecipe => ({
  ...recipe,
  units: [...recipe.units, unit],
})

export const canAddUnit = (mode: DiyRecipeMode, { units }: BuiltInRecipe) =>
  mode === 'mixed' && units.length < maxEditedUnits

export const moveUnit = (recipe: BuiltInRecipe, from: number, to: number): BuiltInRecipe => ({
  ...recipe,
  units: moved(recipe.units, from, to),
})

export const removeUnit = (recipe: BuiltInRecipe, index: number): BuiltInRecipe => ({
  ...recipe,
  units: recipe.units.filter((_, other) => other !== index),
})

export function moved<Item>(items: readonly Item[], from: number, to: number): Item[] {
  const rest = items.filter((_, index) => index !== from)
  return [...rest.slice(0, to), ...items.slice(from, from + 1), ...rest.slice(to)]
}
