/*
 * Plays the phone's side of handing a Wi-Fi password to a device: one task at a time, which ends
 * by its timer or by being cancelled.
 */
import type { EspTouch } from '../platform/esp-touch'

/** A phone on a Wi-Fi, with a device nearby that waits for its password. The device takes any that Wi-Fi allows. */
export function createSimulatedEspTouch({
  ssid = '"Garden"',
  bssid = 'a4:2b:b0:11:22:33',
  answerMs = 2_500,
}: {
  ssid?: string
  bssid?: string
  answerMs?: number
} = {}): EspTouch {
  // Doubles as the sign that a task is running: a second start is refused until it is null again.
  let cancel: (() => void) | null = null

  return {
    isPermitted: async () => true,
    requestPermission: async () => true,
    getCurrentWifiInfo: async () => ({ ssid, bssid }),

    async startProvisioning(password) {
      if (cancel) throw Object.assign(new Error('A task is running'), { code: 'TASK_RUNNING_ERROR' })
      const isCancelled = await new Promise<boolean>((resolve) => {
        const timer = setTimeout(() => resolve(false), answerMs)
        cancel = () => {
          clearTimeout(timer)
          resolve(true)
        }
      })
      // Cleared on both outcomes, or no later task could start.
      cancel = null
      if (isCancelled) return { code: -2, message: 'Cancelled' }
      // Passwords of 1 to 7 characters fail, after the full wait. An empty one passes, as for an
      // open network.
      if (password.length > 0 && password.length < 8) return { code: 0, message: 'No device answered' }
      return { code: 200, deviceIp: '192.168.1.74', deviceBssid: 'd4:c1:38:f0:1b:2f' }
    },

    cancelProvisioning: () => cancel?.(),
  }
}
