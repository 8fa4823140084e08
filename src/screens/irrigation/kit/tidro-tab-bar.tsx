/*
 * Offers the four tabs as segments with translated labels; the caller keeps which one is open and
 * learns of a choice through `onChange`.
 */
import { useTx } from '../../../i18n'
import { Segments } from '../../../ui'

export type TidroTab = 'control' | 'sites' | 'programs' | 'records'

export function TidroTabBar({ value, onChange }: { value: TidroTab; onChange: (tab: TidroTab) => void }) {
  const t = useTx()
  // Without `as const` the values would widen to `string` and no longer fit `TidroTab`.
  const options = [
    { value: 'control', label: t('tidro.tabControl') },
    { value: 'sites', label: t('tidro.tabSites') },
    { value: 'programs', label: t('tidro.tabPrograms') },
    { value: 'records', label: t('tidro.tabRecords') },
  ] as const
  return <Segments<TidroTab> isFitted options={options} value={value} onChange={onChange} />
}
