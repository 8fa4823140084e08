import { BleFoundationError } from './ble-error'

/** Also how long the phone may take to discover what a device offers. */
export const OPERATION_TIMEOUT_MS = 8000

/** The work goes on after its time is up, but its outcome no longer counts. */
export function withTimeout<T>(
  work: Promise<T>,
  timeoutMs: number,
  { code = 'ble_operation_timeout', onTimeout }: { code?: string; onTimeout?: () => void } = {},
): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(
      () => {
        onTimeout?.()
        reject(new BleFoundationError(code, true))
      },
      Math.max(1, timeoutMs),
    )
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
