/*
 * Supplies the Chinese texts for what the protection period after a handover forbids.
 */
import type { Catalog } from '../message-key'

export const protection: Catalog['protection'] = {
  active: '保护期内',
  alertTitle: '移交保护期内',
  cannotMembers: '保护期内不能更改成员。',
  cannotDeliver: '保护期内不能再次移交庭院。',
  immediate: '立即生效，24 小时内可以撤回。',
}
