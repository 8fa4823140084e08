// Writes scenes and groups so that a new one isn't there twice, however often the user tries again after a
// lost answer.

import { isDeterministicFailure, UnansweredWrites } from '../../cloud'

type WriteIdentity = { requestId: string; recordId: string }

/**
 * `content` tells one write from another, so it must hold everything that the user may change, the kind of write, and
 * the revision that is changed: once somebody else has changed the record, the same content is another write.
 * `begin` gives the rest of the request. `isThere` looks whether somebody has deleted it since an earlier try had made it.
 */
type CloudWriter = <Identity extends WriteIdentity, Result>(
  content: unknown,
  begin: () => Identity,
  send: (identity: Identity) => Promise<Result>,
  isThere?: (result: Result) => Promise<boolean>,
) => Promise<Result>

export function createCloudWriter(): CloudWriter {
  const unanswered = new UnansweredWrites<WriteIdentity>()

  return async function write<Identity extends WriteIdentity, Result>(
    content: unknown,
    begin: () => Identity,
    send: (identity: Identity) => Promise<Result>,
    isThere = async (_: Result) => true,
  ): Promise<Result> {
    const key = JSON.stringify(content)
    const isRepeated = unanswered.has(key)
    const identity = unanswered.begin(key, null, begin) as Identity
    // Once a record is written anew, its earlier writes are over: repeated, they would seem to work and change nothing.
    unanswered.settleWhere((other) => other !== identity && other.recordId === identity.recordId)
    const result = await unanswered.send(key, identity, () => send(identity), isDeterministicFailure)
    // The cloud has said that it's saved. Only a list without it tells otherwise.
    const isDeleted = isRepeated && !(await isThere(result).catch(() => true))
    return isDeleted ? write(content, begin, send) : result
  }
}

export const isListed = ({ id }: { id: string }, records: readonly { id: string }[]): boolean =>
  records.some((record) => record.id === id)
