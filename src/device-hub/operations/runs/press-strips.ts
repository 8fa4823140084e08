// What a press on a group or a scene does. It is a press on each of its strips: each has its own place in line and its own end,
// so none waits for another one, and each is reached as its own button would reach it. Those whose turn comes together share
// one request to the cloud.

import { CorvaneError, userErrorCode } from '../../../cloud'
import { type Command, type CommandReceipt, type StripAction, whatItSets } from '../../../device-control'
import type { HubContext, YardVisit } from '../../hub-context'
import { aspectsOf, isOutdatedWish, outdatedWish, type Wish, type Wished } from '../../wishes'
import { isCloudOut } from '../listening'
import { doAllStripsAnswer, readyLightSession } from './bluetooth-batch'
import { type CloudRun, type Run, shareRun } from './cloud-runs'

export type StripPress<Answer> = CloudRun<Answer> & {
  /** By the strip's local id; by its cloud id where this phone doesn't know it. */
  commands: ReadonlyMap<string, Command<StripAction>>
  /** What came of the commands, as the cloud would tell it. */
  answerOf(receipts: Receipts): Answer
}

/** A strip that was asked for something else since has none. */
export type Receipts = ReadonlyMap<string, CommandReceipt>

/** Each strip does one after the other. Gives an answer for each order. */
export async function pressStrips<Answer extends Run>(
  hub: HubContext,
  visit: YardVisit,
  orders: readonly StripPress<Answer>[],
): Promise<Answer[]> {
  const { devices, ask, execute } = hub.get()
  const ids = [...new Set(orders.flatMap(({ commands }) => [...commands.keys()]))]
  const cloudIdOf = (id: string) => devices.find((device) => device.id === id)?.cloudDeviceId?.trim() || id
  const gathering = gather(hub, visit, ids)
  const steps = orders.map((order) => ({
    order,
    receipts: new Map<string, CommandReceipt>(),
    run: shareRun(hub, visit, order, () => gathering.areAllFor(order.commands)),
  }))

  async function tellStrip(id: string, wish: Wish) {
    const isShared = await gathering.join(id, wish)
    for (const { order, receipts, run } of steps) {
      const command = order.commands.get(id)
      if (!command) continue
      const { action, parameters } = command
      const withOthers = (onAccepted: () => void) => run.switchStrip(cloudIdOf(id), wish, onAccepted)
      const throughCloud = isShared && !gathering.hasLeft(id) ? withOthers : undefined
      const receipt = await execute(
        { deviceId: id },
        action,
        parameters,
        'auto',
        undefined,
        wish,
        throughCloud,
      ).catch(skipOvertaken(wish))
      if (!receipt) continue
      receipts.set(id, receipt)
      if (receipt.status === 'failed') return
      if (receipt.route === 'ble') gathering.leave(id)
    }
    gathering.leave(id)
  }

  const wishedOf = (id: string): Wished =>
    Object.assign({}, ...orders.map(({ commands }) => whatItSets(commands.get(id) as Command)))
  const parts = ids.map((id) =>
    ask([id], wishedOf(id), (wish) => tellStrip(id, wish)).catch((failure) => {
      gathering.leave(id)
      if (!isOutdatedWish(failure)) throw failure
    }),
  )
  await Promise.all(parts)
  // Nothing may have left before the press was too old.
  const wasSent = steps.some(({ receipts }) => receipts.size > 0)
  if (!wasSent || !gathering.isAnyNewest()) throw outdatedWish()
  return Promise.all(
    steps.map(async ({ order, receipts, run }) => {
      const ends = [...receipts.values()]
      if (ends.length > 0 && ends.every(wasUnreached)) throw run.lost() ?? unreached(ends)
      const isInCloud = ends.every(({ route }) => route === 'cloud')
      return (isInCloud && (await run.untilOver(gathering.isAnyNewest))) || order.answerOf(receipts)
    }),
  )
}

/** So long a strip waits for others whose turn may have come, too. */
const gatheringMs = 20

/** Finds out which strips can be switched with one request. */
function gather(hub: HubContext, visit: YardVisit, ids: readonly string[]) {
  const isKnown = (id: string) =>
    hub.get().devices.some((device) => device.id === id && device.kind === 'light-strip')
  // Only the cloud reaches the others.
  const areAllKnown = ids.every(isKnown)
  const areConnected = areAllKnown && ids.every((id) => readyLightSession(hub, id) !== null)
  const wishes = new Map<string, Wish>()
  /** The cloud would tell them once more, or against a newer wish. */
  const gone = new Set<string>()
  let noteAllThere = () => {}
  const areAllThere = new Promise<void>((resolve) => {
    noteAllThere = resolve
  })
  const look = () => {
    if (ids.every((id) => wishes.has(id) || gone.has(id))) noteAllThere()
  }

  async function decide(): Promise<boolean> {
    if (areConnected) return false
    await (areAllKnown ? Promise.race([areAllThere, hub.wait(gatheringMs)]) : areAllThere)
    return !areAllKnown || (wishes.size === ids.length && !(await isCloudOut(hub, visit)))
  }
  let decision: Promise<boolean> | null = null

  return {
    /** Tells whether the strip is switched with the others. */
    async join(id: string, wish: Wish): Promise<boolean> {
      wishes.set(id, wish)
      look()
      // One that doesn't answer is disconnected, and the cloud has its turn.
      if (areConnected) await doAllStripsAnswer(hub, visit, [id])
      decision ??= decide()
      return decision
    },
    leave(id: string) {
      gone.add(id)
      look()
    },
    hasLeft: (id: string) => gone.has(id),
    areAllFor(commands: StripPress<unknown>['commands']): boolean {
      const isFor = (id: string) => {
        const command = commands.get(id)
        const isWanted = command && wishes.get(id)?.isWanted(id, ...aspectsOf(whatItSets(command)))
        return isWanted === true && !gone.has(id)
      }
      return areAllKnown ? ids.every(isFor) : ids.some(isFor)
    },
    isAnyNewest: () => [...wishes.values()].some((wish) => wish.isNewest()),
  }
}

/** Something newer may take the place of one order only. */
const skipOvertaken = (wish: Wish) => (failure: unknown) => {
  if (isOutdatedWish(failure) && wish.isWanted()) return null
  throw failure
}

const wasUnreached = ({ errorCode = '', errorMessage = '' }: CommandReceipt) =>
  ['runtime_unavailable', 'unauthenticated'].includes(errorCode) || unreachedCodes.includes(errorMessage)

const unreachedCodes = [
  'runtime_unavailable',
  'ble_device_not_found',
  'ble_device_taken',
  'ble_connection_pool_full',
]

/** There is a run to look after only where the cloud may have heard of it. */
function unreached(ends: readonly CommandReceipt[]): Error {
  const failure = new Error(ends[0]?.errorMessage)
  const code = userErrorCode(failure) ?? ends[0]?.errorCode ?? 'runtime_unavailable'
  return ends.every(({ status }) => status === 'failed')
    ? Object.assign(failure, { code })
    : new CorvaneError('runtime_unavailable', failure.message, { serverCode: code })
}
