// The app doesn't use this yet.

import { twoDigits } from '../../domain'
import type { TidroSettingsSnapshot } from '../model/settings'
import type { TidroSite } from '../model/site'

/** A master valve is no site of its own. */
export function visibleSites(
  sites: readonly TidroSite[],
  settings: TidroSettingsSnapshot | null,
  showDisabled: boolean,
): TidroSite[] {
  const site1IsMaster = settings?.site1Mode === 2
  return sites.filter((site) => !(site1IsMaster && site.number === 1) && (showDisabled || !site.disabled))
}

/** A name that nobody chose gives way to the fallback. */
export const siteDisplayName = (site: TidroSite, fallback: string) =>
  site.name === `Site ${site.number}` ? fallback : site.name

/** Local month, day and time, such as "06/09 05:30". */
export function formatSiteNextRun(moment: number): string {
  const local = new Date(moment)
  const date = [local.getMonth() + 1, local.getDate()].map(twoDigits).join('/')
  const time = [local.getHours(), local.getMinutes()].map(twoDigits).join(':')
  return `${date} ${time}`
}
