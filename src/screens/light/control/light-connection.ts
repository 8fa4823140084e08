// Keeps a light in reach while its screen is in front: over Bluetooth with one attempt of its own, or as many as it takes
// to get a lost link back, and through the cloud where that is the only way.

import { recordErrorDiagnostic } from '../../../cloud'
import { isOutdatedWish } from '../../../device-hub'
import { type MessageKey, tx } from '../../../i18n'
import { appState } from '../../../platform/app-state'
import { createAsking } from '../../../platform/ask-again'
import { wait } from '../../../platform/wait'
import {
  type ConnectionTrigger,
  claimBleConnectionFailureNotice,
  logBleConnectionFailure,
  resetBleConnectionFailureNotices,
} from '../../../state/connection-failure-notices'
import { isSilence } from '../../../state/silent-strip'
import { type LightAutoConnectOptions, scheduleLightAutoConnect } from '../auto-connect'
import { humanError } from './human-error'
import type { LightDesk } from './light-desk'
import type { LightReports } from './light-reports'

const initIncomplete: MessageKey = 'light.initIncomplete'

/** Most links are lost for a moment only. */
const firstPauseMs = 1_000

const latePausesMs = [0, 3_000, 10_000]

export function createLightConnection(
  desk: LightDesk,
  reports: LightReports,
  schedule?: LightAutoConnectOptions,
) {
  const { get, lightId, hub } = desk
  const noticeScope = `light-strip:${lightId}`
  let isFocused = false
  let hasTried = false
  let cancelAttempt: (() => void) | null = null
  let ownAttempt: Promise<void> | null = null
  let wasConnected = false
  const lost = createAsking(connectByItself, firstPauseMs)
  /** What the cloud was last asked for; null to ask again. */
  let asked: { detail: boolean; state: boolean } = { detail: false, state: false }
  let cloudTurn = 0
  let isDetailUnread = false
  const missing = createAsking(readMissing)
  let wasBluetoothOff = false
  let stopFollowingApp = () => {}

  async function connectLight(trigger: ConnectionTrigger) {
    const isStillHere = desk.keepWatch()
    if (trigger === 'manual') desk.set({ isRetrying: true })
    try {
      await hub.getState().connectDevice(lightId)
      if (!isStillHere()) return
      desk.refresh()
      const snapshot = hub.getState().getLightSession(lightId)?.snapshot
      if (!snapshot) throw new Error(tx(initIncomplete))
      reports.takeSnapshot(snapshot)
      desk.set({ unreached: null })
      resetBleConnectionFailureNotices(noticeScope)
    } catch (error) {
      if (!isStillHere()) return
      if (isOutdatedWish(error)) {
        // The app was hidden meanwhile.
        hasTried = false
        return
      }
      const { device, isOnline } = get().light
      const name = device?.displayName ?? ''
      const unreached = isSilence(error) ? tx('light.notFoundNearby', { name }) : humanError(error)
      desk.set({ unreached })
      logBleConnectionFailure('light-strip', trigger, error)
      // Else the page says it, for as long as it's so.
      if (!isOnline) return
      if (!claimBleConnectionFailureNotice(error, trigger, noticeScope)) return
      recordErrorDiagnostic(error)
      const retry = { label: tx('common.retry'), onPress: () => void connectLight('manual') }
      desk.notify(unreached, { variant: 'error', durationMs: 6000, action: retry })
    } finally {
      if (trigger === 'manual') desk.set({ isRetrying: false })
    }
  }

  function connectByItself(): Promise<void> {
    ownAttempt ??= connectLight('automatic').finally(() => {
      ownAttempt = null
    })
    return ownAttempt
  }

  /**
   * Once for each time that the screen comes to the front, or that Bluetooth is switched on before it. A light that was
   * connected is missed: it's tried until it is back, as long as somebody looks.
   */
  function considerConnecting() {
    const { isBluetoothOff } = hub.getState()
    if (wasBluetoothOff && !isBluetoothOff) hasTried = false
    wasBluetoothOff = isBluetoothOff
    const { device, isReady } = get().light
    if (isReady) hasTried = wasConnected = true
    const isMissing = isFocused && device !== null && !isReady
    const isWanted = isMissing && !hasTried
    if (isWanted && !cancelAttempt) {
      cancelAttempt = scheduleLightAutoConnect(() => {
        cancelAttempt = null
        hasTried = true
        void connectByItself()
        considerConnecting()
      }, schedule)
    } else if (!isWanted) {
      cancelAttempt?.()
      cancelAttempt = null
    }

    if (isMissing && hasTried && wasConnected) lost.begin()
    else lost.end()
  }

  function considerCloud() {
    const { isBound, isOnline, isReady } = get().light
    if (!isBound) asked.detail = false
    else if (isFocused && !asked.detail) {
      asked.detail = true
      void readDetail()
    }

    if (!isOnline || isReady) {
      asked.state = false
      cloudTurn += 1
      if (get().isAskingCloud || get().cloudFailure) desk.set({ isAskingCloud: false, cloudFailure: null })
      if (get().cloudState) desk.setCloudState(null)
    } else if (isFocused && !asked.state) {
      asked.state = true
      desk.set({ isAskingCloud: true })
      if (get().cloudState) desk.setCloudState(null)
      void readCloudState(true)
    }
    followMissing()
  }

  async function readDetail() {
    isDetailUnread = await hub
      .getState()
      .refreshCloudDeviceDetail(lightId)
      .then(
        () => false,
        () => true,
      )
    followMissing()
  }

  /** What the cloud couldn't tell is asked again, without a word, for as long as the screen is in front. */
  function followMissing() {
    if (isFocused && (isDetailUnread || get().cloudFailure !== null)) missing.begin()
    else missing.end()
  }

  async function readMissing() {
    await Promise.all([isDetailUnread && readDetail(), get().cloudFailure !== null && readCloudState(true)])
  }

  /** What the cloud tells of the light itself lags behind a command that has just been sent. */
  async function readCloudState(tellsLight: boolean) {
    cloudTurn += 1
    const turn = cloudTurn
    let cloudFailure: string | null = null
    reports.awaitCloudReport()
    const state = await hub
      .getState()
      .getLightCloudControlState(lightId)
      .catch((error) => {
        if (get().cloudFailure === null) recordErrorDiagnostic(error)
        cloudFailure = humanError(error)
        return null
      })
    if (turn !== cloudTurn) return
    desk.set({ isAskingCloud: false, cloudFailure })
    // Whoever follows the state also looks at the light as it is by now.
    if (state && tellsLight) reports.takeCloudReport(state)
    desk.setCloudState(state)
    followMissing()
  }

  /** Over Bluetooth the light tells by itself. */
  async function readAgain() {
    if (asked.state) await readCloudState(true)
  }

  /** After an answer that got lost. The light may obey late. */
  async function readForAWhile() {
    for (const pause of latePausesMs) {
      await wait(pause)
      if (!get().light.isBusy) await readAgain()
    }
  }

  return {
    connectLight,
    readForAWhile,
    /** After anything that decides how the light is reached. */
    consider() {
      considerConnecting()
      considerCloud()
    },
    askCloudAgain() {
      asked = { detail: false, state: false }
      considerCloud()
      // The strip may be near by now.
      hasTried = false
      considerConnecting()
    },
    /** What can be stopped has changed. */
    async afterCloudShow() {
      if (asked.state) await readCloudState(false)
    },
    focus() {
      isFocused = true
      stopFollowingApp = appState.subscribe((phase) => {
        if (phase !== 'active') return
        considerConnecting()
        void readAgain()
      })
      considerConnecting()
      considerCloud()
    },
    blur() {
      isFocused = false
      stopFollowingApp()
      hasTried = false
      asked = { detail: false, state: false }
      cloudTurn += 1
      followMissing()
      considerConnecting()
    },
  }
}
