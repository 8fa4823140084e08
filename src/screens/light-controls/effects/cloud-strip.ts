// What the cloud knows of one light strip while somebody looks at it.

import { createStore } from 'zustand/vanilla'
import type { PendingStripCommandStatus } from '../../../cloud-control'
import type { DeviceHub } from '../../../device-hub'
import { createAsking } from '../../../platform/ask-again'
import type { StripEffectContext } from './contract'

export type CloudStripState = Pick<StripEffectContext, 'state' | 'error' | 'loading'> & {
  commandStatus: PendingStripCommandStatus
}

type Hub = Pick<DeviceHub, 'queryPendingStripCommand' | 'getLightCloudControlState'>

/** The light takes most commands at once, and nothing else can be played before. */
const commandPauseMs = 1_000

const unread: CloudStripState = { state: null, error: false, loading: true, commandStatus: 'pending' }
const nothingToRead: CloudStripState = { ...unread, loading: false, commandStatus: 'none' }

export function createCloudStrip(hub: () => Hub) {
  const store = createStore<CloudStripState>()(() => unread)
  let question = 0
  let visit: { lightId: string; signal: AbortSignal } | null = null
  const followCommand = () =>
    createAsking(() => visit && askForCommand(visit.lightId, visit.signal), commandPauseMs)
  let openCommand = followCommand()
  const missingState = createAsking(() => visit && readState(visit.lightId, visit.signal))

  function stopAsking() {
    openCommand.end()
    missingState.end()
  }

  /** Asked again until the light takes the next command. */
  async function askForCommand(lightId: string, signal: AbortSignal): Promise<PendingStripCommandStatus> {
    question += 1
    const own = question
    const answer = hub().queryPendingStripCommand(lightId)
    const commandStatus = await answer.catch(() => 'ambiguous' as const)
    if (own === question && !signal.aborted) {
      store.setState({ commandStatus })
      if (isCommandSettled(commandStatus)) {
        openCommand.end()
        // The next command is another question, and begins with a short pause.
        openCommand = followCommand()
      } else {
        openCommand.begin()
      }
    }
    return answer
  }

  async function readState(lightId: string, signal: AbortSignal) {
    const state = await hub()
      .getLightCloudControlState(lightId)
      .catch(() => null)
    if (signal.aborted) return
    store.setState({ state, error: state === null, loading: false })
    if (state === null) missingState.begin()
    else missingState.end()
  }

  return {
    store,

    /** Forgets what was read before. Nothing changes any more once the signal has fired. */
    open(lightId: string, isBound: boolean, signal: AbortSignal) {
      stopAsking()
      if (!isBound || signal.aborted) {
        store.setState(nothingToRead)
        return
      }
      store.setState(unread)
      visit = { lightId, signal }
      signal.addEventListener('abort', () => visit?.signal === signal && stopAsking())
      askForCommand(lightId, signal).catch(() => {})
      void readState(lightId, signal)
    },

    queryCommand: async (lightId: string, signal: AbortSignal) =>
      signal.aborted ? undefined : askForCommand(lightId, signal),
  }
}

/** Anything else may still be carried out. */
export const isCommandSettled = (status: PendingStripCommandStatus) =>
  status === 'none' || status === 'executed' || status === 'failed'
