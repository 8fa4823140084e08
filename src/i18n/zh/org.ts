/*
 * Supplies the Chinese labels for an installer's company profile, from contact details to saving.
 */
import type { Catalog } from '../message-key'

export const org: Catalog['org'] = {
  title: '安装商资料',
  name: '公司名称',
  brand: '公司或品牌名称',
  contact: '联系人',
  contactName: '联系人姓名',
  email: '服务邮箱',
  phone: '服务电话',
  regions: '服务地区',
  regionsPlaceholder: '你提供服务的城市或地区',
  save: '保存资料',
  saved: '安装商资料已保存',
}
