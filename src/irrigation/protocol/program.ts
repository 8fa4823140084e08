/*
 * Turns a program into the fields of a write, and the fields of an answer back into a program.
 * Both directions go through PROGRAM_KLV, whose members also decide whether an answer is complete.
 * The tag and lastDownloadedAt don't travel: reading takes the tag from the slot and sets the
 * other to null.
 */
import { PROGRAM_TAGS, type TidroProgram } from '../model/programs/program'
import { MAX_PROGRAM_STARTS } from '../model/programs/program-editing'
import type { DecodedFrame } from './frame'
import {
  fieldsOf,
  getKlvValues,
  KLV,
  type KlvField,
  namesOf,
  PROGRAM_KLV,
  type ProgramFields,
  readField,
  readFields,
} from './klv'

export function encodeProgram(
  { slot, parameters, startTimesSeconds, siteDurationsSeconds }: TidroProgram,
  site1IsMaster: boolean,
): KlvField[] {
  // Keys and values come in the same order, so { 1: 300, 3: 600 } becomes siteNumbers [1, 3] and
  // siteSeconds [300, 600]. Parsing pairs them again by index.
  return fieldsOf(PROGRAM_KLV, {
    slot,
    ...parameters,
    startTimesSeconds,
    siteNumbers: Object.keys(siteDurationsSeconds).map(Number),
    siteSeconds: Object.values(siteDurationsSeconds),
    site1IsMaster,
  })
}

/** Null for an answer without a usable program, undefined for one that says nothing about programs. */
export function parseProgramResponse(
  frame: Pick<DecodedFrame, 'fields'>,
  channelCount: number,
): TidroProgram | null | undefined {
  if (getKlvValues(frame, PROGRAM_KLV.slot).length === 0) return undefined
  // Unreadable members are left out, so a single bad value makes the whole program null.
  const fields = readFields(frame, PROGRAM_KLV)
  if (!isComplete(fields)) return null

  const { slot, startTimesSeconds, siteNumbers, siteSeconds, site1IsMaster: _, ...parameters } = fields
  const tag = PROGRAM_TAGS[slot - 1]
  const hasSites =
    siteNumbers.length === siteSeconds.length && siteNumbers.every((site) => site <= channelCount)
  if (!tag || !hasSites || startTimesSeconds.length > MAX_PROGRAM_STARTS) return null
  const siteDurationsSeconds = Object.fromEntries(
    siteNumbers.map((site, index) => [site, siteSeconds[index] ?? 0]),
  )
  return { slot, tag, parameters, startTimesSeconds, siteDurationsSeconds, lastDownloadedAt: null }
}

/** The calendar date on which the controller took its program; null when it doesn't tell. */
export function parseProgramDay(frame: Pick<DecodedFrame, 'fields'>): string | null {
  const day = readField(frame, KLV.programTakenOnDay)
  // The date is formed in UTC, so the phone's time zone can't shift it: day 1 gives 1970-01-02.
  return day === null ? null : new Date(day * 86_400_000).toISOString().slice(0, 10)
}

const isComplete = (fields: Partial<ProgramFields>): fields is ProgramFields =>
  namesOf(PROGRAM_KLV).every((name) => fields[name] !== undefined)
