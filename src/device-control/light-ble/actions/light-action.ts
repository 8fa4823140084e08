import type { DeviceObservation } from '../../../domain'
import type { BluetoothStripAction, CommandParameters, CommandReceipt } from '../../core'
import type { BeforeWrite, LightStripSessionController } from '../session/light-strip-session-controller'

/** Turns the parameters of a command into operations of the strip's session. */
export type LightAction<Action extends BluetoothStripAction> = (
  run: LightActionRun & { parameters: CommandParameters[Action] },
) => Promise<LightActionOutcome>

export type LightActionRun = {
  session: LightStripSessionController
  deviceId: string
  /**
   * The session calls it directly before each write of the command: what fails earlier may still go by another
   * route. Throws when the command is no longer wanted.
   */
  markWriting: BeforeWrite
  readState(): Promise<DeviceObservation | null>
}

/** What the receipt tells of a command that was carried out. */
export type LightActionOutcome = Pick<CommandReceipt, 'observation' | 'transactionId' | 'result'>
