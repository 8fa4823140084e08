// Several strips, each reached as its own button would reach it. That is quicker than the cloud where they are connected, and
// the only way where it's out or doesn't reach them.

import { CorvaneError, userErrorCode } from '../../../cloud'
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

/** Whether the cloud needn't be asked to run them all. It would also run those that were asked for something else since. */
export async function areTappedFirst(
  hub: HubContext,
  visit: YardVisit,
  commands: readonly RequestedCommand[],
  wish: Wish,
): Promise<boolean> {
  const last = lastOfEach(commands)
  const areAllWanted = [...last.values()].every((command) =>
    wish.isWanted(command.target.deviceId, ...aspectsOf(whatItSets(command))),
  )
  return (
    !areAllWanted ||
    (await isCloudOut(hub, visit)) ||
    (await doAllStripsAnswer(hub, visit, [...last.keys()])) ||
    (await isAnyOnlyNear(hub, visit, [...last.keys()]))
  )
}

/** In the order of the commands. A strip that was asked for something else since has no result. */
export async function tapEach(
  hub: HubContext,
  commands: readonly RequestedCommand[],
  wish: Wish,
): Promise<(BestEffortResult | null)[]> {
  const taps = [...lastOfEach(commands)].map(
    async ([id, command]) => [id, await tap(hub, command, wish)] as const,
  )
  const receipts = new Map(await Promise.all(taps))
  const ends = [...receipts.values()].filter((receipt) => receipt !== null)
  if (ends.length === 0) throw outdatedWish()
  if (ends.every(wasUnreached)) throw unreached(ends)
  return commands.map((command) => {
    const receipt = receipts.get(command.target.deviceId)
    return receipt ? { command, receipt } : null
  })
}

/** Of several for one strip, the last one counts. */
const lastOfEach = (commands: readonly RequestedCommand[]) =>
  new Map(commands.map((command) => [command.target.deviceId, command]))

const wasUnreached = ({ errorCode = '', errorMessage = '' }: CommandReceipt) =>
  ['runtime_unavailable', 'unauthenticated'].includes(errorCode) ||
  ['runtime_unavailable', 'ble_device_taken', 'ble_connection_pool_full'].includes(errorMessage)

/** There is a run to look after only where the cloud may have heard of it. */
function unreached(ends: readonly CommandReceipt[]): Error {
  const failure = new Error(ends[0]?.errorMessage)
  const code = userErrorCode(failure) ?? ends[0]?.errorCode ?? 'runtime_unavailable'
  return ends.every(({ status }) => status === 'failed')
    ? Object.assign(failure, { code })
    : new CorvaneError('runtime_unavailable', failure.message, { serverCode: code })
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
