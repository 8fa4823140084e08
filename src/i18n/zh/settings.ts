/*
 * Supplies the Chinese texts for the settings screen, including the notice that a language
 * switches once it has loaded.
 */
import type { Catalog } from '../message-key'

export const settings: Catalog['settings'] = {
  title: '设置',
  subtitle: '通知、语言与隐私',
  notifications: '通知',
  push: '推送通知',
  noPushYet: '暂不支持',
  general: '通用',
  language: '语言',
  languageNotLoaded: '“{{language}}”尚未加载，加载完成后会自动切换。',
  privacy: '隐私政策',
  userAgreement: '用户协议',
  version: '版本',
}
