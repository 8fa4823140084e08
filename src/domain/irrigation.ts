// What an irrigation controller is told: its settings and its four watering programs, A to D.

export type TidroProgramSlot = 1 | 2 | 3 | 4

export type TidroProgramTag = 'A' | 'B' | 'C' | 'D'

/** Weekday masks are seven characters "0" or "1", Monday first. */
export type TidroProgramParameters = {
  /** 1: on `weekdays`. 2: every `intervalDays` + 1 days. 3: on even or odd days of the month. */
  repeatMode: 1 | 2 | 3
  weekdays: string
  /** 0 is every day, 60 every 61 days. */
  intervalDays: number
  /** 1: even days. 2: odd days. */
  evenOdd: 1 | 2
  /** Weekdays on which the modes 2 and 3 never run. */
  skipDays: string
  /** Uses the cycle and soak times of the settings. */
  ecEnabled: boolean
  /** Follows the seasonal adjustment of the settings. */
  seasonalAdjustmentEnabled: boolean
}

export type TidroProgram = {
  slot: TidroProgramSlot
  tag: TidroProgramTag
  parameters: TidroProgramParameters
  /** Seconds after local midnight, ascending, without repeats. */
  startTimesSeconds: number[]
  /** How long each site waters at every start, by site number. A site without an entry takes no part. */
  siteDurationsSeconds: Record<number, number>
  /** Epoch milliseconds at which the controller last confirmed the program. */
  lastDownloadedAt: number | null
  /**
   * From which calendar date the controller counts intervals. Left out, from that of `lastDownloadedAt`; null when nobody
   * knows, because another phone wrote the program and the controller doesn't tell.
   */
  intervalsFrom?: string | null
  /** This phone has only read it from the controller: nobody made it here. */
  isCopied?: boolean
  /** Differs from what the controller last confirmed. */
  hasPendingChanges?: boolean
}

/** Lists by site start with site 1. Adjustments are percent from -99 to 100. */
export type TidroSettings = TidroWritableSettings & {
  deviceTimeSeconds: number
  timezoneOffsetSeconds: number
}

export type TidroWritableSettings = {
  /** Sites that the user switched off: they never water. */
  disabledSiteMask: number
  /** How long each site runs when it is opened by hand. */
  manualDurationsSeconds: number[]
  /** All irrigation is paused. */
  standby: boolean
  /** 1: an ordinary site. 2: the master valve, which opens with every other site. */
  site1Mode: 1 | 2
  wiredRainSensorEnabled: boolean
  /** The soil moisture in percent at which irrigation stops, 0 to 99; -1 for no limit. */
  soilSensorThreshold: number
  /** 0: one adjustment for the whole year. 1: one for each month. */
  seasonAdjustmentMode: 0 | 1
  seasonAdjustmentAll: number
  /** January first. */
  seasonAdjustmentMonths: number[]
  /** Cycle and soak: a program that uses it waters for this long at a time … */
  ecOpenSeconds: number
  /** … and then lets the water sink in for this long. */
  ecCloseSeconds: number
}

export type TidroSettingsChanges = Partial<TidroWritableSettings>
