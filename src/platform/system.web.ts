import type { System } from './system'

export type * from './system'

export const system: System = {
  platform: 'web',
  version: 0,
  async openSettings() {
    throw new Error('system_settings_unavailable')
  },
}
