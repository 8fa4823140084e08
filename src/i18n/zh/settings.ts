import type { Catalog } from '../message-key'

export const settings: Catalog['settings'] = {
  title: '设置',
  subtitle: '通知、语言与隐私',
  notifications: '通知',
  push: '推送通知',
  pushSubtitle: '设备提醒和庭院动态',
  general: '通用',
  language: '语言',
  languageNotLoaded: '“{{language}}”暂时加载失败，加载好后会自动切换',
  privacy: '隐私政策',
  userAgreement: '用户协议',
  version: '版本',
}
