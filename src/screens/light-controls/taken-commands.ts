// Over Bluetooth a light tells what it has taken. Through the cloud nobody does: whoever shows the light hears it here, also
// what was overtaken by something newer, and what an earlier visit had still on its way.

import type { CloudStripAction, Command } from '../../device-control'
import { callListeners } from '../../platform/listeners'

type TakenCommand = Command<CloudStripAction>
type Listener = (lightId: string, command: TakenCommand) => void

const listeners = new Set<Listener>()

/** Gives the function that ends it. */
export function onTakenCommand(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** To be called with each command that the light has confirmed through the cloud. */
export const tellTakenCommand = (lightId: string, command: TakenCommand) =>
  callListeners(listeners, lightId, command)
