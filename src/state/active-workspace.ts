// What the stores of one garden ask of the account: who is signed in, and which garden is open in which role.

import type { StoreApi } from 'zustand'
import type { YardRole } from '../domain'

/** A store that is only read. */
export type Readable<State> = Pick<StoreApi<State>, 'getState' | 'subscribe'>

export type WorkspaceAccount = {
  accountId: string | null
  activeYard: { id: string; role: YardRole } | null
}

/** Changes with the account, the garden and the role in it: what was known under another key no longer counts. */
export const workspaceKey = ({ accountId, activeYard }: WorkspaceAccount): string =>
  JSON.stringify([accountId, activeYard?.id ?? null, activeYard?.role ?? null])

/** Changes with the account and the garden, whatever the role in it. */
export const gardenKey = ({ accountId, activeYard }: WorkspaceAccount): string =>
  JSON.stringify([accountId, activeYard?.id ?? null])

/** What it gives tells later whether the garden that is open now still is, for the same account. */
export function watchGarden(account: Readable<WorkspaceAccount>): () => boolean {
  const key = gardenKey(account.getState())
  return () => gardenKey(account.getState()) === key
}

/** For work that goes on after its page was left: the signal fires once another garden is open. */
export async function inOpenGarden<Result>(
  account: Readable<WorkspaceAccount>,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const leaving = new AbortController()
  const isSameGarden = watchGarden(account)
  const stopWatching = account.subscribe(() => {
    if (!isSameGarden()) leaving.abort()
  })
  return work(leaving.signal).finally(stopWatching)
}
