import { createStore } from 'zustand'
import { seeded } from '../../dev/cloud/seed'
import type { WorkspaceAccount } from './active-workspace'

/** The account of the local backend's owner in the seeded yard, unless told otherwise. */
export const signedIn = (activeYard: Partial<WorkspaceAccount['activeYard']> = {}) =>
  createStore<WorkspaceAccount>(() => ({
    accountId: 'ana',
    activeYard: { id: seeded.yardId, role: 'owner', ...activeYard },
  }))

/** An answer that comes when the test says so. */
export function later<Answer>() {
  const { promise, resolve, reject } = Promise.withResolvers<Answer>()
  return { answer: () => promise, arrive: resolve, fail: reject }
}
