/*
 * Chinese names for garden areas, with ready-made ones under `presets`.
 */
import type { Catalog } from '../message-key'

export const areas: Catalog['areas'] = {
  all: '全部',
  unassigned: '未分配',
  presets: {
    front: '前院',
    back: '后院',
    patio: '露台',
    pool: '泳池',
    garage: '车库',
    garden: '花园',
  },
}
