/*
 * Supplies the Chinese texts for the combined results of scenes and groups in one garden.
 */
import type { Catalog } from '../message-key'

export const executionUpdates: Catalog['executionUpdates'] = {
  title: '执行状态',
  open: '查看执行状态',
  scope: '此庭院的场景和分组执行结果',
  refreshUnchanged_one: '{{count}} 项操作暂无新结果，仍显示原有状态。',
  refreshUnchanged: '{{count}} 项操作暂无新结果，仍显示原有状态。',
  confirmed: '执行已确认',
}
