import { tx } from '../../../i18n'

/** Controllers and their schedules name zones in Chinese, whatever the language. This is how people see them. */
export const withZoneNames = (text: string): string =>
  text.replaceAll(/分区 (\d+)/g, (_, id: string) => tx('mcl.zoneName', { id }))

/** "Zone 1, Terrace", in the controller's order. Its zones aren't numbered as its outputs are. */
export const zoneNames = (
  outputIds: readonly string[],
  outputs: readonly { id: string; name: string }[] = [],
): string =>
  outputs
    .filter(({ id }) => outputIds.includes(id))
    .map(({ name }) => withZoneNames(name))
    .join(tx('schedule.listJoin'))
