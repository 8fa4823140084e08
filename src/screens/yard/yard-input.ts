// A garden as the cloud takes it. The same input, sent once more, carries the same request id; the order of the fields
// is part of what makes it the same.

import type { CloudYardInput, CloudYardUpdate, IdempotentRequestTracker } from '../../cloud'
import { type CloudYard, validYardTimeZone } from '../../domain'

export type YardFields = Omit<CloudYardInput, 'requestId'>

export function createCloudYardInput(
  tracker: IdempotentRequestTracker,
  fields: YardFields,
  accountId: string | null,
): CloudYardInput {
  const initialAreas = (fields.initialAreas ?? []).map((area) => area.trim()).filter(Boolean)
  const input = { ...normalized(fields), initialAreas }
  const fingerprint = JSON.stringify([accountId, 'createYard', input])
  return { ...input, requestId: tracker.requestIdFor(fingerprint) }
}

/** What its members can change of a garden. */
export type YardProfile = { name: string; address: string; timeZone: string }

export const profileOf = ({ name, address, timeZone }: CloudYard): YardProfile => ({
  name,
  address: address ?? '',
  timeZone,
})

export const isProfileComplete = ({ name, address, timeZone }: YardProfile) =>
  name.trim() !== '' && address.trim() !== '' && validYardTimeZone(timeZone)

export function createCloudYardUpdateInput(
  tracker: IdempotentRequestTracker,
  fields: Omit<YardFields, 'initialAreas'>,
  accountId: string | null,
  yardId: string,
): CloudYardUpdate {
  const input = normalized(fields)
  const fingerprint = JSON.stringify([accountId, yardId, 'updateYard', input])
  return { ...input, requestId: tracker.requestIdFor(fingerprint) }
}

/** A position left out keeps the garden's, null takes it away. */
const normalized = ({ name, address, timeZone, longitude, latitude }: YardFields) => ({
  name: name.trim(),
  address: address?.trim() || null,
  timeZone: timeZone.trim(),
  ...(longitude !== undefined && { longitude }),
  ...(latitude !== undefined && { latitude }),
})
