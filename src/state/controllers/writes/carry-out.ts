// Carries out what somebody has pressed once it's its turn, and follows it until it's known what became of it. The next
// press needn't wait for that.

import { isRevisionConflict } from '../../../cloud'
import type { MultiChannelController } from '../../../cloud-control'
import type { CommandReceipt } from '../../../device-control'
import { outdatedWish, type Wish, type Wished } from '../../../device-hub'
import type { ControllerOperation } from '../../../domain'
import { createAsking } from '../../../platform/ask-again'
import { within } from '../../../platform/wait'
import type { ControllersContext } from '../context'
import { type CommandedPart, powerOf, wishKeysOf } from '../controller-parts'
import type { ControllerSession } from '../controller-session'
import { refreshControllerGroups } from '../group-reads'
import { mergeLatestControllerOperations } from '../operation-statuses'
import { readDetail } from '../reads'

type Press = {
  controllerId: string
  part: CommandedPart
  wished: Wished
  /** Fails where the controller can't do it now. */
  send(controller: MultiChannelController, requestId: string, wish: Wish): Promise<CommandReceipt>
}

/** Whoever has pressed is told then that the controller is silent, or that nobody knows yet whether the cloud was reached. */
export const silenceMs = 30_000
const lostAnswerMs = 3_000

type Sent = { requestId: string; receipt: CommandReceipt }

/** Gives the receipt as it stands at the end. Nobody hears of a failure once something else was asked for. */
export async function carryOut(context: ControllersContext, press: Press): Promise<CommandReceipt> {
  const { controllerId, part, wished, send } = press
  const session = context.session()
  const pressed = session?.find(controllerId)
  if (!session || !pressed) throw new Error('controller_not_found')

  const keys = wishKeysOf(pressed, part)
  const { outcome } = await context.hub.getState().ask(keys, wished, async (wish) => {
    const unlessOvertaken = (failure: unknown) => {
      throw wish.isNewest() ? failure : outdatedWish()
    }
    const demandWanted = (receipt: CommandReceipt) => {
      if (receipt.status !== 'confirmed' && !wish.isNewest()) throw outdatedWish()
      return receipt
    }
    const attempt = async (): Promise<Sent> => {
      const requestId = context.createRequestId()
      const controller = session.find(controllerId) ?? pressed
      const receipt = await send(controller, requestId, wish)
      return { requestId, receipt }
    }
    let sent = await attempt()
    const { errorCode } = sent.receipt
    const isUnknownGroup = part.startsWith('group:') && errorCode === 'not_found'
    if (isUnknownGroup || isRevisionConflict({ code: errorCode })) {
      // Somebody has changed the group. With the same lamps, it's still the one that was pressed.
      await refreshControllerGroups(context, session, controllerId)
      const now = session.find(controllerId)
      if (now && String(wishKeysOf(now, part)) === String(keys)) sent = await attempt()
      else {
        const reason = isUnknownGroup ? 'gone_meanwhile' : 'changed_before_press'
        sent.receipt = { ...sent.receipt, errorCode: reason }
      }
    }
    const isSwitched = () => {
      const controller = session.find(controllerId)
      const stillWanted = keys.filter((key) => wish.isNewest(key))
      return controller !== null && powerOf(controller, stillWanted) === (wished.on ? 'on' : 'off')
    }
    const known = follow(context, session, press, sent, isSwitched)
    wish.staysOpenUntil(known)
    const isTaken = controllerOperationsOf(sent.receipt).length > 0
    const outcome = within(
      isTaken ? silenceMs : lostAnswerMs,
      known,
      () => new Error(isTaken ? 'controller_silent' : 'controller_unanswered'),
    )
    return { outcome: outcome.then(demandWanted, unlessOvertaken) }
  })
  return outcome
}

async function follow(
  context: ControllersContext,
  session: ControllerSession,
  { controllerId, part, wished }: Press,
  { requestId, receipt }: Sent,
  isSwitched: () => boolean,
): Promise<CommandReceipt> {
  const named = controllerOperationsOf(receipt)
  // Nobody took it.
  if (receipt.status === 'failed' && named.length === 0) return receipt

  const names = named.map(({ operationId }) => operationId)
  const isOwn = (operation: ControllerOperation) =>
    operation.requestId === requestId || names.includes(operation.operationId)
  const own = () => (session.find(controllerId)?.operations ?? []).filter(isOwn)
  /** Null where the cloud doesn't know. */
  function hasObeyed() {
    const statuses = own().map(({ executionStatus }) => executionStatus)
    if (statuses.some((status) => status === 'failed' || status === 'cancelled')) return false
    return statuses.length > 0 && statuses.every((status) => status === 'succeeded') ? true : null
  }
  const isAsAsked = () => (wished.look || wished.on === undefined ? hasObeyed() === true : isSwitched())

  session.replace(controllerId, (controller) => ({
    ...controller,
    operations: mergeLatestControllerOperations(controller.operations ?? [], named),
  }))
  const isLost = named.length === 0
  if (isLost) await untilRead(context, session, controllerId)
  await session.until(() => !session.isCommanded(controllerId, part))
  // The controller itself tells. A request that got lost may still have been under way when it was read.
  const isKnown = isAsAsked() && (isLost || hasObeyed() === true)
  // That it has failed is certain. One look tells whether it's away.
  if (hasObeyed() === false) {
    await readDetail(context, session, controllerId, false).catch(() => {})
    // The hub then looks out for it.
    if (session.find(controllerId)?.online === 'offline') void context.hub.getState().refreshHomeDeviceList()
  } else if (!isKnown) await untilRead(context, session, controllerId)
  const { operationId, route, errorCode, errorMessage } = receipt
  return {
    operationId,
    route,
    result: { ...receipt.result, operations: own() },
    ...((hasObeyed() ?? isAsAsked())
      ? { status: 'confirmed' }
      : { status: 'failed', ...(isLost && { errorCode, errorMessage }) }),
  }
}

/** Until the cloud has told how the controller is, and what is on its way to it. */
export async function untilRead(
  context: ControllersContext,
  session: ControllerSession,
  controllerId: string,
) {
  if (session.isOver) return
  let isRead = false
  async function read() {
    const detail = await readDetail(context, session, controllerId, false)
    if (detail && !detail.operations) throw new Error('controller_history_unavailable')
    isRead = true
    session.changed()
  }
  const asking = createAsking(read)
  asking.begin()
  read().catch(() => {})
  await session.until(() => isRead || !session.find(controllerId))
  asking.end()
}

/** The cloud's records of a command to a controller; none while it hasn't answered. */
export function controllerOperationsOf({ result }: CommandReceipt): ControllerOperation[] {
  return Array.isArray(result?.operations) ? result.operations : []
}
