import type { Catalog } from '../message-key'

export const members: Catalog['members'] = {
  installHint: '安装和调试设备',
}
