/*
 * Fetches the strip's hardware profile in small requests and puts it in the snapshot in place of
 * the provisional one. The first caller starts the reading, and its promise is held on the session
 * for others to await. The summary comes first, because its counts say how many buses and channels
 * to ask for. The result is checked against the topology before the session learns it, and after
 * that the snapshot answers directly.
 */
import {
  createGetProfileBusCommand,
  createGetProfileChannelCommand,
  createGetProfileSummaryCommand,
  type ProfileBus,
  type ProfileChannel,
  type ProfileDetail,
  type StripProfile,
  stripProfileFromDetail,
} from '../../../light-protocol'
import { requireSnapshot } from './capability-guards'
import type { LightStripSession } from './light-strip-session'
import { learn } from './observations'

/** Reads the hardware profile on first need; whoever asks meanwhile shares the reading. */
export async function ensureProfileLoaded(session: LightStripSession): Promise<StripProfile> {
  const { hardwareProfileLoaded, stripProfile } = requireSnapshot(session)
  if (hardwareProfileLoaded) return stripProfile

  // There is no wait between looking for a running read and storing the new one, so two callers
  // can't both start one.
  const read = session.profileRead ?? loadProfile(session)
  session.profileRead = read
  try {
    return await read
  } finally {
    // Cleared after a failure too, so the next call tries afresh. The comparison spares a newer
    // read that has taken the place of this one.
    if (session.profileRead === read) session.profileRead = null
  }
}

async function loadProfile(session: LightStripSession): Promise<StripProfile> {
  const { epoch, queue } = session
  const answer = await queue.execute((sequence) => createGetProfileSummaryCommand(sequence))
  const profileDetail = await readProfileDetail(session, answer.decodeProfileSummary())
  session.assertCurrent(epoch)

  const stripProfile = stripProfileFromDetail(profileDetail)
  const { topology } = requireSnapshot(session)
  // The profile must be the one that the topology names, and must allow at least the cut units
  // committed there: a maximum of 10 with 12 committed is refused.
  if (stripProfile.id !== topology.stripProfileId || profileDetail.maxCutUnits < topology.committedCutUnits) {
    throw new Error('orvoble_topology_profile_mismatch')
  }
  learn(session, { profileDetail, stripProfile, hardwareProfileLoaded: true })
  return stripProfile
}

/** The summary with its buses and channels, which the strip tells one by one. */
export async function readProfileDetail(
  { queue }: LightStripSession,
  summary: ProfileDetail,
): Promise<ProfileDetail> {
  const buses: ProfileBus[] = []
  // One request at a time: 2 buses and 5 channels take seven requests after the summary.
  for (let index = 0; index < summary.busCount; index += 1) {
    const answer = await queue.execute((sequence) => createGetProfileBusCommand(sequence, index))
    buses.push(answer.decodeProfileBus())
  }
  const channels: ProfileChannel[] = []
  for (let index = 0; index < summary.channelCount; index += 1) {
    const answer = await queue.execute((sequence) => createGetProfileChannelCommand(sequence, index))
    channels.push(answer.decodeProfileChannel())
  }
  return { ...summary, buses, channels }
}
