import { AccessibilityInfo, Platform } from 'react-native'

export type ScreenReader = {
  isRunning(): Promise<boolean>
  /** The user's own setting for how long something stays on screen that would be shown for `durationMs`. */
  recommendedTimeoutMs(durationMs: number): Promise<number>
  /** Speaks the text after what is being read, where the reader doesn't watch live regions by itself. */
  announce(text: string): void
}

export const screenReader: ScreenReader = {
  isRunning: () => AccessibilityInfo.isScreenReaderEnabled(),
  recommendedTimeoutMs: (durationMs) => AccessibilityInfo.getRecommendedTimeoutMillis(durationMs),
  announce(text) {
    if (Platform.OS === 'ios') AccessibilityInfo.announceForAccessibilityWithOptions(text, { queue: true })
  },
}
