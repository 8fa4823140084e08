// Several strips, each reached as its own button would reach it. That is quicker than the cloud where they are connected, and
// the only way where it's silent or doesn't reach them.

import { userErrorCode } from '../../../cloud'
import {
  type BestEffortResult,
  type CommandReceipt,
  type RequestedCommand,
  whatItSets,
} from '../../../device-control'
import type { HubContext, YardVisit } from '../../hub-context'
import { aspectsOf, isOutdatedWish, outdatedWish, type Wish } from '../../wishes'
import { isAnyOnlyNear, isCloudOut } from '../listening'
import { doAllStripsAnswer } from './bluetooth-batch'

/** Null where the cloud had better run them all. A strip that was asked for something else since has no result. */
export async function tapEach(
  hub: HubContext,
  visit: YardVisit,
  commands: readonly RequestedCommand[],
  wish: Wish,
): Promise<(BestEffortResult | null)[] | null> {
  /** Of several for one strip, the last one counts. */
  const last = new Map(commands.map((command) => [command.target.deviceId, command]))
  const deviceIds = [...last.keys()]
  const areAllWanted = [...last.values()].every((command) =>
    wish.isWanted(command.target.deviceId, ...aspectsOf(whatItSets(command))),
  )
  const isDirect =
    !areAllWanted ||
    (await isCloudOut(hub, visit)) ||
    (await doAllStripsAnswer(hub, visit, deviceIds)) ||
    (await isAnyOnlyNear(hub, visit, deviceIds))
  if (!isDirect) return null

  const receipts = new Map(
    await Promise.all([...last].map(async ([id, command]) => [id, await tap(hub, command, wish)] as const)),
  )
  const ends = [...receipts.values()].filter((receipt) => receipt !== null)
  if (ends.length === 0) throw outdatedWish()
  const wasUnreached = ({ errorCode, errorMessage }: CommandReceipt) =>
    errorCode === 'runtime_unavailable' || errorMessage === 'ble_device_taken'
  // There is no run to look after.
  if (ends.every(wasUnreached)) {
    const failure = new Error(ends[0]?.errorMessage)
    throw Object.assign(failure, { code: userErrorCode(failure) ?? 'runtime_unavailable' })
  }
  return commands.map((command) => {
    const receipt = receipts.get(command.target.deviceId)
    return receipt ? { command, receipt } : null
  })
}

/** Null where the strip was asked for something else since. */
function tap({ get }: HubContext, { target, action, parameters }: RequestedCommand, wish: Wish) {
  return get()
    .execute(target, action, parameters, 'auto', undefined, wish)
    .catch((failure) => {
      if (isOutdatedWish(failure)) return null
      throw failure
    })
}
