/*
 * Supplies the Chinese texts for zone settings: enabling and disabling, hidden zones and the next
 * run. Two notices explain that run times come from programs written by this phone, and what stays
 * editable offline.
 */
import type { Catalog } from '../../message-key'

export const sites: Catalog['tidro']['sites'] = {
  configTitle: '分区设置 · {{count}}',
  showDisabled: '显示已停用',
  enableZone: '启用分区',
  disableZone: '停用分区',
  viewDetail: '查看分区详情',
  viewDetailA11y: '查看“{{name}}”的详情',
  actionsA11y: '“{{name}}”的操作',
  disabled: '已停用',
  noNextRun: '近期没有浇水安排',
  noKnownRun: '本机暂无下次浇水信息',
  writtenHereTitle: '时间以本手机写入的程序为准',
  writtenHereBody: '此设备不会告知浇水时间。如果其他手机同步过程序，或设备断过电，请重新同步。',
  nextRun: '下次 {{time}}',
  manual: '手动 {{duration}}',
  later: '之后 {{times}}',
  hiddenTitle: '已停用的分区未显示',
  hiddenBody: '打开“显示已停用”即可重新启用。',
  offlineTitle: '设备未连接',
  offlineBody: '仍可编辑名称和照片。启用或停用分区需要连接设备。',
}
