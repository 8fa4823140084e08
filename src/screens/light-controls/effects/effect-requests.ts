// Changes to the library that may have to be sent twice. The cloud carries out a request id once and repeats its answer
// from then on, so each wish keeps its id until it is fulfilled.

import type { MobileStripCloud } from '../../../cloud-control'
import type { LightStripRecipe, StripCompatibility, StripEffectRecord } from '../../../domain'

type Library = Pick<MobileStripCloud, 'saveEffect' | 'removeEffect'>

export function createEffectRequests(createId: () => string) {
  const copyIds = new Map<string, string>()
  const removalIds = new Map<string, string>()

  function idFor(ids: Map<string, string>, wish: string): string {
    const id = ids.get(wish) ?? createId()
    ids.set(wish, id)
    return id
  }

  return {
    /** Saves what a strip plays as an effect of its own. */
    async saveCopy(
      library: Library,
      name: string,
      recipe: LightStripRecipe | null,
      compatibility: StripCompatibility | null | undefined,
      signal: AbortSignal,
    ): Promise<StripEffectRecord> {
      if (!recipe || !compatibility) throw new Error('recipe_topology_or_profile_changed')
      const wish = JSON.stringify(recipe)
      const copy = await library.saveEffect(
        {
          id: null,
          expectedRevision: null,
          name,
          content: { schemaVersion: 1, kind: 'recipe', mode: 'snapshot', recipe },
          profileRevision: compatibility.profileRevision,
          activeSegmentCount: compatibility.activeSegmentCount,
          requestId: idFor(copyIds, wish),
        },
        signal,
      )
      // The next copy is another effect.
      copyIds.delete(wish)
      return copy
    },

    async remove(library: Library, effect: StripEffectRecord, signal: AbortSignal) {
      await library.removeEffect(effect, idFor(removalIds, `${effect.id}:${effect.revision}`), signal)
      // It may be a copy whose answer was lost: the same id would bring back the deleted effect.
      copyIds.clear()
    },
  }
}
