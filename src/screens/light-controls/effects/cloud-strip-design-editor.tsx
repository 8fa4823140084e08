/*
 * Picks the tools that fit the kind of a design and reports each edit as a complete new design.
 * Recipes are turned into their Bluetooth form for the panel and back again on each change, and
 * one that can't make this trip whole is shown as a notice instead. Doodles go the other way
 * about: their panel gets a starting canvas once and keeps its own from then on.
 */
import { useState } from 'react'
import { bluetoothRecipeToCloud, cloudRecipeToBluetooth } from '../../../device-control'
import {
  editableStripDiy,
  type StripDoodleDesign,
  type StripEffectDesign,
  type StripRecipeDesign,
} from '../../../domain'
import { useTx } from '../../../i18n'
import type { BuiltInRecipe } from '../../../light-protocol'
import { Notice } from '../../../ui'
import { LightDiyEditorPanel } from '../diy/light-diy-editor-panel'
import { LightDoodlePanel } from '../light-doodle-panel'
import { doodleFromDesign, doodleIntoDesign } from './doodle-design'
import { SegmentEditor } from './segment-editor'

export type DesignEditorProps<Design> = {
  value: Design
  /** A new design has no colours yet that its tools should take over. */
  isNewDesign?: boolean
  disabled: boolean
  /** The target can show the design as it is. */
  isPlayable?: boolean
  /**
   * Gets the whole design with the edit worked in, so the caller can replace its value by it.
   */
  onChange: (design: Design) => void
  onGestureActiveChange: (isActive: boolean) => void
}

/** Edits what an effect shows, each kind with its own tools. */
export function CloudStripDesignEditor({ value, onChange, ...props }: DesignEditorProps<StripEffectDesign>) {
  // The value is passed on separately in each branch because only there does its type match the
  // editor's.
  switch (value.kind) {
    case 'recipe':
      return <RecipeEditor {...props} value={value} onChange={onChange} />
    case 'segment':
      return <SegmentEditor {...props} value={value} onChange={onChange} />
    case 'doodle':
      return <DoodleEditor {...props} value={value} onChange={onChange} />
  }
}

function RecipeEditor(props: DesignEditorProps<StripRecipeDesign>) {
  const { value, disabled, isPlayable, onChange } = props
  const t = useTx()
  const recipe = editableRecipe(value)
  if (!recipe) {
    const hint = isPlayable ? 'stripCloud.snapshotHint' : 'stripCloud.snapshotKept'
    return <Notice tone="info" title={t(hint)} />
  }

  // In simple mode the panel edits one unit, so the user is told when the recipe has more.
  const showsOnlyFirstUnit = value.mode !== 'mixed' && recipe.units.length > 1
  return (
    <>
      {showsOnlyFirstUnit && <Notice tone="info" title={t('light.diy.severalUnits')} />}
      <LightDiyEditorPanel
        recipe={recipe}
        mode={value.mode === 'mixed' ? 'mixed' : 'simple'}
        readOnly={disabled}
        onGestureActiveChange={props.onGestureActiveChange}
        onChange={(mode, edited) => onChange({ ...value, mode, recipe: bluetoothRecipeToCloud(edited) })}
      />
    </>
  )
}

/** Null for a recipe that the editor would have to leave something out of. */
function editableRecipe({ recipe }: StripRecipeDesign): BuiltInRecipe | null {
  // This is the cloud's spelling with a capital letter; the Bluetooth form writes the effect in
  // lower case.
  const holdsDoodle = recipe.units.some(
    (unit) => unit.kind === 'builtIn' && unit.parameters.effect === 'Doodle',
  )
  // Each of the three is reason enough. Defaults belong to the cloud recipe as a whole, and an
  // edit would write the recipe anew without them.
  if (!editableStripDiy(recipe) || recipe.defaults || holdsDoodle) return null
  // A recipe that can't be converted counts as not editable, so the notice appears and rendering
  // doesn't fail.
  try {
    return cloudRecipeToBluetooth(recipe)
  } catch {
    return null
  }
}

export function DoodleEditor(props: DesignEditorProps<StripDoodleDesign>) {
  const { value, isNewDesign = false, disabled, onChange, onGestureActiveChange } = props
  // The panel keeps its own canvas from here on.
  const [initialDesign] = useState(() => doodleFromDesign(value))
  return (
    <LightDoodlePanel
      draftOnly
      segmentCount={value.segmentCount}
      initialDesign={initialDesign}
      restoreBackgroundFromDesign={!isNewDesign}
      disabled={disabled}
      onGestureActiveChange={onGestureActiveChange}
      onDesignChange={(doodle) => onChange(doodleIntoDesign(value, doodle))}
    />
  )
}
