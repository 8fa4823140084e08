import { within } from '../../platform/wait'
import { BleFoundationError } from '../ble-error'

/** Also how long the phone may take to discover what a device offers. */
export const OPERATION_TIMEOUT_MS = 8000

export const withTimeout = <Result>(
  work: Promise<Result>,
  timeoutMs: number,
  { code = 'ble_operation_timeout', onTimeout }: { code?: string; onTimeout?: () => void } = {},
): Promise<Result> =>
  within(Math.max(1, timeoutMs), work, () => {
    onTimeout?.()
    return new BleFoundationError(code, true)
  })
