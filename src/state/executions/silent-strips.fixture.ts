import type { StripNews } from './device-news'

/** Nobody has heard of any strip. */
export const silentStrips: StripNews = {
  devices: [],
  openWishes: {},
  cloudDevices: [],
  cloudPower: {},
  cloudPowerObservedAt: {},
  cloudPresence: {},
  deviceStateSnapshots: {},
}
