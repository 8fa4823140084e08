// Deletes the signed-in account, in the cloud and then on this phone. The cloud's answer may get lost and the app may end
// at any moment, so the account stays noted until this phone has forgotten it, or the cloud still knows it.

import type { StoreApi } from 'zustand'
import { type CorvaneClient, CorvaneError, createIdempotentRequestTracker } from '../../cloud'
import type { KeyValueStorage } from '../../platform/key-value'
import { createQueue } from '../../platform/queue'
import type { CorvaneState } from '../account'
import { deletionNoteKey } from './deletion-note'

type Surroundings = {
  account: Pick<StoreApi<CorvaneState>, 'getState' | 'subscribe'>
  /** Only a build with a backend has one. */
  cloud: () => Pick<CorvaneClient, 'account' | 'auth'>
  /** Takes everything off this phone that the account has here. */
  forgetAccount: (accountId: string) => Promise<void>
  storage: KeyValueStorage
}

export type AccountDeletion = ReturnType<typeof createAccountDeletion>

export function createAccountDeletion({ account, cloud, forgetAccount, storage }: Surroundings) {
  const inTurn = createQueue()
  // Every attempt carries the id of the first.
  const requests = createIdempotentRequestTracker()
  let notedId: string | null = null
  /** A slow cloud may still delete it after it told that the account is there. */
  let unansweredId: string | null = null

  /** On a full phone it's noted until the app ends. */
  async function note(accountId: string | null) {
    notedId = accountId
    const stored =
      accountId === null ? storage.removeItem(deletionNoteKey) : storage.setItem(deletionNoteKey, accountId)
    await stored.catch(() => {})
  }

  /** Null when the cloud doesn't tell. */
  async function isInCloud(): Promise<boolean | null> {
    try {
      return (await cloud().auth.getUser()) !== null
    } catch {
      return null
    }
  }

  async function deleteInCloud() {
    const { accountId, signOut } = account.getState()
    const mayBeGone = accountId !== null && [notedId, unansweredId].includes(accountId)
    // Fails without a network. Nothing may be noted then: the session may end before the cloud hears of the deletion.
    const isSignedIn = (await cloud().auth.getUser()) !== null
    // Later nobody could tell a session that had ended already from a deleted account.
    if (!isSignedIn && !mayBeGone) throw new CorvaneError('unauthenticated', 'signed out before the deletion')
    await note(accountId)
    try {
      const requestId = requests.requestIdFor(`${accountId}`)
      await cloud().account.requestDeletion({ requestId })
    } catch (failure) {
      const isSignedOut = failure instanceof CorvaneError && failure.code === 'unauthenticated'
      if (!isSignedOut) unansweredId = accountId
      // Sessions end for other reasons too, but after an attempt without an answer it's this one.
      if (isSignedOut && !mayBeGone) await note(null)
      const isGone = isSignedOut ? mayBeGone : (await isInCloud()) === false
      if (!isGone) throw failure
    }
    requests.clear()
    await signOut().catch(() => {})
  }

  /** Forgets the noted account once it's signed out, as a deleted one is sooner or later. */
  async function settle() {
    const { accountId, authStatus, loadingData, error } = account.getState()
    const isUndecided = authStatus === 'loading' || loadingData || error !== null
    if (notedId === null || isUndecided) return
    if (accountId !== notedId) await forgetAccount(notedId)
    else {
      const isThere = await isInCloud()
      // Signing out brings it back here.
      if (isThere === false) await account.getState().signOut()
      if (!isThere) return
    }
    await note(null)
  }
  const settleInTurn = () => inTurn(settle).catch(() => {})

  async function readNote() {
    notedId = await storage.getItem(deletionNoteKey)
  }

  return {
    /** Fails where the account is still there, or nobody knows. */
    async deleteAccount() {
      await inTurn(deleteInCloud)
      await settleInTurn()
    },

    /** For whoever signs out by hand: that tells nothing of the account, which may well be there, unless the cloud does. */
    async giveUp() {
      const isGone = notedId !== null && (await isInCloud()) === false
      if (!isGone) await note(null)
    },

    /** Ends what was begun before the app ended. Gives the function that stops it. */
    start() {
      inTurn(readNote).then(settleInTurn, () => {})
      return account.subscribe(() => void settleInTurn())
    },
  }
}
