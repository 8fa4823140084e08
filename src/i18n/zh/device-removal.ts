/*
 * Supplies the Chinese texts for deleting a device: a warning that removing the cloud binding does
 * not clear schedules stored on the device, counts of what still refers to it, confirmation by
 * typed name, and a reason per blocker.
 */
import type { Catalog } from '../message-key'

export const deviceRemoval: Catalog['deviceRemoval'] = {
  title: '删除设备',
  warning:
    '删除云端绑定不会清空设备原有定时、场景或关闭输出。离线设备仍可能执行原有计划，请先实际断开或移除设备。',
  uses: '绑定 {{bindings}} · 子设备 {{children}} · 定时 {{schedules}}',
  references: '分组引用 {{groups}} · 场景引用 {{scenes}}',
  unfinished: '未完成命令 {{commands}} · 未完成流程 {{processes}}',
  typeName: '输入设备名称“{{name}}”确认',
  isDisconnected: '我已实际断开或移除设备',
  blockers: {
    child_devices: '暂时无法删除带有灯具的控制器',
    scene_references: '请先解除场景引用',
    group_references: '请先解除分组引用',
    commands_unresolved: '有未完成的设备命令，请稍后重新读取',
    lifecycle_unresolved: '有未完成的设备流程，请稍后重新读取',
    binding_ambiguous: '设备绑定状态异常，请重新读取',
  },
  readAgain: '重新读取关联',
  reading: '正在读取或处理…',
  confirm: '确认删除',
  deleting: '正在删除…',
  failed: '设备操作失败，请稍后重试',
}
