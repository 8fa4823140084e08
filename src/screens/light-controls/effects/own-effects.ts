// Over Bluetooth a light tells what it plays. Through the cloud nobody does: whoever shows a light hears here that it got
// an effect of the user's own.

import { callListeners } from '../../../platform/listeners'

type Listener = (lightId: string) => void

const listeners = new Set<Listener>()

/** Gives the function that ends it. */
export function onOwnEffect(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const tellOwnEffect = (lightId: string) => callListeners(listeners, lightId)
