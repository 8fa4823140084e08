import type { System } from './system'

export type * from './system'

export const system: System = {
  platform: 'web',
  version: 0,
  // No page may open the browser's own.
  mayOpenSettings: false,
  async openSettings() {
    throw new Error('browser_settings_unavailable')
  },
}
