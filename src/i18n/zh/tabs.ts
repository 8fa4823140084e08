/*
 * Supplies the Chinese labels for five tabs, keyed by tab.
 */
import type { Catalog } from '../message-key'

export const tabs: Catalog['tabs'] = {
  devices: '设备',
  scenes: '场景',
  automation: '自动化',
  me: '我的',
  home: '首页',
}
