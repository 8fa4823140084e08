// Every change is stored and sent at once. One command is under way at a time; of what changes meanwhile the light gets
// the last state.

import { createStore } from 'zustand/vanilla'
import type { DeviceHub } from '../../../device-hub'
import { tx } from '../../../i18n'
import { demandConfirmed } from '../../../state/receipt-failure'
import type { KeepWatch } from '../../still-here'
import {
  type LightMusicConfig,
  musicCommandParameters,
  musicConfigForDevice,
  saveMusicConfig,
} from '../music-config'

type Dependencies = {
  lightId: string
  execute: DeviceHub['execute']
  keepWatch: KeepWatch
  reportFailure(error: unknown): void
}

/** Shorter waits aren't worth showing: the screen would only flicker. */
const noticeableMs = 300

export function createMusicSettings({ lightId, execute, keepWatch, reportFailure }: Dependencies) {
  const store = createStore(() => ({
    config: musicConfigForDevice(lightId),
    /** The light takes its time. */
    isBusy: false,
  }))
  const { getState: get, setState: set } = store
  let isSending = false

  async function send(config: LightMusicConfig) {
    const isStillHere = keepWatch()
    const parameters = musicCommandParameters(config, true)
    try {
      const receipt = await execute({ deviceId: lightId }, 'light.music.configure', parameters)
      demandConfirmed(receipt, tx('light.music.unconfirmed'))
    } catch (error) {
      if (isStillHere()) reportFailure(error)
    }
  }

  async function sendNewest() {
    isSending = true
    const busyTimer = setTimeout(() => set({ isBusy: true }), noticeableMs)
    let sent: LightMusicConfig | null = null
    while (sent !== get().config) {
      sent = get().config
      await send(sent)
    }
    clearTimeout(busyTimer)
    isSending = false
    set({ isBusy: false })
  }

  return {
    store,
    /** Kept also when the light doesn't take it. */
    change(change: Partial<LightMusicConfig>) {
      const config = { ...get().config, ...change }
      set({ config })
      saveMusicConfig(lightId, config)
      if (!isSending) void sendNewest()
    },
  }
}
