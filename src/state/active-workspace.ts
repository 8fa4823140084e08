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
