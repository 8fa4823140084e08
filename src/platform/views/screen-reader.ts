import { AccessibilityInfo, Platform } from 'react-native'

export type ScreenReader = {
  isRunning(): Promise<boolean>
  /** The user's own setting for how long something stays on screen that would be shown for `durationMs`. */
  recommendedTimeoutMs(durationMs: number): Promise<number>
  /** Speaks the text after what is being read. Browsers go by the roles "status" and "alert" instead. */
  announce(text: string): void
  /** It speaks by itself what changes inside a live region, but not one that comes up. */
  watchesLiveRegions: boolean
}

export const screenReader: ScreenReader = {
  isRunning: () => AccessibilityInfo.isScreenReaderEnabled(),
  recommendedTimeoutMs: (durationMs) => AccessibilityInfo.getRecommendedTimeoutMillis(durationMs),
  announce: (text) => AccessibilityInfo.announceForAccessibilityWithOptions(text, { queue: true }),
  watchesLiveRegions: Platform.OS === 'android',
}
