// The settings of an irrigation controller, as far as the phone knows them.

import type { TidroSettings, TidroSettingsChanges } from '../../domain'

export type { TidroSettings, TidroSettingsChanges } from '../../domain'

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
] as const satisfies readonly (keyof TidroSettingsChanges)[]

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
