// Reading attributes of the strip and invoking its commands.

import {
  decodeQelInvokeResponses,
  decodeQelReport,
  Qel,
  type QelInvokeResponse,
  type QelRequest,
  type QelValue,
  qelInvokeRequest,
  qelReadRequest,
} from '../../../light-protocol'
import type { BeforeWrite } from '../command-queue'
import type { LightStripSession } from './light-strip-session'

/**
 * The largest unsigned 32-bit number; the next id after it is 1.
 */
const highestMessageId = 0xffff_ffff

/** 0 is never used. */
export function allocateQelMessageId(session: LightStripSession): number {
  const messageId = session.nextQelMessageId
  session.nextQelMessageId = messageId === highestMessageId ? 1 : messageId + 1
  return messageId
}

/** The values of exactly these items of one cluster. */
export async function readQelAttributes<Item extends number>(
  session: LightStripSession,
  cluster: number,
  items: readonly Item[],
): Promise<Record<Item, QelValue>> {
  // Each item is asked for at the same endpoint and cluster, so the item number alone can serve as
  // the key of the values below.
  const paths = items.map((item) => ({ endpoint: Qel.endpoint, cluster, item }))
  const body = await session.queue.executeQel(qelReadRequest(allocateQelMessageId(session), paths))
  const values: Partial<Record<number, QelValue>> = {}
  for (const { path, value } of decodeQelReport(body)) {
    const isAsked = paths.some(
      ({ endpoint, item }) => path.endpoint === endpoint && path.cluster === cluster && path.item === item,
    )
    // Strict in both directions: a value nobody asked for and a second value for the same item
    // both fail the whole read.
    if (!isAsked || values[path.item]) throw new Error('qel_read_path_mismatch')
    values[path.item] = value
  }
  // The loop above catches what is too much, this what is missing. Asked for items 1 and 2, a
  // report with item 1 alone ends here.
  if (!isComplete(values, items)) throw new Error('qel_read_incomplete')
  return values
}

/**
 * As a type guard it lets the caller return the partial record as a complete one without a cast.
 */
const isComplete = <Item extends number>(
  values: Partial<Record<number, QelValue>>,
  items: readonly Item[],
): values is Record<Item, QelValue> => items.every((item) => values[item] !== undefined)

/**
 * A batch of one. The batch has already compared the counts; the check here narrows the type for
 * the compiler.
 */
export async function invokeQel(
  session: LightStripSession,
  request: QelRequest,
  beforeWrite?: BeforeWrite,
): Promise<QelInvokeResponse> {
  const [response] = await invokeQelBatch(session, [request], beforeWrite)
  if (!response) throw new Error('qel_invoke_count_mismatch')
  return response
}

/** The strip carries the requests out in order; the answers stand in the same order. */
export async function invokeQelBatch(
  session: LightStripSession,
  requests: readonly QelRequest[],
  beforeWrite?: BeforeWrite,
): Promise<QelInvokeResponse[]> {
  // The whole batch is one message under one id, so its answers come back in one body.
  const payload = qelInvokeRequest(allocateQelMessageId(session), requests)
  const body = await session.queue.executeQel(payload, undefined, beforeWrite)
  const responses = decodeQelInvokeResponses(body)
  // Checked before the paths, which are compared by position and would mean little if an answer
  // were missing.
  if (responses.length !== requests.length) throw new Error('qel_invoke_count_mismatch')
  // One answer that doesn't fit fails the batch, although the strip may have carried out the
  // requests by then.
  if (!requests.every((request, index) => isAnsweredBy(request, responses[index]))) {
    throw new Error('qel_invoke_path_mismatch')
  }
  return responses
}

/**
 * An answer normally bears the number of its command: command 2 expects item 2. Where the strip
 * answers under another number, the request names it in `responseCommand`. A missing response
 * matches nothing.
 */
function isAnsweredBy(
  { endpoint = Qel.endpoint, cluster, command, responseCommand = command }: QelRequest,
  response: QelInvokeResponse | undefined,
): boolean {
  const path = response?.path
  return path?.endpoint === endpoint && path.cluster === cluster && path.item === responseCommand
}
