import type { BluetoothManager, BluetoothState } from '../platform/bluetooth'
import type { BluetoothPermissions } from '../platform/bluetooth-permissions'
import { type BleAccessDecision, decideRuntimeBleAccess } from './access'
import { BleFoundationError } from './ble-error'

// An iPhone knows its radio's state only a moment after the app has started.
const settleWaitMs = 3000

/** Fails unless Bluetooth can be used now. Asks the user for missing permissions. */
export async function assertBluetoothReady({
  manager,
  platform,
  permissions,
}: {
  manager: BluetoothManager
  platform: string
  permissions: BluetoothPermissions
}) {
  const state = await manager.state()
  const managerState = platform === 'ios' && isUnsettled(state) ? await settledState(manager, state) : state
  const error = errorOf(await decideRuntimeBleAccess({ managerState, mayAsk: true }, permissions))
  if (error) throw error
}

/** For a moment: the phone is about to tell whether its radio is on. */
export const isUnsettled = (state: BluetoothState) => state === 'Unknown' || state === 'Resetting'

/** The first settled state, or the last one seen when the wait is over. */
function settledState(manager: BluetoothManager, first: BluetoothState): Promise<BluetoothState> {
  return new Promise((resolve) => {
    let last = first
    const finish = () => {
      clearTimeout(timer)
      subscription.remove()
      resolve(last)
    }
    const timer = setTimeout(finish, settleWaitMs)
    const subscription = manager.watchState((state) => {
      last = state
      if (!isUnsettled(state)) finish()
    })
  })
}

function errorOf(decision: BleAccessDecision): BleFoundationError | null {
  switch (decision.kind) {
    case 'ready':
      return null
    case 'request-permission':
      return new BleFoundationError('ble_permission_denied', false)
    case 'open-settings':
      return new BleFoundationError(
        decision.reason === 'permission-blocked' ? 'ble_permission_blocked' : 'ble_permission_denied',
        false,
      )
    case 'enable-bluetooth':
      return new BleFoundationError('ble_powered_off', true)
    case 'wait-for-state':
      return new BleFoundationError('ble_state_initializing', true)
    case 'unsupported':
      return new BleFoundationError('ble_native_error', false)
  }
}
