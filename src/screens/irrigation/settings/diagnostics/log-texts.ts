/*
 * Writes the time left of detailed mode as a countdown, or the word for "off" when it isn't
 * active.
 */
import type { DetailedModeSnapshot } from '../../../../ble'
import { tx } from '../../../../i18n'

/** Minutes and seconds, such as "14:59". */
export function formatRemaining({ active, remainingMs }: DetailedModeSnapshot): string {
  if (!active) return tx('tidro.diag.detailOff')
  // Rounded up, so "00:00" doesn't show while time is left.
  const seconds = Math.ceil(remainingMs / 1000)
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
