import { type BleNativeDebugDetails, bleNativeDebugDetails } from './ble-error'
import type { DiagnosticEventInput, LocalDeviceDiagnostics } from './diagnostics'
import { normalizeBleId } from './peripheral-id'
import type { BleSession } from './sessions/session'
import type { BleSessionState } from './sessions/session-state'

/** The last failure of a peripheral, kept for error reports. */
export type BleDebugFailure = {
  eventName: string
  phase: BleSessionState
  operation: string | null
  error: BleNativeDebugDetails
}

export type BleDebugLogger = (eventName: string, data: Readonly<Record<string, unknown>>) => void

type BleEvent = Omit<DiagnosticEventInput, 'category'> & { category?: DiagnosticEventInput['category'] }

/** What the central tells of its work. Telling never disturbs the work. */
export class BleTrace {
  readonly #diagnostics: Pick<LocalDeviceDiagnostics, 'record'>
  readonly #debugLogger: BleDebugLogger
  readonly #deviceRefs = new Map<string, string>()
  readonly #failures = new Map<string, BleDebugFailure>()

  constructor(diagnostics: Pick<LocalDeviceDiagnostics, 'record'>, debugLogger: BleDebugLogger) {
    this.#diagnostics = diagnostics
    this.#debugLogger = debugLogger
  }

  record(event: BleEvent) {
    try {
      this.#diagnostics.record({ category: 'ble', ...event })
    } catch {
      // The log is a help, not a part of the work.
    }
  }

  /** The name under which the log knows a device, whose id it must not hold. */
  deviceRef(peripheralId: string): string {
    const id = normalizeBleId(peripheralId)
    const deviceRef = this.#deviceRefs.get(id) ?? `device-${this.#deviceRefs.size + 1}`
    this.#deviceRefs.set(id, deviceRef)
    return deviceRef
  }

  /** Keeps a failure in place of an earlier one, or only where there is none. */
  keepFailure(
    eventName: string,
    session: BleSession,
    failure: unknown,
    { operation = null, replace = true }: { operation?: string | null; replace?: boolean } = {},
  ) {
    const id = normalizeBleId(session.peripheralId)
    const phase = session.state
    const error = bleNativeDebugDetails(failure)
    if (replace || !this.#failures.has(id)) this.#failures.set(id, { eventName, phase, operation, error })
    try {
      this.#debugLogger(eventName, {
        deviceRef: this.deviceRef(id),
        driverId: session.driver.id,
        phase,
        ...(operation !== null && { operation }),
        ...error,
      })
    } catch {
      // As with the log.
    }
  }

  takeFailure(peripheralId: string): BleDebugFailure | null {
    const id = normalizeBleId(peripheralId)
    const failure = this.#failures.get(id) ?? null
    this.#failures.delete(id)
    return failure
  }
}
