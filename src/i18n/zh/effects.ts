/*
 * Supplies the Chinese names of five light effects, keyed by effect.
 */
import type { Catalog } from '../message-key'

export const effects: Catalog['effects'] = {
  static: '常亮',
  breathe: '呼吸',
  gradient: '渐变',
  flow: '流水',
  chase: '追逐',
}
