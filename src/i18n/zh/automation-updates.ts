/*
 * Chinese texts about bringing timers up to date on the devices, with retries for those that
 * failed.
 */
import type { Catalog } from '../message-key'

/**
 * `batchResult` counts submitted devices, not finished ones: each still has to confirm. Chinese
 * needs no `_one` forms for the counts.
 */
export const automationUpdates: Catalog['automationUpdates'] = {
  title: '定时同步',
  needsAttention: '{{count}} 台设备需要处理',
  updating: '{{count}} 台设备正在同步',
  upToDate: '所有设备均已同步',
  view: '查看',
  scope: '重试会重新同步该设备上的所有定时。',
  refresh: '刷新状态',
  processing: '正在处理…',
  openDevice: '查看设备',
  openDeviceNamed: '查看设备：{{name}}',
  actionNamed: '{{name}}：{{action}}',
  related: '相关定时：{{names}}',
  allRelated: '查看全部 {{count}} 个定时',
  collapse: '收起相关定时',
  submitting: '正在提交…',
  retryFailed: '重试失败的设备（{{count}}）',
  batchResult: '已提交 {{submitted}} 台，{{failed}} 台未完成，仍需设备确认。',
  cardStatus: '设备尚未确认更改',
  cardStatusNamed: '{{name}}，查看定时同步状态',
}
