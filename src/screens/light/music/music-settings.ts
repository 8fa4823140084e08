// Every change is stored and sent at once. One command is under way at a time; of what changes meanwhile the light gets
// the last state.

import { createStore } from 'zustand/vanilla'
import type { LightMusicCommand } from '../../../device-control'
import type { DeviceHub } from '../../../device-hub'
import { tx } from '../../../i18n'
import { appState } from '../../../platform/app-state'
import { demandConfirmed } from '../../../state/receipt-failure'
import type { KeepWatch } from '../../still-here'
import {
  askForMusic,
  type LightMusicConfig,
  musicConfigForDevice,
  returnToPlayedMusic,
  saveMusicConfig,
} from '../music-config'

type Dependencies = {
  lightId: string
  hub: Pick<DeviceHub, 'execute' | 'getLightSession'>
  keepWatch: KeepWatch
  reportFailure(error: unknown): void
}

/** Shorter waits aren't worth showing: the screen would only flicker. */
const noticeableMs = 300

export function createMusicSettings({ lightId, hub, keepWatch, reportFailure }: Dependencies) {
  const store = createStore(() => ({
    config: musicConfigForDevice(lightId),
    /** The light takes its time. */
    isBusy: false,
  }))
  const { getState: get, setState: set } = store
  let isSending = false
  let hasChanged = false

  const configure = (parameters: LightMusicCommand) =>
    hub.execute({ deviceId: lightId }, 'light.music.configure', parameters)

  /** The phone listens for the light's own page alone: without it the light hears for itself. */
  function heardBy(): LightMusicConfig['inputSource'] {
    const music = hub.getLightSession(lightId)?.snapshot?.musicState
    return music?.active ? music.config.inputSource : 'device'
  }

  async function send(config: LightMusicConfig) {
    const inputSource = heardBy()
    // The phone listens no more, and the light is on its way back to what it showed before.
    if (inputSource === 'phone' && appState.current() !== 'active') return
    const isStillHere = keepWatch()
    try {
      const receipt = await askForMusic(lightId, { ...config, inputSource }, configure)
      demandConfirmed(receipt, tx('light.music.unconfirmed'))
    } catch (error) {
      if (config === get().config) set({ config: returnToPlayedMusic(lightId) })
      if (isStillHere()) reportFailure(error)
    }
  }

  async function sendNewest() {
    isSending = true
    const busyTimer = setTimeout(() => set({ isBusy: true }), noticeableMs)
    while (hasChanged) {
      hasChanged = false
      await send(get().config)
    }
    clearTimeout(busyTimer)
    isSending = false
    set({ isBusy: false })
  }

  return {
    store,
    /** Where the light doesn't take it, music that plays goes on as it was, and other settings wait for the next start. */
    change(change: Partial<LightMusicConfig>) {
      const config = { ...get().config, ...change }
      set({ config })
      saveMusicConfig(lightId, config)
      hasChanged = true
      if (!isSending) void sendNewest()
    },
  }
}
