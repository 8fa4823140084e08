// A garden as the cloud takes it. The same input, sent once more, carries the same request id; the order of the fields
// is part of what makes it the same.

import {
  type CloudYardInput,
  type CloudYardUpdate,
  type CorvaneClient,
  type IdempotentRequestTracker,
  isShutOut,
} from '../../cloud'
import { type CloudYard, validYardTimeZone } from '../../domain'
import type { CorvaneState } from '../../state/account'
import type { SharedFields } from '../shared-fields'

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

type ProfileSources = {
  yardId: string
  stored: YardProfile
  account: Pick<CorvaneState, 'accountId' | 'updateYard' | 'refresh'>
  client: () => { yards: Pick<CorvaneClient['yards'], 'get'> }
  requests: IdempotentRequestTracker
}

/** How its editor reads and saves a garden's profile. */
export const sharedYardProfile = ({
  yardId,
  stored,
  account,
  client,
  requests,
}: ProfileSources): SharedFields<YardProfile> => ({
  stored,
  async readNewest() {
    try {
      return profileOf(await client().yards.get(yardId))
    } catch (failure) {
      // Whoever has lost the garden hears of it, and the form closes, once everything is read again.
      if (isShutOut(failure)) await account.refresh()
      throw failure
    }
  },
  async send(profile) {
    await account.updateYard(yardId, createCloudYardUpdateInput(requests, profile, account.accountId, yardId))
    requests.clear()
  },
  canSave: isProfileComplete,
  // What is sent from here on changes another state of the garden, so it's another request.
  onNews: requests.clear,
})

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
