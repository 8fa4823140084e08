// A press on something of a controller, on whichever screen. What it couldn't do is told once, where it was pressed, and by
// the name of what is to blame.

import {
  type ControllerGroup,
  controllerGroupMembers,
  type MultiChannelController,
} from '../../cloud-control'
import { type CommandReceipt, failureText } from '../../device-control'
import { isOutdatedWish } from '../../device-hub'
import { tx } from '../../i18n'
import type { ErrorFeedbackOptions, ReportError } from '../error-feedback'
import { receiptFailure } from '../receipt-failure'
import type { ControllerCommands, ControllersState } from './contract'
import { type CommandedPart, wishKeysOf } from './controller-parts'

/** Gives null after a failure, and where something else was asked for since. */
export async function pressController(
  controllers: ControllerCommands & Pick<ControllersState, 'find'>,
  controllerId: string,
  part: CommandedPart,
  command: (commands: ControllerCommands) => Promise<CommandReceipt>,
  reportError: ReportError,
): Promise<CommandReceipt | null> {
  const before = controllers.find(controllerId)
  try {
    const receipt = await command(controllers)
    if (receipt.status !== 'confirmed') throw receiptFailure(receipt, receipt.status)
    return receipt
  } catch (failure) {
    if (!isOutdatedWish(failure)) {
      reportError(failure, {
        ...pressFeedback(controllers.find(controllerId), part, failure),
        // It may be gone by now.
        ...(before && subjectOf(before, part)),
      })
    }
    return null
  }
}

/** What to say of a press that failed, or of which nobody knows yet. */
export function pressFeedback(
  controller: MultiChannelController | null,
  part: CommandedPart,
  failure: unknown,
): ErrorFeedbackOptions {
  if (!controller) return {}
  const code = failureText(failure)
  const lamp = controller.endpoints.find(({ id }) => part === `child:${id}`)
  const pressed = { name: partName(controller, part) }
  if (code === 'controller_unanswered') {
    return { message: tx('controllerCloud.unanswered', pressed), variant: 'info' }
  }
  const isSilent = code === 'controller_silent' || controller.online === 'offline'
  const silent = isSilent ? controller : lamp?.cloud?.online === 'offline' ? lamp : null
  return {
    fallbackMessage: silent
      ? tx('controllerCloud.noResponse', { name: silent.name })
      : tx('controllerCloud.notDone', pressed),
    ...subjectOf(controller, part),
  }
}

const subjectOf = (controller: MultiChannelController, part: CommandedPart): ErrorFeedbackOptions =>
  part.startsWith('group:')
    ? { about: partName(controller, part) }
    : { aboutDevice: part.startsWith('child:') ? partName(controller, part) : controller.name }

/** Once a group has obeyed: names its lamps that couldn't. Null where all did. */
export function leftOutLamps(
  controller: MultiChannelController | null,
  { id: groupId }: Pick<ControllerGroup, 'id'>,
): string | null {
  const group = controller?.groups.find(({ id }) => id === groupId)
  if (!controller || !group) return null
  const obedient = wishKeysOf(controller, `group:${groupId}`)
  const names = controllerGroupMembers(controller, group)
    .filter(({ id }) => !obedient.includes(`${controller.id}:child:${id}`))
    .map(({ name }) => `“${name}”`)
  return names.length > 0
    ? tx('controllerCloud.othersObeyed', { names: names.join(tx('schedule.listJoin')) })
    : null
}

function partName({ name, outputs, endpoints, groups }: MultiChannelController, part: CommandedPart): string {
  const output = outputs.find(({ id }) => part === `output:${id}`)
  if (output) return tx('mcl.zoneName', { id: output.displayNumber })
  const lampOrGroup =
    endpoints.find(({ id }) => part === `child:${id}`) ?? groups.find(({ id }) => part === `group:${id}`)
  return lampOrGroup?.name ?? name
}
