/*
 * Chinese texts for taking back a handover; this restores member roles and keeps other changes.
 */
import type { Catalog } from '../message-key'

export const delivery: Catalog['delivery'] = {
  revoke: '撤回移交',
  revokeTitle: '撤回移交？',
  revokeFailed: '撤回移交失败',
  revoking: '正在撤回…',
  confirmRevoke: '确认撤回',
  revoked: '已撤回，庭院重新归你所有',
  typeName: '输入移交时的庭院名称',
  rolesOnly: '仅恢复成员角色，其他更改会保留。',
}
