// Saves what was filled in, although somebody else may have changed the same record since: their changes are taken over,
// and the user is asked only about what both have changed.

import { isRevisionConflict } from '../cloud'
import type { DeviceHub } from '../device-hub'
import { isPlainRecord } from '../domain'
import type { Readable } from '../state/active-workspace'
import { type Choice, type Dispute, type ItemOf, isSame, mergeEdits } from './merge-edits'

type JointSaveOptions<Stored, Form> = {
  formOf: (stored: Stored) => Form
  /** Tells the items of the form's lists apart. */
  keyOf: (item: ItemOf<Form>) => string
  /** As this phone knows it now; null when it's new, or gone. */
  findStored: (base: Stored | null) => Stored | null
  /** From then on `findStored` knows what the cloud has now. Fails with what was in the way. */
  readNewest: () => Promise<unknown>
  /** Null when the user would rather not save. */
  choose: (disputes: Dispute<Form>[]) => Promise<Choice[] | null>
  /** The user goes on with this form, which was made from `stored`. */
  adopt: (form: Form, stored: Stored | null) => void
  /** After somebody else's changes something may be missing. */
  canSave: (form: Form) => boolean
  /** The cloud keeps no revisions and would overwrite whatever is there: it's read before each save. */
  takesAnything?: boolean
}

/** What an editor itself has to do with it. */
export type Editing<Stored, Form> = Pick<JointSaveOptions<Stored, Form>, 'choose' | 'adopt'>

export type JointSave<Stored, Form> = <Result>(
  /** What the form was filled from; null for something new. */
  base: Stored | null,
  form: Form,
  send: (form: Form, stored: Stored | null) => Promise<Result>,
) => Promise<Result | null>

/** Each open editor has its own. It gives null when the user would rather not save. */
export function createJointSave<Stored, Form extends object>(
  options: JointSaveOptions<Stored, Form>,
): JointSave<Stored, Form> {
  const { formOf, keyOf, findStored, readNewest, choose, adopt, canSave, takesAnything = false } = options
  /** Without an answer yet: what is stored may come of it. */
  let unanswered: Form[] = []

  async function join(base: Stored | null, mine: Form, stored: Stored): Promise<Form | null> {
    const theirs = formOf(stored)
    const before = (base && formOf(base)) ?? unanswered[0] ?? theirs
    const edits = { before, mine, theirs, unanswered }
    const { form, disputes } = mergeEdits(edits, keyOf)
    if (disputes.length === 0) return form
    const choices = await choose(disputes)
    return choices && mergeEdits(edits, keyOf, choices).form
  }

  return async (base, form, send) => {
    let known = base
    let mine = form
    for (;;) {
      if (takesAnything) await readNewest()
      const stored = findStored(known)
      if (!isSame(stored, known)) {
        const joined = stored ? await join(known, mine, stored) : mine
        if (!joined) return null
        known = stored
        mine = joined
        unanswered = []
        adopt(mine, stored)
        if (!stored) throw new Error('deleted_meanwhile')
        if (!canSave(mine)) throw new Error('changed_meanwhile')
        // While the user was asked, it may have changed again.
        continue
      }

      try {
        unanswered.push(mine)
        const saved = await send(mine, stored)
        unanswered = []
        return saved
      } catch (failure) {
        if (!isOutdated(failure)) throw failure
        unanswered.pop()
        // What was wanted may have been read all the same.
        const unread = await readNewest().then(
          () => null,
          (reason) => reason,
        )
        if (isSame(findStored(known), stored)) throw unread ?? failure
      }
    }
  }
}

/** For the scenes and groups of the hub, which keeps a failure to itself. */
export async function readNewestLists(hub: Readable<Pick<DeviceHub, 'refreshDevices' | 'error'>>) {
  await hub.getState().refreshDevices()
  const { error } = hub.getState()
  if (error !== null) throw new Error(error)
}

/** Somebody else has changed or deleted it since. Also what a delivery says of its cause. */
export function isOutdated(failure: unknown): boolean {
  if (!isPlainRecord(failure)) return false
  return isRevisionConflict(failure) || failure.code === 'not_found' || isOutdated(failure.cause)
}
