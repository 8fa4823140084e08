// What the cloud knows of one light strip while somebody looks at it.

import { createStore } from 'zustand/vanilla'
import type { PendingStripCommandStatus } from '../../../cloud-control'
import type { DeviceHub } from '../../../device-hub'
import type { StripEffectContext } from './contract'

export type CloudStripState = Pick<StripEffectContext, 'state' | 'error' | 'loading'> & {
  commandStatus: PendingStripCommandStatus
}

type Hub = Pick<DeviceHub, 'queryPendingStripCommand' | 'getLightCloudControlState'>

const unread: CloudStripState = { state: null, error: false, loading: true, commandStatus: 'pending' }
const nothingToRead: CloudStripState = { ...unread, loading: false, commandStatus: 'none' }

export function createCloudStrip(hub: () => Hub) {
  const store = createStore<CloudStripState>()(() => unread)

  return {
    store,

    /** Forgets what was read before. Nothing changes any more once the signal has fired. */
    open(lightId: string, isBound: boolean, signal: AbortSignal) {
      if (!isBound || signal.aborted) {
        store.setState(nothingToRead)
        return
      }
      const keep = (changes: Partial<CloudStripState>) => {
        if (!signal.aborted) store.setState(changes)
      }
      store.setState(unread)
      hub()
        .queryPendingStripCommand(lightId)
        .then(
          (commandStatus) => keep({ commandStatus }),
          () => keep({ commandStatus: 'ambiguous' }),
        )
      hub()
        .getLightCloudControlState(lightId)
        .then(
          (state) => keep({ state, error: state === null, loading: false }),
          () => keep({ error: true, loading: false }),
        )
    },

    async queryCommand(lightId: string, signal: AbortSignal) {
      if (signal.aborted) return
      const commandStatus = await hub().queryPendingStripCommand(lightId)
      if (!signal.aborted) store.setState({ commandStatus })
      return commandStatus
    },
  }
}

/** Anything else may still be carried out. */
export const isCommandSettled = (status: PendingStripCommandStatus) =>
  status === 'none' || status === 'executed' || status === 'failed'
