import type { StripNews } from './device-news'

/** Nobody has heard of any strip. */
export const silentStrips: StripNews = {
  devices: [],
  askedPower: {},
  cloudPower: {},
  cloudPowerObservedAt: {},
  deviceStateSnapshots: {},
  isCloudSilent: false,
}
