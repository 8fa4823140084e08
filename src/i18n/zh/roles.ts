/*
 * Supplies the Chinese names of four garden roles, keyed by role.
 */
import type { Catalog } from '../message-key'

export const roles: Catalog['roles'] = {
  owner: '所有者',
  user: '用户',
  guest: '访客',
  installer: '安装商',
}
