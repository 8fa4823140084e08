/*
 * Supplies the time zones that can be chosen for a garden, with labels in the user's language, and
 * the zone of the phone itself.
 */
import type { tx } from '../../i18n'

export type TimeZoneOption = {
  /** An IANA name. */
  value: string
  label: string
  region: string
}

const zones = [
  ['Asia/Shanghai', 'shanghai'],
  ['Asia/Tokyo', 'tokyo'],
  ['Asia/Singapore', 'singapore'],
  ['Asia/Dubai', 'dubai'],
  ['Europe/London', 'london'],
  ['Europe/Berlin', 'berlin'],
  ['America/New_York', 'newYork'],
  ['America/Chicago', 'chicago'],
  ['America/Denver', 'denver'],
  ['America/Los_Angeles', 'losAngeles'],
  ['Australia/Sydney', 'sydney'],
] as const

export const commonTimezones = (t: typeof tx): TimeZoneOption[] =>
  zones.map(([value, key]) => ({
    value,
    label: t(`timezones.${key}`),
    region: t(`timezones.${key}City`),
  }))

/** The phone's and the garden's own zone come first, unless they are common ones. */
export function yardTimezoneOptions(t: typeof tx, phoneZone: string, savedZone = ''): TimeZoneOption[] {
  // A fresh array on each call, so the unshift below leaves the shared list alone.
  const options = commonTimezones(t)
  // Each added zone goes to the front, so the saved one ends up first. With 'Europe/Paris' on the
  // phone and 'Asia/Seoul' saved, the list starts Seoul, Paris, Shanghai. If both are Paris, the
  // second pass finds it there and skips it.
  for (const zone of [phoneZone, savedZone]) {
    if (!zone || options.some(({ value }) => value === zone)) continue
    const region = t(zone === phoneZone ? 'timezones.phoneCurrent' : 'yards.savedTimezone')
    options.unshift({ value: zone, label: zone, region })
  }
  return options
}

export function getDeviceTimezone(): string {
  try {
    // An empty or absent zone gets the same fallback as a failing Intl.
    return Intl.DateTimeFormat().resolvedOptions().timeZone || 'Asia/Shanghai'
  } catch {
    return 'Asia/Shanghai'
  }
}
