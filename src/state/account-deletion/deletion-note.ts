import type { KeyValueStorage } from '../../platform/key-value'

/** Stands there from before the cloud is asked to delete the account until this phone has forgotten it. */
export type DeletionNote = {
  accountId: string
  /** The cloud has said so. */
  isGone: boolean
}

const key = '@corvane/account-being-deleted'
const goneMark = ' gone'

export async function readDeletionNote({
  getItem,
}: Pick<KeyValueStorage, 'getItem'>): Promise<DeletionNote | null> {
  const text = await getItem(key)
  return text === null ? null : { accountId: text.replace(goneMark, ''), isGone: text.endsWith(goneMark) }
}

export const writeDeletionNote = (
  { setItem, removeItem }: Pick<KeyValueStorage, 'setItem' | 'removeItem'>,
  note: DeletionNote | null,
): Promise<void> =>
  note === null ? removeItem(key) : setItem(key, note.accountId + (note.isGone ? goneMark : ''))

export const isAccountBeingDeleted = (storage: Pick<KeyValueStorage, 'getItem'>): Promise<boolean> =>
  readDeletionNote(storage).then(
    (note) => note !== null,
    () => false,
  )
