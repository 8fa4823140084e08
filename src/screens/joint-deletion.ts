// Deletes only what the user has seen: what somebody else has made of it since is shown first, and what is gone is gone.

import { isOutdated } from './joint-save'
import { isSame } from './merge-edits'

type JointDeletion<Stored> = {
  /** As the user saw it. */
  seen: Stored
  /** What they would miss. */
  contentOf: (stored: Stored) => unknown
  /** As this phone knows it now; null when it's gone. */
  findStored: () => Stored | null
  /** From then on `findStored` knows what the cloud has now. Fails with what was in the way. */
  readNewest: () => Promise<unknown>
  /** Fails where `stored` isn't the newest any more. */
  remove: (stored: Stored) => Promise<unknown>
}

/** Gives null once it's gone, whoever has deleted it. What somebody else has changed stays, and is given as it is now. */
export async function deleteJointly<Stored>(deletion: JointDeletion<Stored>): Promise<Stored | null> {
  const { seen, contentOf, findStored, readNewest, remove } = deletion
  for (;;) {
    const stored = findStored()
    if (!stored) return null
    if (!isSame(contentOf(stored), contentOf(seen))) return stored
    try {
      await remove(stored)
      return null
    } catch (failure) {
      if (!isOutdated(failure)) throw failure
      // What was wanted may have been read all the same.
      const unread = await readNewest().then(
        () => null,
        (reason) => reason,
      )
      if (isSame(findStored(), stored)) throw unread ?? failure
    }
  }
}
