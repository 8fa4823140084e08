// The card at the head of a controller's screen.

import { formatNumber, tx } from '../../../i18n'
import {
  batteryLevelFromDecivolts,
  type SignalLevel,
  signalLevelFromRssi,
  type TidroModelCapabilities,
  type TidroRuntimeSnapshot,
  type TidroSettingsSnapshot,
} from '../../../irrigation'
import { runtimeZoneIsOpen } from './zones'

export type TidroHeaderPresentation = {
  /** From 0 to 10. */
  batteryLevel: number | 'low'
  batteryAccessibilityLabel: string
  signalLevel: SignalLevel
  signalAccessibilityLabel: string
  rainLabel: string | null
  soilLabel: string | null
  runningLabel: string
  /** All irrigation is paused. */
  standby: boolean
}

type HeaderOptions = {
  runtime: TidroRuntimeSnapshot | null
  rssi: number | null
  connected: boolean
  /** Some valves may be open or closed. */
  isUncertain?: boolean
  settings: TidroSettingsSnapshot | null
  capabilities: TidroModelCapabilities
}

/**
 * Works from the last reports alone and keeps nothing between calls. Runtime and signal are
 * dropped first when the link is gone, so the label functions below needn't repeat that check for
 * them.
 */
export function buildTidroHeaderPresentation(options: HeaderOptions): TidroHeaderPresentation {
  const { connected, settings, capabilities } = options
  // What was reported before the link was lost may no longer be true.
  const runtime = connected ? options.runtime : null
  const rssi = connected ? options.rssi : null
  // Null when the link is gone as well as when nothing was reported; both read as unknown. 87
  // becomes 8.7 V.
  const batteryDecivolts = runtime?.batteryDecivolts ?? null
  // Settings, unlike the runtime, outlive the link here, so a controller last known to be paused
  // still shows as paused.
  const standby = capabilities.supportsStandby && settings?.standby === true

  return {
    batteryLevel: batteryLevelFromDecivolts(batteryDecivolts, connected),
    batteryAccessibilityLabel:
      batteryDecivolts === null
        ? tx('tidro.batteryUnknown')
        : tx('tidro.batteryVolts', { volts: formatNumber((batteryDecivolts / 10).toFixed(1)) }),
    signalLevel: signalLevelFromRssi(rssi, connected),
    signalAccessibilityLabel: signalLabel(rssi, connected),
    rainLabel: standby ? null : rainLabel(runtime, settings, capabilities),
    soilLabel: standby ? null : soilLabel(runtime, settings, capabilities),
    runningLabel: runningLabel(options.isUncertain ? null : runtime, capabilities.channelCount),
    standby,
  }
}

/**
 * The link is asked first, because without it the strength is null too and would read as unknown
 * instead of offline.
 */
function signalLabel(rssi: number | null, connected: boolean) {
  if (!connected) return tx('tidro.signalOffline')
  // Phones answer -127 when they have measured nothing.
  return rssi !== null && rssi > -127 ? tx('tidro.signalDbm', { rssi }) : tx('tidro.signalUnknown')
}

function rainLabel(
  runtime: TidroRuntimeSnapshot | null,
  settings: TidroSettingsSnapshot | null,
  { supportsRainSensor }: TidroModelCapabilities,
) {
  // False is a real answer, "dry", so only null may hide the label.
  const isWet = runtime?.wiredRainWet ?? null
  if (!supportsRainSensor || !settings?.wiredRainSensorEnabled || isWet === null) return null
  return tx(isWet ? 'tidro.rainDetected' : 'tidro.rainOk')
}

function soilLabel(
  runtime: TidroRuntimeSnapshot | null,
  settings: TidroSettingsSnapshot | null,
  { supportsSoilSensorState }: TidroModelCapabilities,
) {
  const value = runtime?.soilMoistureLevel ?? null
  // A threshold of -1 means that no limit is set. 0 is still a limit and keeps the label.
  const hasLimit = settings !== null && settings.soilSensorThreshold !== -1
  return supportsSoilSensorState && hasLimit && value !== null ? tx('tidro.soil', { value }) : null
}

function runningLabel(runtime: TidroRuntimeSnapshot | null, channelCount: number) {
  // Null also stands for valves whose state is uncertain, which must not be called closed.
  if (!runtime) return tx('tidro.unsynced')
  // Sites count from 1, so four channels ask for sites 1 to 4, and bits beyond the controller's
  // channels don't count. A mask of 0b0010 gives one running zone.
  const siteNumbers = Array.from({ length: channelCount }, (_, index) => index + 1)
  const count = siteNumbers.filter((siteNumber) => runtimeZoneIsOpen(runtime, siteNumber)).length
  return count > 0 ? tx('tidro.zonesRunning', { count }) : tx('tidro.allClosed')
}
