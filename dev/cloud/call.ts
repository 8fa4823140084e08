// What procedures and edge functions have in common: who calls, what they may do, and that a write runs only once.

import { isPlainRecord, type PlainRecord, type YardRole } from '../../src/domain'
import { Refusal } from './refusal'
import type { Switches } from './switches'
import type { Account, World, Yard } from './world'

export type Call = { world: World; account: Account; now: number; switches: Switches }

export type Operation = (body: PlainRecord, call: Call) => unknown

const rememberedAnswers = 500

/** A write: the same request again gets the first answer and changes nothing. */
export function once(write: Operation): Operation {
  return (body, call) => {
    const { answers } = call.world
    const key = `${call.account.id} ${requestIdOf(body)}`
    const request = JSON.stringify(body)
    const first = answers[key]
    if (first) {
      if (first.request === request) return first.answer
      throw new Refusal(409, 'request_id_reused', 'This request id belongs to another request')
    }

    const answer = structuredClone(write(body, call))
    answers[key] = { request, answer }
    const [oldest] = Object.keys(answers)
    if (oldest && Object.keys(answers).length > rememberedAnswers) delete answers[oldest]
    return answer
  }
}

function requestIdOf({ requestId, request_id, input }: PlainRecord): string {
  const id = requestId ?? request_id ?? (isPlainRecord(input) ? input.requestId : undefined)
  if (typeof id === 'string' && id) return id
  throw new Refusal(400, 'bad_request', 'A write needs a request id')
}

/** An edge function that does several things: `member` of the body names the one that is meant. */
export function oneOfSeveral(
  member: 'action' | 'operation',
  operations: Record<string, Operation>,
): Operation {
  return (body, call) => choose(operations, member, body)(body, call)
}

/** What `member` of the record names. */
export function choose<Choice>(choices: Record<string, Choice>, member: string, body: PlainRecord): Choice {
  const wanted = String(body[member])
  const choice = Object.hasOwn(choices, wanted) ? choices[wanted] : undefined
  if (choice) return choice
  throw new Refusal(400, 'bad_request', `Unknown ${member}: ${wanted}`)
}

const rank: Record<YardRole, number> = { guest: 0, user: 1, owner: 2 }

/** The yard, where the caller has at least this role. Guests only look. */
export function enterYard(call: Call, yardId: string, role: YardRole): Yard {
  const yard = call.world.yards.find(({ id }) => id === yardId)
  const ownRole = yard && roleIn(yard, call)
  if (!ownRole) throw new Refusal(404, 'not_found', 'No such garden')
  if (rank[ownRole] >= rank[role]) return yard
  throw new Refusal(403, 'forbidden', `Only for the role "${role}" and above`)
}

/** Undefined for a stranger. */
export const roleIn = ({ members }: Yard, { account }: Call): YardRole | undefined =>
  members.find(({ accountId }) => accountId === account.id)?.role

/** Whoever changes a record names the revision that they saw: null for a new one. */
export function expectRevision(record: { revision: number } | undefined, expected: number | null) {
  if ((record?.revision ?? null) !== expected) {
    throw new Refusal(409, 'revision_conflict', 'Somebody else has changed it')
  }
}
