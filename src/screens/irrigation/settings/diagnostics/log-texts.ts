import type { DetailedModeSnapshot } from '../../../../ble'
import { tx } from '../../../../i18n'

export function formatLogSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`
}

/** Minutes and seconds, such as "14:59". */
export function formatRemaining({ active, remainingMs }: DetailedModeSnapshot): string {
  if (!active) return tx('tidro.diag.detailOff')
  const seconds = Math.ceil(remainingMs / 1000)
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
