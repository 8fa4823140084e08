// Deletes the signed-in account, in the cloud and then on this phone. The cloud's answer may get lost and the app may end
// at any moment, so the account stays noted until this phone has forgotten it, or the cloud still knows it.

import type { StoreApi } from 'zustand'
import { type CorvaneClient, CorvaneError, createIdempotentRequestTracker } from '../../cloud'
import type { KeyValueStorage } from '../../platform/key-value'
import { createQueue } from '../../platform/queue'
import type { CorvaneState } from '../account'
import { type DeletionNote, readDeletionNote, writeDeletionNote } from './deletion-note'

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
  let noted: DeletionNote | null = null

  /** On a full phone it's noted until the app ends. */
  async function note(next: DeletionNote | null) {
    noted = next
    await writeDeletionNote(storage, next).catch(() => {})
  }

  /** Null when the cloud doesn't tell: a session ends for other reasons, too. */
  async function isInCloud(accountId: string): Promise<boolean | null> {
    const { auth } = cloud()
    const user = await auth.getUser().catch(() => null)
    if (auth.isKnownGone(accountId)) return false
    return user && true
  }

  async function deleteInCloud() {
    const { accountId, signOut } = account.getState()
    // Fails without a network. Nothing may be noted then: the session may end before the cloud hears of the deletion.
    const user = await cloud().auth.getUser()
    if (accountId === null || (!user && !cloud().auth.isKnownGone(accountId))) {
      throw new CorvaneError('unauthenticated', 'signed out before the deletion')
    }
    if (user) await requestDeletion(accountId)
    await note({ accountId, isGone: true })
    requests.clear()
    await signOut().catch(() => {})
  }

  async function requestDeletion(accountId: string) {
    await note({ accountId, isGone: false })
    try {
      await cloud().account.requestDeletion({ requestId: requests.requestIdFor(accountId) })
    } catch (failure) {
      if ((await isInCloud(accountId)) !== false) throw failure
    }
  }

  /** Forgets the noted account once the cloud has said that it's gone. */
  async function settle() {
    const { accountId, authStatus, loadingData, error } = account.getState()
    const isUndecided = authStatus === 'loading' || loadingData || error !== null
    if (noted === null || isUndecided) return
    const { accountId: notedId, isGone } = noted
    const isSignedIn = accountId === notedId
    const isThere = !isGone && (await isInCloud(notedId))
    // Of an account that is signed out, nobody will ever tell.
    if (isThere === null && isSignedIn) return
    if (isThere === false) {
      await note({ accountId: notedId, isGone: true })
      // That brings it back here.
      if (isSignedIn) return account.getState().signOut()
      await forgetAccount(notedId)
    }
    await note(null)
  }
  const settleInTurn = () => inTurn(settle).catch(() => {})

  async function readNote() {
    noted = await readDeletionNote(storage)
  }

  return {
    /** Fails where the account is still there, or nobody knows. */
    async deleteAccount() {
      await inTurn(deleteInCloud)
      await settleInTurn()
    },

    /** For whoever signs out by hand: then nobody can ask any more whether the account is gone. */
    async giveUp() {
      if (noted === null) return
      const { accountId } = noted
      const isGone = noted.isGone || (await isInCloud(accountId)) === false
      await note(isGone ? { accountId, isGone } : null)
    },

    /** Ends what was begun before the app ended. Gives the function that stops it. */
    start() {
      inTurn(readNote).then(settleInTurn, () => {})
      return account.subscribe(() => void settleInTurn())
    },
  }
}
