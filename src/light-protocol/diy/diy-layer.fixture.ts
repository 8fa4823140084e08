/*
 * Builds valid programs and layers for the tests, which pass only the fields they care about.
 */
import type { Rgbw8Color } from '../light/colors'
import { createDefaultDiyLayer, type DiyLayer, type DiyLayerProgram } from './diy-layer-program'

/** Ten segments, if not said otherwise. */
export function programOf(layers: DiyLayer[], changes: Partial<DiyLayerProgram> = {}): DiyLayerProgram {
  return {
    schemaVersion: 1,
    id: 'program',
    name: 'Evening',
    segmentCount: 10,
    topologyRevision: 1,
    layers,
    updatedAt: 0,
    ...changes,
  }
}

export function layer(id: string, changes: Partial<DiyLayer> = {}): DiyLayer {
  // Changes are laid over the defaults one level deep: a given `color` or `motion` replaces the
  // whole group.
  return { ...createDefaultDiyLayer(id, 10), ...changes }
}

export const rgbw = (red: number, green: number, blue: number, white = 0): Rgbw8Color => ({
  red,
  green,
  blue,
  white,
})
