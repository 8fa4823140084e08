// Rows of tables and procedures are read leniently: an odd value becomes a usable one. See `answer.ts` for strict readers.

import { isOneOf, type PlainRecord } from '../../domain'
import { asRecord, unexpectedAnswer } from './answer'

/** What a reader finds in a row: only columns that were asked for, so reading another one doesn't compile. */
export type RowOf<Columns extends string> = Partial<Record<ColumnOf<Columns>, unknown>>

type ColumnOf<Columns extends string> = Columns extends `${infer Column},${infer Rest}`
  ? Column | ColumnOf<Rest>
  : Columns

/** Every row of an answer; no data means no rows. */
export function rowsOf(data: unknown): PlainRecord[] {
  if (data === null || data === undefined) return []
  return (Array.isArray(data) ? data : [data]).map(asRecord)
}

/** The one row that a call must answer with. */
export function singleRpcRow(data: unknown): PlainRecord {
  const row: unknown = Array.isArray(data) ? data[0] : data
  if (typeof row === 'object' && row !== null) return row as PlainRecord
  throw unexpectedAnswer()
}

export function text(value: unknown): string {
  return value === null || value === undefined ? '' : String(value)
}

export function optionalText(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}

export function count(value: unknown): number {
  return Number(value ?? 0)
}

export function textList(value: unknown): string[] {
  return Array.isArray(value) ? value.map(text) : []
}

/** The first value only where it is given exactly. */
export function exactChoice<const Choice extends string, const Otherwise extends string>(
  value: unknown,
  choice: Choice,
  otherwise: Otherwise,
): Choice | Otherwise {
  return value === choice ? choice : otherwise
}

export function choice<const Choice extends string, const Fallback extends string>(
  value: unknown,
  choices: readonly Choice[],
  fallback: Fallback,
): Choice | Fallback {
  return isOneOf(value, choices) ? value : fallback
}
