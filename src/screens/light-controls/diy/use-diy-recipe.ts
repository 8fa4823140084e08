/*
 * Turns a controlled recipe value into an editor: each change is built from the newest recipe,
 * validated, and then handed on through `change`. The hook itself keeps just the chosen unit and
 * colour, and the colours set aside per unit. Those two must follow the order of the units, so
 * moving, removing and cutting down to one unit update them once `commit` has accepted the new
 * recipe. A refused edit returns false and leaves them as they were.
 */
import { useRef, useState } from 'react'
import { useTx } from '../../../i18n'
import {
  type BuiltInEffect,
  type BuiltInRecipe,
  type DiyRecipeMode,
  type RecipeColor,
  type RecipeUnit,
  validateDiyRecipeMode,
} from '../../../light-protocol'
import { useErrorFeedback } from '../../../state/error-feedback'
import { showDialog } from '../../../ui'
import { useNewest } from '../use-newest'
import {
  firstUnitOnly,
  hasSingleColor,
  moved,
  moveUnit,
  removeUnit,
  replaceEffect,
  withUnit,
} from './recipe-edits'

export type DiyRecipe = { mode: DiyRecipeMode; recipe: BuiltInRecipe }

/** A value on its way, such as a slider's: if it is refused, only the last one says so. */
type EditOptions = { isPassing?: boolean }

export type DiyEditor = ReturnType<typeof useDiyRecipe>

/** Hands on what the rules allow, and says why where they don't. */
export function useDiyRecipe(value: DiyRecipe, readOnly: boolean, onChange: (value: DiyRecipe) => void) {
  const t = useTx()
  const reportError = useErrorFeedback()
  const { newest, change } = useNewest(value, onChange)
  const [place, setPlace] = useState({ unit: 0, color: 0 })
  /** By unit: the colours that its effect has no room for. */
  const held = useRef<RecipeColor[][]>([])
  const { units } = value.recipe
  // The recipe may shrink from outside while `place` stays. With `place.unit` 3 and two units
  // left, the index becomes 1. An empty list gives -1, for which the lookups below find no unit.
  const unitIndex = Math.min(place.unit, units.length - 1)
  const lastColor = Math.max(0, (units[unitIndex]?.colors.length ?? 0) - 1)

  // False means that nothing was handed on, either because of `readOnly` or because validation
  // threw. Callers check it before they touch `held` or `place`.
  function commit(next: DiyRecipe, { isPassing = false }: EditOptions = {}): boolean {
    if (readOnly) return false
    try {
      validateDiyRecipeMode(next.mode, next.recipe)
    } catch (error) {
      if (!isPassing) refuse(error)
      return false
    }
    change(next)
    return true
  }

  function refuse(error: unknown) {
    const hasSeveralUnits = error instanceof Error && error.message === 'diy_simple_requires_one_unit'
    reportError(error, {
      title: t('light.diy.cannotEdit'),
      message: hasSeveralUnits ? t('light.diy.severalUnits') : undefined,
    })
  }

  // Starts from `newest.current` at the time of the call, not from the rendered `value`, so a
  // dialog button or slider that fires later doesn't work on an old recipe.
  const edit = (editRecipe: (recipe: BuiltInRecipe) => BuiltInRecipe, options?: EditOptions) =>
    commit({ ...newest.current, recipe: editRecipe(newest.current.recipe) }, options)

  function setEditorMode(mode: DiyRecipeMode) {
    const { recipe, mode: currentMode } = newest.current
    if (mode === currentMode) return
    if (mode === 'mixed' && recipe.units[0]?.effect === 'music') {
      reportError(undefined, { title: t('light.diy.cannotEdit'), message: t('light.diy.musicSimpleOnly') })
      return
    }
    const keepFirst = () => {
      if (!commit({ mode, recipe: firstUnitOnly(newest.current.recipe) })) return
      held.current = held.current.slice(0, 1)
      setPlace({ ...place, unit: 0 })
    }
    // With one unit nothing is lost, so no question is needed.
    if (recipe.units.length === 1) return keepFirst()
    showDialog({
      title: t('light.diy.keepFirstUnit'),
      buttons: [
        { text: t('common.cancel'), style: 'cancel' },
        { text: t('light.diy.removeOtherUnits'), style: 'destructive', onPress: keepFirst },
      ],
    })
  }

  // Fills gaps with empty lists, one per unit. Without this, moving or filtering by index would
  // shift the colours to the wrong units.
  const heldColors = () => newest.current.recipe.units.map((_, unit) => held.current[unit] ?? [])

  /** Colours that one effect has no room for come back with the next that has. */
  function chooseEffect(effect: BuiltInEffect, variant: number) {
    const unit = newest.current.recipe.units[unitIndex]
    if (!unit) return
    const all = heldColors()
    // Say a single-colour unit has [A] and [B, C] are held: the next effect is offered [A, B, C].
    // A unit with several colours offers its own, and they replace what was held.
    const colors = hasSingleColor(unit) ? [...unit.colors, ...(all[unitIndex] ?? [])] : unit.colors
    held.current = all.map((others, place) => (place === unitIndex ? colors.slice(1) : others))
    edit((recipe) => replaceEffect(withUnit(recipe, unitIndex, { colors }), unitIndex, effect, variant))
  }

  function moveChosenUnit(to: number) {
    const colors = moved(heldColors(), unitIndex, to)
    if (!edit((recipe) => moveUnit(recipe, unitIndex, to))) return
    held.current = colors
    setPlace({ ...place, unit: to })
  }

  function removeChosenUnit() {
    // Taken before the edit, while the list still has an entry for the unit that goes.
    const colors = heldColors().filter((_, unit) => unit !== unitIndex)
    if (!edit((recipe) => removeUnit(recipe, unitIndex))) return
    held.current = colors
    // Removing the last of three units leaves two lists, so the choice falls from 2 to 1; removing
    // the first keeps 0.
    setPlace({ unit: Math.min(unitIndex, colors.length - 1), color: 0 })
  }

  return {
    ...value,
    readOnly,
    unitIndex,
    colorIndex: Math.min(place.color, lastColor),
    select: (unit: number, color = 0) => setPlace({ unit, color }),
    edit,
    editUnit: (editing: (unit: RecipeUnit) => Partial<RecipeUnit>, options?: EditOptions) =>
      edit((recipe) => {
        const unit = recipe.units[unitIndex]
        return unit ? withUnit(recipe, unitIndex, editing(unit)) : recipe
      }, options),
    setEditorMode,
    chooseEffect,
    moveChosenUnit,
    removeChosenUnit,
  }
}
