import type { LightOta } from './light-ota'

export type * from './light-ota'

export let lightOta: LightOta | null = null

/** Puts a simulated transfer in place. */
export function installLightOta(simulated: LightOta | null) {
  lightOta = simulated
}
