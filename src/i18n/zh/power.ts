/*
 * Supplies the Chinese texts for power states and switching, including mixed and unknown states.
 */
import type { Catalog } from '../message-key'

export const power: Catalog['power'] = {
  on: '已开启',
  off: '已关闭',
  mixed: '部分开启',
  unknown: '状态未知',
  allOn: '全部开启',
  allOff: '全部关闭',
  turnOn: '开启',
  turnOff: '关闭',
  turnOnNamed: '{{name}}，开启',
  turnOffNamed: '{{name}}，关闭',
}
