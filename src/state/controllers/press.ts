// A press on something of a controller, on whichever screen. What it couldn't do is told once, where it was pressed.

import type { CommandReceipt } from '../../device-control'
import { isOutdatedWish } from '../../device-hub'
import { tx } from '../../i18n'
import type { ReportError } from '../error-feedback'
import { receiptFailure } from '../receipt-failure'
import type { ControllerCommands, ControllersState } from './contract'

/** Gives null after a failure, and where something else was asked for since. */
export async function pressController(
  controllers: ControllerCommands & Pick<ControllersState, 'find'>,
  controllerId: string,
  command: (commands: ControllerCommands) => Promise<CommandReceipt>,
  reportError: ReportError,
): Promise<CommandReceipt | null> {
  const { name = '' } = controllers.find(controllerId) ?? {}
  try {
    const receipt = await command(controllers)
    if (receipt.status !== 'confirmed') throw receiptFailure(receipt, receipt.status)
    return receipt
  } catch (failure) {
    if (!isOutdatedWish(failure)) {
      reportError(failure, { fallbackMessage: tx('controllerCloud.noResponse', { name }) })
    }
    return null
  }
}
