/*
 * Keeps the editing of a controller's effect as plain values: a reducer takes an editor and an
 * edit and gives the next editor. Changed recipes pass through editorOf, which parses them as a
 * controller action and so refuses bad values, while a mere change of selection skips that.
 */
import {
  CONTROLLER_EFFECT_MAX_COLORS,
  type ControllerEffectRecipe,
  isWholeNumberWithin,
  parseControllerAction,
} from '../domain'

/** The recipe is always one that a controller takes. */
export type ControllerEffectEditor = {
  recipe: ControllerEffectRecipe
  /** The place of the selected colour. */
  selected: number
}

export type ControllerEffectEdit =
  | { kind: 'select' | 'remove'; index: number }
  | { kind: 'add' }
  | { kind: 'mode'; value: ControllerEffectRecipe['mode'] }
  | { kind: 'color'; hue: number; saturation: number }
  | { kind: 'speed' | 'brightness'; value: number }

const firstRecipe: ControllerEffectRecipe = {
  mode: 'cycle',
  speed: 50,
  brightness: 50,
  colors: [
    { hue: 0, saturation: 100 },
    { hue: 240, saturation: 100 },
  ],
}

/**
 * A recipe that is passed in is parsed as well, so opening an unfit one fails at once.
 */
export const createControllerEffectEditor = (recipe = firstRecipe) => editorOf(recipe, 0)

/** Gives the same editor for an edit that isn't possible, and fails for a value that no controller takes. */
export function reduceControllerEffectEditor(
  editor: ControllerEffectEditor,
  edit: ControllerEffectEdit,
): ControllerEffectEditor {
  const { recipe, selected } = editor
  const { colors, mode } = recipe
  const withColors = (changed: ControllerEffectRecipe['colors'], selection = selected) =>
    editorOf({ ...recipe, colors: changed }, selection)
  switch (edit.kind) {
    case 'select':
      return hasColor(editor, edit.index) ? { ...editor, selected: edit.index } : editor
    case 'remove': {
      if (!hasColor(editor, edit.index) || colors.length <= fewestColors[mode]) return editor
      const left = colors.filter((_, index) => index !== edit.index)
      // The selection stays on its colour when an earlier one goes: with 2 selected, removing 0
      // selects 1. If the selected colour was the last of three, the limit moves the selection
      // from 2 to 1.
      return withColors(left, Math.min(edit.index < selected ? selected - 1 : selected, left.length - 1))
    }
    case 'add':
      if (colors.length >= CONTROLLER_EFFECT_MAX_COLORS) return editor
      // The copy of the selected colour goes to the end and becomes selected; the old length is
      // its index.
      return withColors([...colors, ...colors.slice(selected, selected + 1)], colors.length)
    case 'mode': {
      // A cycle needs two colours, so a lone one is doubled. Going to pulse keeps all colours.
      const isShort = edit.value === 'cycle' && colors.length < fewestColors.cycle
      const enough = isShort ? [...colors, ...colors.slice(0, 1)] : colors
      return editorOf({ ...recipe, mode: edit.value, colors: enough }, selected)
    }
    case 'color': {
      const { hue, saturation } = edit
      return withColors(colors.map((color, index) => (index === selected ? { hue, saturation } : color)))
    }
    case 'speed':
    case 'brightness':
      // The edit's kind is also the name of the recipe's field.
      return editorOf({ ...recipe, [edit.kind]: edit.value }, selected)
    default:
      return editor
  }
}

/**
 * Removal stops at these numbers.
 */
const fewestColors = { cycle: 2, pulse: 1 }

const hasColor = ({ recipe }: ControllerEffectEditor, index: number) =>
  isWholeNumberWithin(index, 0, recipe.colors.length - 1)

function editorOf(recipe: ControllerEffectRecipe, selected: number): ControllerEffectEditor {
  const action = parseControllerAction({ kind: 'effect', recipe })
  // The parsed recipe is kept, not the one passed in. The check of the kind narrows the type, as
  // an action can be of other kinds.
  return { recipe: action.kind === 'effect' ? action.recipe : recipe, selected }
}
