import type { ScreenReader } from './screen-reader'

export type * from './screen-reader'

export const screenReader: ScreenReader = {
  isRunning: async () => false,
  recommendedTimeoutMs: async (durationMs) => durationMs,
  announce() {},
  watchesLiveRegions: true,
}
