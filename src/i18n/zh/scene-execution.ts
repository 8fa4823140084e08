/*
 * Supplies the Chinese texts for scene execution results, counted by devices, scenes or actions;
 * the status texts keep "waiting to run", "waiting for confirmation" and "not fully executed"
 * apart.
 */
import type { Catalog } from '../message-key'

export const sceneExecution: Catalog['sceneExecution'] = {
  title: '场景执行状态',
  open: '查看场景执行状态',
  attention: '{{count}} 台设备需要查看',
  pending: '等待 {{count}} 台设备',
  sceneAttention: '{{count}} 个场景需要查看',
  scope: '此庭院的执行结果',
  refreshing: '正在刷新…',
  unavailable: '暂无结果',
  allRelated: '查看全部 {{count}} 个动作',
  collapse: '收起',
  refreshUnchanged_one: '{{count}} 个场景暂无新结果，仍显示原有状态。',
  refreshUnchanged: '{{count}} 个场景暂无新结果，仍显示原有状态。',
  confirmed: '场景执行已确认',
  status: {
    pending: '等待执行',
    ambiguous: '等待确认',
    failed: '未完全执行',
  },
}
