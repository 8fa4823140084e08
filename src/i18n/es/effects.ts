/*
 * Spanish names for the light effects, in wording that the scene names also reuse.
 */
import type { Catalog } from '../message-key'

export const effects: Catalog['effects'] = {
  static: 'Fijo',
  breathe: 'Respiración',
  gradient: 'Degradado',
  flow: 'Flujo',
  chase: 'Persecución',
}
