// What the session knows of the colour show that runs on the strip.

import type { BuiltInRecipe } from '../../../light-protocol'
import type { LightStripSession } from './light-strip-session'
import { inactiveMusicState, musicStateFromRecipeState } from './music-state'
import type { LightRecipeState } from './snapshot'

export const recipeStateOf = (running: boolean, recipe: BuiltInRecipe | null = null): LightRecipeState => ({
  running,
  sourceSceneId: null,
  currentUnit: null,
  currentFrame: null,
  recipe,
})

/** The music state follows from the recipe. */
export const showStates = ({ snapshot }: LightStripSession, recipeState: LightRecipeState) => ({
  recipeState,
  musicState: musicStateFromRecipeState(recipeState, snapshot?.musicState?.config),
})

/** No show runs any more, or only still colours. The music settings go back to the usual ones. */
export function clearRecipe(session: LightStripSession, { running = false } = {}): void {
  session.update({ recipeState: recipeStateOf(running), musicState: inactiveMusicState() })
}
