/*
 * Supplies the Chinese texts that explain the Android location permission for Wi-Fi setup.
 */
import type { Catalog } from '../message-key'

export const wifiPermission: Catalog['wifiPermission'] = {
  title: '读取当前 Wi-Fi',
  fillsName: 'Android 将 Wi-Fi 名称视为位置信息。此权限只用于自动填写网络名称，不会保存或上传位置。',
  finishesSetup: 'Android 将 Wi-Fi 信息视为位置数据。此权限仅用于完成设备配网。',
  allow: '允许',
  notNow: '暂不允许',
}
