import type { System } from './system'

export type * from './system'

export const system: System = {
  platform: 'node',
  version: 0,
  mayOpenSettings: true,
  openSettings: async () => {},
}
