// Writes a program's drafts one at a time. While one is being written, only the newest of those that follow is kept.

import type { TidroProgram } from '../../../irrigation'

export type ProgramDraftSaveQueue = {
  /** A draft that can't be written stays waiting, and nobody is told. */
  schedule(draft: TidroProgram): void
  /** Resolves once nothing waits any more; fails when a draft can't be written, which then stays waiting. */
  flush(draft?: TidroProgram): Promise<void>
  hasPending(): boolean
}

export function createProgramDraftSaveQueue(
  save: (draft: TidroProgram) => Promise<void>,
): ProgramDraftSaveQueue {
  // Drafts are kept as their texts: those can be compared, and nobody changes them.
  let saved: string | null = null
  let beingSaved: string | null = null
  let waiting: string | null = null
  let run: Promise<void> | null = null

  async function saveWaiting() {
    while (waiting !== null) {
      beingSaved = waiting
      waiting = null
      try {
        await save(JSON.parse(beingSaved))
      } catch (error) {
        waiting ??= beingSaved
        throw error
      }
      saved = beingSaved
    }
  }

  function start(): Promise<void> {
    run ??= saveWaiting().finally(() => {
      run = null
      beingSaved = null
    })
    return run
  }

  function schedule(draft: TidroProgram) {
    const text = textOf(draft)
    if (text === (waiting ?? beingSaved ?? saved)) return
    waiting = text
    start().catch(() => {})
  }

  return {
    schedule,
    async flush(draft) {
      if (draft) schedule(draft)
      while (run || waiting !== null) await start()
    },
    hasPending: () => run !== null || waiting !== null,
  }
}

/** The same for equal drafts, in whichever order their fields were set. */
const textOf = (draft: TidroProgram) =>
  JSON.stringify(draft, (_, value) =>
    typeof value === 'object' && value !== null && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
      : value,
  )
