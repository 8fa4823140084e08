// The backend runs a write once for each request id. One whose answer got lost may have been carried out, so when the
// user tries the same again, the same request goes out again. Otherwise a new scene would be there twice.

import { isSettledBy } from '../../cloud-control/controller/refused-request'

type WriteIdentity = {
  requestId: string
  /** Null when the backend names a new record. */
  recordId: string | null
}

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
  const unsettled = new Map<string, WriteIdentity>()

  return async <Identity extends WriteIdentity, Result>(
    content: unknown,
    begin: () => Identity,
    send: (identity: Identity) => Promise<Result>,
  ): Promise<Result> => {
    const key = JSON.stringify(content)
    const identity = (unsettled.get(key) as Identity | undefined) ?? begin()
    // Once a record is written anew, its earlier writes are over: repeated, they would seem to work and change nothing.
    for (const [otherKey, { recordId }] of unsettled) {
      if (recordId !== null && recordId === identity.recordId) unsettled.delete(otherKey)
    }
    unsettled.set(key, identity)
    try {
      const result = await send(identity)
      unsettled.delete(key)
      return result
    } catch (failure) {
      if (isSettledBy(failure)) unsettled.delete(key)
      throw failure
    }
  }
}
