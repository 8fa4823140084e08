// The effects saved in the active yard. The list is kept for a while, since several screens ask for it in turn.

import type { CorvaneClient, StripEffectSaveRequest } from '../../cloud'
import { can, type WorkspaceScope } from '../../device-control'
import type { StripEffectRecord } from '../../domain'
import { steadyNow } from '../../platform/clock'
import { type ActiveWorkspace, enterWorkspace } from './active-workspace'

/**
 * The client is a function and is called for every request, so a replaced client is picked up. It
 * may lack the effects feature, in which case requests fail with cloud_feature_unavailable.
 */
export type StripEffectLibraryOptions = ActiveWorkspace & {
  client: () => Partial<Pick<CorvaneClient, 'stripEffects'>>
  requestId: () => string
  now?: () => number
}

/**
 * Belongs to one scope. Items are null until a list has been read, which is different from an
 * empty list.
 */
type StripEffectCache = {
  scope: WorkspaceScope
  items: StripEffectRecord[] | null
  loadedAt: number
  /** Rises with every change made here, so that a list read before it isn't taken. */
  version: number
  /**
   * The read under way, with the version at which it began.
   */
  pending: { version: number; promise: Promise<StripEffectRecord[]> } | null
}

const freshForMs = 30_000

export function createStripEffectLibrary({
  client,
  capture,
  confirm,
  requestId,
  now = steadyNow,
}: StripEffectLibraryOptions) {
  let latestCache: StripEffectCache | null = null

  // Key and generation must both match, or an empty cache takes over. Only one scope is
  // remembered. A request still running for an earlier scope writes into its own cache object and
  // can't touch the new one.
  function cacheOf(scope: WorkspaceScope): StripEffectCache {
    if (latestCache?.scope.key !== scope.key || latestCache.scope.generation !== scope.generation) {
      latestCache = { scope, items: null, loadedAt: 0, version: 0, pending: null }
    }
    return latestCache
  }

  function library() {
    const { stripEffects } = client()
    if (!stripEffects) throw new Error('cloud_feature_unavailable')
    return stripEffects
  }

  /** Whoever asks while the list is being read gets the same answer. */
  function load(cache: StripEffectCache): Promise<StripEffectRecord[]> {
    // A read begun before a change isn't shared, as its answer may lack that change. The caller
    // starts a new one.
    if (cache.pending?.version === cache.version) return cache.pending.promise
    const promise = readList(cache).finally(() => {
      // A newer read may have taken the place by now, and an older one that ends late mustn't
      // clear it.
      if (cache.pending?.promise === promise) cache.pending = null
    })
    cache.pending = { version: cache.version, promise }
    return promise
  }

  async function readList(cache: StripEffectCache): Promise<StripEffectRecord[]> {
    const { version, scope } = cache
    const items = await library().list({ yardId: scope.yardId, requestId: requestId() })
    confirm(scope)
    for (const { yardId } of items) demandAnswer(yardId === scope.yardId)
    // A change came while the list was on its way. Say the read began at version 0 and a save
    // raised it to 1: the answer is dropped, and the cached list is returned or, without one, a
    // new read begins. As the pending version is still 0, that read doesn't wait for itself.
    if (cache.version !== version) return cache.items ?? load(cache)
    cache.items = items
    cache.loadedAt = now()
    return items
  }

  // The role is checked before anything is sent, so a member without the right to create content
  // gets "forbidden" and the cache stays as it was.
  function enterToChange(signal: AbortSignal) {
    const entered = enterWorkspace(signal, { capture, confirm })
    if (!can(entered.scope.role, 'content.create')) throw new Error('forbidden')
    return { ...entered, cache: cacheOf(entered.scope) }
  }

  /** After a failure nobody knows whether the cloud has made the change, so the list is read anew. */
  async function change<Answer>(cache: StripEffectCache, request: Promise<Answer>): Promise<Answer> {
    try {
      return await request
    } catch (failure) {
      // Keeps a list that is being read at this moment from being stored, since it may be from
      // before or after the uncertain change.
      cache.version += 1
      cache.loadedAt = 0
      throw failure
    }
  }

  return {
    // Answers without a request and whatever the age of the list. Where no workspace can be
    // captured the result is null instead of an error.
    getCachedEffects(): StripEffectRecord[] | null {
      try {
        return cacheOf(capture()).items
      } catch {
        return null
      }
    },

    async listEffects(
      signal: AbortSignal,
      { refresh = false }: { refresh?: boolean } = {},
    ): Promise<StripEffectRecord[]> {
      const { scope, check } = enterWorkspace(signal, { capture, confirm })
      const cache = cacheOf(scope)
      const isFresh = !refresh && now() - cache.loadedAt < freshForMs
      // An empty list is truthy and so counts as cached, while null leads to a read. A refresh
      // skips the cache but still joins a read of the same version.
      const items = (isFresh && cache.items) || (await load(cache))
      check()
      // The cache comes first, because a change made during the wait may already be in it but not
      // in the items read.
      return cache.items ?? items
    },

    /** Always as the cloud has it now. */
    async getEffect(id: string, signal: AbortSignal): Promise<StripEffectRecord> {
      const { scope, check } = enterWorkspace(signal, { capture, confirm })
      const effect = await library().get({ yardId: scope.yardId, id, requestId: requestId() })
      check()
      demandAnswer(effect.yardId === scope.yardId && effect.id === id)
      return effect
    },

    async saveEffect(request: StripEffectSaveRequest, signal: AbortSignal): Promise<StripEffectRecord> {
      const { scope, check, cache } = enterToChange(signal)
      // The scope's yard is spread last and overrides one in the request.
      const saved = await change(cache, library().save({ ...request, yardId: scope.yardId }))
      demandAnswer(saved.yardId === scope.yardId)
      // Version and list are updated before the final check, so that a caller who has given up
      // meanwhile doesn't leave the cache without an effect that the cloud has saved.
      cache.version += 1
      cache.items = cache.items && withSaved(cache.items, saved)
      check()
      return saved
    },

    // An effect of another yard is refused before any request. The revision goes along as the
    // expected one, and the caller supplies the request id here instead of the library making one.
    async removeEffect(effect: StripEffectRecord, removalId: string, signal: AbortSignal): Promise<void> {
      const { scope, check, cache } = enterToChange(signal)
      const { id, yardId, revision } = effect
      if (yardId !== scope.yardId) throw new Error('workspace_mismatch')
      const removal = { yardId, id, expectedRevision: revision, requestId: removalId }
      await change(cache, library().remove(removal))
      cache.version += 1
      cache.items = cache.items?.filter((item) => item.id !== id) ?? null
      check()
    },
  }
}

/** A new effect comes first. */
export function withSaved(
  items: readonly StripEffectRecord[],
  saved: StripEffectRecord,
): StripEffectRecord[] {
  // A known effect is replaced where it stands: saving b in a, b, c keeps that order, while saving
  // d gives d, a, b, c. The result is a new array, and the given one stays unchanged.
  const isKnown = items.some(({ id }) => id === saved.id)
  return isKnown ? items.map((item) => (item.id === saved.id ? saved : item)) : [saved, ...items]
}

function demandAnswer(claim: boolean) {
  if (!claim) throw new Error('cloud_invalid_response')
}
