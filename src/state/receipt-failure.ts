// Why a command didn't take effect, as an error that finds its words.

import { userErrorCode } from '../cloud'
import type { CommandReceipt } from '../device-control'

type Outcome = Pick<CommandReceipt, 'status' | 'errorCode' | 'errorMessage'>

/** Where no way to the device was open, the message is the code that tells why; else the code says more than the message. */
export function receiptFailure({ errorCode, errorMessage }: Outcome, untold: string): Error {
  const failure = new Error(errorMessage || errorCode || untold)
  const code = userErrorCode(failure) ?? errorCode
  return Object.assign(failure, code && { code })
}

/** `untold` is what the error says when the receipt gives no reason. */
export function demandConfirmed(receipt: Outcome, untold: string): void {
  if (receipt.status !== 'confirmed') throw receiptFailure(receipt, untold)
}
