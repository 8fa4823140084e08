/*
 * Supplies the Chinese texts for group execution results; both refreshUnchanged forms read alike,
 * since the Chinese wording does not change with the count.
 */
import type { Catalog } from '../message-key'

export const groupExecution: Catalog['groupExecution'] = {
  title: '分组执行状态',
  open: '查看分组执行状态',
  scope: '此庭院的分组执行结果',
  groupAttention: '{{count}} 个分组需要查看',
  groupPending: '等待 {{count}} 个分组',
  refreshUnchanged_one: '{{count}} 个分组暂无新结果，仍显示原有状态。',
  refreshUnchanged: '{{count}} 个分组暂无新结果，仍显示原有状态。',
  confirmed: '分组执行已确认',
  succeeded: '分组内的设备均已执行',
  incomplete: '部分动作未完成，请查看执行状态。',
}
