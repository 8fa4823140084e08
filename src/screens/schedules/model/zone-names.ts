import { tx } from '../../../i18n'

/** Controllers and their schedules name zones in Chinese, whatever the language. This is how people see them. */
export const withZoneNames = (text: string): string =>
  text.replaceAll(/分区 (\d+)/g, (_, id: string) => tx('mcl.zoneName', { id }))
