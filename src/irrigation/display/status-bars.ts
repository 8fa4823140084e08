/** Ten bars from 9 V on, one less for every tenth of a volt below; "low" under 7.5 V. */
export function batteryLevelFromDecivolts(decivolts: number | null, isConnected: boolean): number | 'low' {
  if (!isConnected || decivolts === null) return 0
  if (decivolts < 75) return 'low'
  return Math.min(10, Math.max(0, decivolts - 80))
}

export type SignalLevel = 1 | 2 | 3 | 4 | 5 | 'offline'

export function signalLevelFromRssi(rssi: number | null, isConnected: boolean): SignalLevel {
  if (!isConnected) return 'offline'
  if (rssi === null) return 1
  if (rssi >= -50) return 5
  if (rssi >= -70) return 4
  if (rssi >= -80) return 3
  return rssi >= -90 ? 2 : 1
}
