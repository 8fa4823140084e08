/*
 * Supplies the Chinese texts for watering by hand: choosing zones, opening and closing them,
 * remaining time and manual duration. Named variants such as openName put the zone's name into the
 * label.
 */
import type { Catalog } from '../../message-key'

export const control: Catalog['tidro']['control'] = {
  manualTitle: '手动灌溉 · {{count}} 个分区',
  selectAll: '全选',
  noZonesTitle: '没有可控制的分区',
  noZonesBody: '请在“分区”页重新启用分区。',
  openSelected: '开启所选分区',
  closeSelected: '停止浇水',
  selectSite: '选择{{name}}',
  commandBusy: '指令执行中',
  masterFollow: '主阀 · 随灌溉分区开关',
  irrigating: '正在浇水 · 剩余 {{remaining}}',
  zoneClosed: '分区 {{n}} · 已关闭',
  open: '开',
  close: '关',
  remainingTotal: '剩余 {{remaining}} / 共 {{total}}',
  manualDuration: '手动时长',
  manualDurationA11y: '{{name}}的手动时长',
  openName: '开启{{name}}',
  closeName: '关闭{{name}}',
  openZone: '开启分区',
  closeZone: '关闭分区',
}
