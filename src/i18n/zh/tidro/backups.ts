/*
 * Supplies the Chinese texts for listing and importing program backups. They tell the user that an
 * import replaces the local drafts A–D and writes nothing to the device, and that guests may look
 * but not import.
 */
import type { Catalog } from '../../message-key'

export const backups: Catalog['tidro']['backups'] = {
  readFailed: '程序备份读取失败：{{error}}',
  guestCannotImport: '访客不能导入备份',
  importTitle: '导入程序备份？',
  importBody: '“{{name}}”将替换本地草稿 A–D，不会写入设备。',
  confirmImport: '导入',
  imported: '备份已导入为本地草稿',
  importFailed: '备份导入失败：{{error}}',
  title: '程序备份',
  subtitle: '同一庭院、同一型号',
  loading: '正在读取程序备份',
  emptyTitle: '没有可导入的备份',
  emptyBody: '在“程序”页点按“保存备份”后，备份会显示在这里，最新的排在最前。',
  readOnlyBody: '访客可以查看备份，但不能覆盖本地草稿。',
  currentSlot: '当前程序 {{slot}}',
  slotUnspecified: '未指定',
  programCount_one: '{{count}} 个程序',
  programCount: '{{count}} 个程序',
  importing: '正在导入',
  import: '导入',
}
