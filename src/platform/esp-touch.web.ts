import type { EspTouch } from './esp-touch'

export type * from './esp-touch'

export let espTouch: EspTouch | null = null

/** Puts a simulated one in place. */
export function installEspTouch(simulated: EspTouch | null) {
  espTouch = simulated
}
