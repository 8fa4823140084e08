import type { StripNews } from './device-news'

/** Nobody has heard of any strip, scene or group. */
export const silentStrips: StripNews & { cloudScenes: never[]; lightGroups: never[] } = {
  cloudScenes: [],
  lightGroups: [],
  devices: [],
  openWishes: {},
  cloudDevices: [],
  cloudPower: {},
  cloudPowerObservedAt: {},
  cloudPresence: {},
  deviceStateSnapshots: {},
}
