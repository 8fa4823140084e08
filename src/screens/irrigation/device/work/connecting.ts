// The way to the controller. The app tries once by itself each time the screen comes into view, or Bluetooth is switched on
// meanwhile, whatever comes of it; after that it is the user who asks.

import { recordErrorDiagnostic } from '../../../../cloud'
import { tx } from '../../../../i18n'
import {
  claimBleConnectionFailureNotice,
  logBleConnectionFailure,
  resetBleConnectionFailureNotices,
} from '../../../../state/connection-failure-notices'
import { friendlyError, isPinRequired } from '../../tidro'
import type { DeviceWork } from './context'

const failureNoticeMs = 6000

export function createConnecting(work: DeviceWork) {
  const { deviceId, get, set } = work
  const scope = `irrigation-controller:${deviceId}`
  let hasTried = false

  async function connect(trigger: 'automatic' | 'manual', pin?: string) {
    if (!get().device || get().connecting) return
    set({ connecting: true, refusedPin: false })
    try {
      await work.hub().connectDevice(deviceId, pin)
      if (!work.hub().getTidroSession(deviceId)) throw new Error('tidro_session_not_available')
      set({ asksForPin: false })
      resetBleConnectionFailureNotices(scope)
      if (trigger === 'manual') work.notify(tx('tidro.bleDeviceConnected'))
    } catch (error) {
      logBleConnectionFailure('irrigation-controller', trigger, error)
      if (isPinRequired(error)) {
        // Whoever comes back to this page is asked by its next try.
        if (!get().isFocused) return
        set({ asksForPin: true, refusedPin: pin !== undefined })
        // The sheet itself calls a wrong one wrong.
        if (pin === undefined) work.advise('tidro.enterPin')
      } else if (claimBleConnectionFailureNotice(error, trigger, scope)) {
        recordErrorDiagnostic(error)
        work.notify(friendlyError(error), {
          variant: 'error',
          durationMs: failureNoticeMs,
          action: { label: tx('common.retry'), onPress: () => void connect('manual') },
        })
      }
    } finally {
      set({ connecting: false })
    }
  }

  /** Called with every change: does something once for each time that the screen is in view. */
  function tryOnce(isFocused: boolean) {
    const { device, connected, connecting, asksForPin } = get()
    // Another page may be in front by now, or have got the PIN.
    if (asksForPin && (connected || !isFocused)) set({ asksForPin: false })
    // A link that is lost in view is the user's to restore.
    if (!isFocused || connected) hasTried = isFocused
    else if (!hasTried && device && !connecting) {
      hasTried = true
      void connect('automatic')
    }
  }

  return {
    onConnect: (pin?: string) => connect('manual', pin),
    onClosePinSheet: () => set({ asksForPin: false }),
    tryOnce,
    tryAgain() {
      hasTried = false
      tryOnce(get().isFocused)
    },
  }
}
