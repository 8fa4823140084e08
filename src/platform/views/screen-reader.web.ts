import type { ScreenReader } from './screen-reader'

export type * from './screen-reader'

// A browser keeps to itself whether a screen reader runs.
export const screenReader: ScreenReader = {
  isRunning: async () => false,
  recommendedTimeoutMs: async (durationMs) => durationMs,
  announce() {},
  watchesLiveRegions: true,
}
