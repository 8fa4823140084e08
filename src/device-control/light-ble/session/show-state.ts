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
export function showStates({ snapshot }: LightStripSession, recipeState: LightRecipeState) {
  const known = snapshot?.musicState?.config
  // Music that names no microphone is heard by the strip itself, whoever has listened before.
  const isMusic = recipeState.running && recipeState.recipe?.units[0]?.effect === 'music'
  const previous = known && isMusic ? { ...known, inputSource: 'device' as const } : known
  return { recipeState, musicState: musicStateFromRecipeState(recipeState, previous) }
}

/** No show runs any more, or only still colours. The music settings go back to the usual ones. */
export function clearRecipe(session: LightStripSession, { running = false } = {}): void {
  session.update({ recipeState: recipeStateOf(running), musicState: inactiveMusicState() })
}
