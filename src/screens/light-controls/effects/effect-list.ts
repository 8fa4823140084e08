// The yard's saved effects as a screen lists them: what the phone still knows at once, and then what the cloud says.

import { createStore } from 'zustand/vanilla'
import type { MobileStripCloud } from '../../../cloud-control'
import type { StripEffectRecord } from '../../../domain'
import { type KeptEffects, keptEffects } from '../../../state/kept-effects'

export type EffectListState = {
  /** For whom the records were read. */
  scopeKey: string | null
  records: readonly StripEffectRecord[]
  /** The records are all that there are, as far as anybody knows. */
  isLoaded: boolean
  isLoading: boolean
  hasFailed: boolean
}

export type EffectListSource = {
  library: Pick<MobileStripCloud, 'getCachedEffects' | 'listEffects'>
  scopeKey: string
  accountId: string | null
  yardId: string | null
  signal: AbortSignal
}

const nothing = { records: [], isLoaded: false }

export function createEffectList(kept: KeptEffects = keptEffects) {
  const store = createStore<EffectListState>()(() => ({
    ...nothing,
    scopeKey: null,
    isLoading: false,
    hasFailed: false,
  }))
  let latest: EffectListSource | null = null
  let refresh = false

  /** What was shown for the same scope stays until there is something newer. */
  async function open(source: EffectListSource) {
    const { library, scopeKey, accountId, yardId, signal } = source
    latest = source
    const inYard = (records: readonly StripEffectRecord[]) =>
      records.filter((record) => record.yardId === yardId)
    const cached = yardId === null ? [] : library.getCachedEffects()
    const isSameScope = store.getState().scopeKey === scopeKey
    store.setState({
      ...(cached ? { records: inYard(cached), isLoaded: true } : !isSameScope && nothing),
      scopeKey,
      isLoading: yardId !== null && !signal.aborted,
      hasFailed: false,
    })
    if (!store.getState().isLoading) return

    const keep = (changes: Partial<EffectListState>) => {
      if (latest === source && !signal.aborted) store.setState(changes)
    }
    const garden = accountId !== null && yardId !== null ? { accountId, yardId } : null
    if (garden && !store.getState().isLoaded) {
      void kept.read(garden).then((records) => {
        if (records && !store.getState().isLoaded) keep({ records, isLoaded: true })
      })
    }
    const answer = library.listEffects(signal, { refresh })
    refresh = false
    await answer.then(
      (answered) => {
        const records = inYard(answered)
        keep({ records, isLoaded: true, isLoading: false })
        if (garden) kept.remember(garden, records).catch(() => {})
      },
      () => keep({ hasFailed: true, isLoading: false }),
    )
  }

  return {
    store,
    open,
    /** The next read asks the cloud, however fresh its last answer is. */
    distrust() {
      refresh = true
    },
    reload: async () => latest && open({ ...latest }),
  }
}
