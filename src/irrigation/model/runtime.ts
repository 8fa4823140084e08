// What an irrigation controller is doing at one moment.

/** Null where the controller reported nothing. Lists start with site 1; a missing entry counts as 0. */
export type TidroRuntimeSnapshot = {
  /** Tenths of a volt: 85 is 8.5 V. */
  batteryDecivolts: number | null
  /** Percent. */
  soilMoistureLevel: number | null
  /** The wired rain sensor reports rain. */
  wiredRainWet: boolean | null
  openSiteMask: number
  remainingSeconds: number[]
  /** The full length of each site's run. */
  totalSeconds: number[]
  /** Epoch milliseconds. The remaining times count down from here. */
  capturedAt: number
}
