/*
 * Supplies the Chinese texts for the program list: where a program stands between draft and
 * device, reading and syncing, conflicts, and the wording of its repeat days.
 */
import type { Catalog } from '../../message-key'

export const programs: Catalog['tidro']['programs'] = {
  title: '设备灌溉程序',
  noStartTimes: '未设置开始时间',
  onDevice: '已在设备上',
  pending: '待同步',
  local: '本地程序',
  readTitle: '从设备读取程序？',
  readBody: '设备上的程序会替换对应的本地草稿。要保留未同步的更改，请先保存备份。',
  conflictTitle: '程序存在冲突',
  conflictBody: '打开同步预览，查看冲突的日期、分区和时间。',
  readOnlyBody: '访客可以查看程序和预览，但不能切换、编辑或同步。',
  syncing: '正在同步',
  previewSync: '预览并同步',
  saveBackup: '保存备份',
  everyDay: '每天',
  weekly: '每{{days}}',
  noneSelected: '未选择',
  everyNDays: '每 {{count}} 天',
  evenCalendarDays: '双数日',
  oddCalendarDays: '单数日',
  noZones: '未选择分区',
}
