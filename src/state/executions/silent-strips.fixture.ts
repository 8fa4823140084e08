import type { StripNews } from './device-news'

/** Nobody has heard of any strip. */
export const silentStrips: StripNews = {
  devices: [],
  openWishes: {},
  cloudPower: {},
  cloudPowerObservedAt: {},
  deviceStateSnapshots: {},
  isCloudSilent: false,
}
