import type { BleDebugFailure } from '../../ble/trace'

/** Adding a device over Bluetooth failed. The message is the code of what ended it. */
export class DeviceOnboardingError extends Error {
  override readonly name = 'DeviceOnboardingError'
  readonly code: string
  readonly bleDebugFailure: BleDebugFailure | null

  constructor(code: string, bleDebugFailure: BleDebugFailure | null = null) {
    super(code)
    this.code = code
    this.bleDebugFailure = bleDebugFailure
  }
}
