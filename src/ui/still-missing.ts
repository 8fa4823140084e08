import { tx } from '../i18n'

/** For the `whyNot` of a button: names what its form still lacks. */
export function stillMissing(...names: (string | false)[]): string | null {
  const missing = names.filter((name) => name !== false)
  return missing.length > 0
    ? tx('common.stillMissing', { what: missing.join(tx('schedule.listJoin')) })
    : null
}
