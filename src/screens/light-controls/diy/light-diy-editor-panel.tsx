import { useState } from 'react'
import { type Animated, StyleSheet, View } from 'react-native'
import type { BuiltInRecipe, DiyRecipeMode } from '../../../light-protocol'
import { ColorCard } from './color-card'
import { EffectCard } from './effect-card'
import { EffectSheet, type EffectSheetPurpose } from './effect-sheet'
import { RecipeModeCard } from './recipe-mode-card'
import { UnitCard } from './unit-card'
import { type DiyEditor, useDiyRecipe } from './use-diy-recipe'
import { useEffectProgress } from './use-effect-progress'

export type LightDiyEditorPanelProps = {
  recipe?: BuiltInRecipe
  /** "simple" is one effect, "mixed" a loop of several. */
  mode: DiyRecipeMode
  readOnly?: boolean
  /** Gets every edit that keeps to the rules. */
  onChange: (mode: DiyRecipeMode, recipe: BuiltInRecipe) => void
  /** While a colour is dragged, the page must not scroll. */
  onGestureActiveChange?: (isActive: boolean) => void
}

/** Edits a colour show made of the strip's own effects. */
export const LightDiyEditorPanel = ({ recipe, ...props }: LightDiyEditorPanelProps) =>
  recipe?.units.length ? <Panel {...props} recipe={recipe} /> : null

function Panel(props: LightDiyEditorPanelProps & { recipe: BuiltInRecipe }) {
  const { recipe, mode, readOnly = false, onChange, onGestureActiveChange } = props
  const editor = useDiyRecipe({ mode, recipe }, readOnly, (next) => onChange(next.mode, next.recipe))
  const progress = useEffectProgress()
  const [purpose, setPurpose] = useState<EffectSheetPurpose | null>(null)

  return (
    <View style={[styles.panel, readOnly && styles.readOnly]}>
      <RecipeModeCard editor={editor} />
      {mode === 'mixed' && (
        <UnitCard editor={editor} progress={progress} onAdd={() => setPurpose('append')} />
      )}
      <EffectCard editor={editor} progress={progress} onChoose={() => setPurpose('replace')} />
      <ColorCard editor={editor} onGestureActiveChange={onGestureActiveChange} />
      <EffectSheet editor={editor} progress={progress} purpose={purpose} onClose={() => setPurpose(null)} />
    </View>
  )
}

/** What every card of the panel works with. */
export type DiyCardInputs = { editor: DiyEditor; progress: Animated.Value }

const styles = StyleSheet.create({
  panel: { gap: 12 },
  readOnly: { pointerEvents: 'none' },
})
