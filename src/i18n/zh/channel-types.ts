/*
 * Chinese names for what a channel can control.
 */
import type { Catalog } from '../message-key'

export const channelTypes: Catalog['channelTypes'] = {
  fountain: '喷泉',
  irrigation: '灌溉',
  gate: '庭院门',
  garage: '车库门',
  valve: '电磁阀',
  other: '其他',
}
