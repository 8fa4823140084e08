// What the cloud knows of one light strip while somebody looks at it.

import { createStore } from 'zustand/vanilla'
import type { PendingStripCommandStatus } from '../../../cloud-control'
import type { DeviceHub } from '../../../device-hub'
import { wait } from '../../../platform/wait'
import type { StripEffectContext } from './contract'

export type CloudStripState = Pick<StripEffectContext, 'state' | 'error' | 'loading'> & {
  commandStatus: PendingStripCommandStatus
}

type Hub = Pick<DeviceHub, 'queryPendingStripCommand' | 'getLightCloudControlState'>

const askAgainMs = 3_000

const unread: CloudStripState = { state: null, error: false, loading: true, commandStatus: 'pending' }
const nothingToRead: CloudStripState = { ...unread, loading: false, commandStatus: 'none' }

export function createCloudStrip(hub: () => Hub) {
  const store = createStore<CloudStripState>()(() => unread)
  let question = 0

  /** Asks again until the light takes the next command, which is a matter of seconds. */
  async function askForCommand(lightId: string, signal: AbortSignal): Promise<PendingStripCommandStatus> {
    question += 1
    const own = question
    const isWanted = () => own === question && !signal.aborted
    const answer = hub().queryPendingStripCommand(lightId)
    const commandStatus = await answer.catch(() => 'ambiguous' as const)
    if (isWanted()) {
      store.setState({ commandStatus })
      if (!isCommandSettled(commandStatus)) void askLater(isWanted, lightId, signal)
    }
    return answer
  }

  async function askLater(isWanted: () => boolean, lightId: string, signal: AbortSignal) {
    await wait(askAgainMs)
    if (isWanted()) await askForCommand(lightId, signal).catch(() => {})
  }

  async function readState(lightId: string, signal: AbortSignal) {
    const state = await hub()
      .getLightCloudControlState(lightId)
      .catch(() => null)
    if (!signal.aborted) store.setState({ state, error: state === null, loading: false })
  }

  return {
    store,

    /** Forgets what was read before. Nothing changes any more once the signal has fired. */
    open(lightId: string, isBound: boolean, signal: AbortSignal) {
      if (!isBound || signal.aborted) {
        store.setState(nothingToRead)
        return
      }
      store.setState(unread)
      askForCommand(lightId, signal).catch(() => {})
      void readState(lightId, signal)
    },
    readState,

    queryCommand: async (lightId: string, signal: AbortSignal) =>
      signal.aborted ? undefined : askForCommand(lightId, signal),
  }
}

/** Anything else may still be carried out. */
export const isCommandSettled = (status: PendingStripCommandStatus) =>
  status === 'none' || status === 'executed' || status === 'failed'
