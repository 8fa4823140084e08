// Changes to the library that may have to be sent twice. The cloud carries out a request id once and repeats its answer
// from then on, so each wish keeps its id until it is fulfilled.

import { CorvaneError } from '../../../cloud'
import type { MobileStripCloud } from '../../../cloud-control'
import type { LightStripRecipe, StripCompatibility, StripEffectRecord } from '../../../domain'
import { deleteJointly } from '../../joint-deletion'

type Library = Pick<MobileStripCloud, 'saveEffect' | 'removeEffect' | 'getEffect'>

/** As the cloud has it now; null when it was deleted. */
export const findEffect = (
  library: Pick<Library, 'getEffect'>,
  id: string,
  signal: AbortSignal,
): Promise<StripEffectRecord | null> =>
  library.getEffect(id, signal).catch((failure) => {
    if (failure instanceof CorvaneError && failure.code === 'not_found') return null
    throw failure
  })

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

    /** Gives null once it's gone, and what somebody else has made of it meanwhile where it's still there. */
    async remove(
      library: Library,
      seen: StripEffectRecord,
      signal: AbortSignal,
    ): Promise<StripEffectRecord | null> {
      let newest: StripEffectRecord | null = seen
      const changed = await deleteJointly({
        seen,
        contentOf: ({ name, content }) => ({ name, content }),
        findStored: () => newest,
        async readNewest() {
          newest = await findEffect(library, seen.id, signal)
        },
        remove: (stored) =>
          library.removeEffect(stored, idFor(removalIds, `${stored.id}:${stored.revision}`), signal),
      })
      // It may be a copy whose answer was lost: the same id would bring back the deleted effect.
      if (!changed) copyIds.clear()
      return changed
    },
  }
}
