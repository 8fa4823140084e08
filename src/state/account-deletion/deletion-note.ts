import type { KeyValueStorage } from '../../platform/key-value'

/** Holds the account's id from before the cloud is asked to delete it until this phone has forgotten it. */
export const deletionNoteKey = '@corvane/account-being-deleted'

export const isAccountBeingDeleted = (storage: Pick<KeyValueStorage, 'getItem'>): Promise<boolean> =>
  storage.getItem(deletionNoteKey).then(
    (accountId) => accountId !== null,
    () => false,
  )
