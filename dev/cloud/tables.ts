// The tables, as far as the app reads and writes them directly: equality filters, orders and chosen columns.

import type { PlainRecord } from '../../src/domain'
import type { Call } from './call'
import { isoTime } from './devices/devices'
import { asString, ifPresent, orNull, readFields } from './fields'
import type { Answer, Request } from './http'
import { Refusal } from './refusal'
import type { Account } from './world'

/**
 * Answers one read or change of a table. The rows that the account may see are narrowed by the
 * query's filters, put in order and cut down to the chosen columns, then handed out as a list or,
 * where the accept header asks for it, as a single object. A PATCH writes to the account first,
 * and the rows are gathered again afterwards, so the answer shows the new values. What can't be
 * served is thrown as a Refusal.
 */
export function answerTable(request: Request, call: Call): Answer {
  const { method, path, query, headers, body } = request
  const chosenRows = () => visibleRows(path, call).filter((row) => matches(row, query))
  // A PATCH whose filters match no row changes nothing and is answered like a read, whatever the
  // table.
  if (method === 'PATCH' && chosenRows().length > 0) {
    if (path !== 'profiles') throw new Refusal(403, 'forbidden', 'This table is read only')
    changeProfile(body, call)
  }
  return answerRows(inOrder(chosenRows(), query.get('order')), query, headers.accept)
}

/**
 * Without a select the rows stay whole. Columns are checked against each row, so an empty list
 * passes with any column names.
 */
export function chooseColumns(rows: PlainRecord[], select: string | null): PlainRecord[] {
  if (select === null) return rows
  const columns = select.split(',').map((column) => column.trim())
  return rows.map((row) => {
    const unknown = columns.find((column) => !Object.hasOwn(row, column))
    if (unknown) throw new Refusal(400, 'bad_request', `column "${unknown}" does not exist`)
    return Object.fromEntries(columns.map((column) => [column, row[column]]))
  })
}

/** Members see their gardens' areas, and everybody their own profile. */
function visibleRows(table: string, { world, account }: Call): PlainRecord[] {
  if (table === 'profiles') return [profileRow(account)]
  if (table !== 'areas') throw new Refusal(404, 'not_found', `Could not find the table "${table}"`)
  const yardIds = world.yards
    .filter(({ members }) => members.some(({ accountId }) => accountId === account.id))
    .map(({ id }) => id)
  return world.areas.filter(({ yard_id }) => yardIds.includes(yard_id))
}

/**
 * A condition has to be "eq." followed by the row's value as text: "eq.7" keeps a row that holds 7
 * or "7". Other operators match nothing.
 */
function matches(row: PlainRecord, query: URLSearchParams): boolean {
  return [...query]
    .filter(([column]) => column !== 'select' && column !== 'order')
    .every(([column, condition]) => condition === `eq.${row[column]}`)
}

function inOrder(rows: PlainRecord[], order: string | null): PlainRecord[] {
  const columns = order?.split(',').map((column) => column.replace(/\.asc$/, '')) ?? []
  return rows.toSorted((left, right) => {
    // The first column in which both rows differ decides. With "sort_order,name", names count only
    // between rows of equal sort_order.
    const column = columns.find((candidate) => left[candidate] !== right[candidate])
    if (column === undefined) return 0
    return (left[column] as string) < (right[column] as string) ? -1 : 1
  })
}

function answerRows(rows: PlainRecord[], query: URLSearchParams, accept = ''): Answer {
  const chosen = chooseColumns(rows, query.get('select'))
  // Asked for one object, the answer is the bare row; no row and several rows are both refused
  // with 406.
  if (!accept.includes('vnd.pgrst.object')) return { status: 200, json: chosen }
  if (chosen.length === 1) return { status: 200, json: chosen[0] }
  throw new Refusal(406, 'PGRST116', 'Cannot coerce the result to a single JSON object')
}

const profileRow = ({ id, accountType, displayName, avatarUrl, createdAt, updatedAt }: Account) => ({
  id,
  account_type: accountType,
  display_name: displayName,
  avatar_url: avatarUrl,
  created_at: createdAt,
  updated_at: updatedAt,
})

function changeProfile(body: PlainRecord, { account, now }: Call) {
  const changes = readFields(body, {
    display_name: ifPresent(orNull(asString)),
    avatar_url: ifPresent(orNull(asString)),
  })
  // Undefined leaves the stored value alone, while null is written and empties it.
  if (changes.display_name !== undefined) account.displayName = changes.display_name
  if (changes.avatar_url !== undefined) account.avatarUrl = changes.avatar_url
  // Moves on also when neither field was given.
  account.updatedAt = isoTime(now)
}
