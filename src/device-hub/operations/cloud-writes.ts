// Writes scenes and groups so that a new one isn't there twice, however often the user tries again after a
// lost answer.

import { isDeterministicFailure, UnansweredWrites } from '../../cloud'

type WriteIdentity = { requestId: string; recordId: string }

/**
 * `content` tells one write from another, so it must hold everything that the user may change, the kind of write, and
 * the revision that is changed: once somebody else has changed the record, the same content is another write.
 * `begin` gives the rest of the request.
 */
type CloudWriter = <Identity extends WriteIdentity, Result>(
  content: unknown,
  begin: () => Identity,
  send: (identity: Identity) => Promise<Result>,
) => Promise<Result>

export function createCloudWriter(): CloudWriter {
  const unanswered = new UnansweredWrites<WriteIdentity>()

  return async <Identity extends WriteIdentity, Result>(
    content: unknown,
    begin: () => Identity,
    send: (identity: Identity) => Promise<Result>,
  ): Promise<Result> => {
    const key = JSON.stringify(content)
    const identity = unanswered.begin(key, null, begin) as Identity
    // Once a record is written anew, its earlier writes are over: repeated, they would seem to work and change nothing.
    unanswered.settleWhere((other) => other !== identity && other.recordId === identity.recordId)
    return unanswered.send(key, identity, () => send(identity), isDeterministicFailure)
  }
}
