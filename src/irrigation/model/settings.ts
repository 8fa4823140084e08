// The settings of an irrigation controller, as far as the phone knows them.

/** Lists by site start with site 1. Adjustments are percent from -99 to 100. */
export type TidroSettings = {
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
  deviceTimeSeconds: number
  timezoneOffsetSeconds: number
}

export type TidroSettingsField = keyof TidroSettings

export type TidroSettingsSnapshot = TidroSettings & {
  /** What the controller has reported or accepted. Every other value is a default. */
  confirmedFields?: TidroSettingsField[]
}

export const WRITABLE_SETTINGS = [
  'standby',
  'site1Mode',
  'wiredRainSensorEnabled',
  'soilSensorThreshold',
  'seasonAdjustmentMode',
  'seasonAdjustmentAll',
  'seasonAdjustmentMonths',
  'ecOpenSeconds',
  'ecCloseSeconds',
  'disabledSiteMask',
  'manualDurationsSeconds',
] as const satisfies readonly TidroSettingsField[]

export type TidroSettingsChanges = Partial<Pick<TidroSettings, (typeof WRITABLE_SETTINGS)[number]>>

export const DEFAULT_MANUAL_DURATION_SECONDS = 300

/** Stands in for the settings of a controller that has never been read. */
export const createDefaultSettingsSnapshot = (channelCount: number): TidroSettingsSnapshot => ({
  disabledSiteMask: 0,
  manualDurationsSeconds: Array(channelCount).fill(DEFAULT_MANUAL_DURATION_SECONDS),
  standby: false,
  site1Mode: 1,
  wiredRainSensorEnabled: false,
  soilSensorThreshold: -1,
  seasonAdjustmentMode: 0,
  seasonAdjustmentAll: 0,
  seasonAdjustmentMonths: Array(12).fill(0),
  ecOpenSeconds: 0,
  ecCloseSeconds: 0,
  deviceTimeSeconds: 0,
  timezoneOffsetSeconds: 0,
})

export const isDeviceSettingConfirmed = (
  settings: TidroSettingsSnapshot,
  fields: readonly TidroSettingsField[],
): boolean => fields.every((field) => settings.confirmedFields?.includes(field))
