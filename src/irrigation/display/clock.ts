import { twoDigits } from '../../domain'

/** Hours and minutes, such as "06:30", and seconds where asked for. Hours go on after 23. */
export function formatClock(seconds: number, withSeconds = false): string {
  const parts = [Math.floor(seconds / 3600), Math.floor((seconds % 3600) / 60)]
  if (withSeconds) parts.push(Math.floor(seconds % 60))
  return parts.map(twoDigits).join(':')
}

/** Such as "01:05:00", for any number: what is no duration counts as 0. */
export const formatClockDuration = (seconds: number) => formatClock(wholeSeconds(seconds), true)

/** Cycle and soak times in minutes and seconds, such as "01:30/00:45". */
export function formatEcSetting(ecOpenSeconds: number, ecCloseSeconds: number): string {
  return [ecOpenSeconds, ecCloseSeconds]
    .map(wholeSeconds)
    .map((seconds) => `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`)
    .join('/')
}

const wholeSeconds = (seconds: number) => (Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0)
