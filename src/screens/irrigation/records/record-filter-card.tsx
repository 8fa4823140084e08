import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { GlassCard } from '../../../ui'
import { useTidroDevice } from '../device'
import { MiniButton, TidroWheelSheet } from '../kit'
import { modeDescription, recordModes } from '../rules'
import type { RecordFilters } from './use-record-list'

type RecordFilterCardProps = { filters: RecordFilters; onChange: (filters: RecordFilters) => void }

export function RecordFilterCard({ filters, onChange }: RecordFilterCardProps) {
  const t = useTx()
  const sites = useTidroDevice((device) => device.sites)
  const records = useTidroDevice((device) => device.records)
  const channelCount = useTidroDevice((device) => device.capabilities.channelCount)
  const [openPicker, setOpenPicker] = useState<'site' | 'mode' | null>(null)

  const all = t('areas.all')
  const modes = recordModes(records)
  const siteIndex = sites.findIndex(({ number }) => number === filters.siteNumber)
  const pickers = {
    site: {
      title: t('tidro.records.siteFilter'),
      chosen: sites[siteIndex]?.name,
      values: [all, ...sites.map(({ name }) => name)],
      selectedIndex: siteIndex + 1,
      choose: (index: number) => onChange({ ...filters, siteNumber: sites[index - 1]?.number ?? 0 }),
    },
    mode: {
      title: t('tidro.records.modeFilter'),
      // None of its records may be loaded yet.
      chosen: filters.mode === null ? undefined : modeDescription(channelCount, filters.mode),
      values: [all, ...modes.map((mode) => modeDescription(channelCount, mode))],
      selectedIndex: filters.mode === null ? 0 : modes.indexOf(filters.mode) + 1,
      choose: (index: number) => onChange({ ...filters, mode: modes[index - 1] ?? null }),
    },
  }
  const picker = openPicker && pickers[openPicker]

  return (
    <GlassCard flat style={styles.card}>
      {(['site', 'mode'] as const).map((key) => {
        const { title, chosen } = pickers[key]
        return (
          <MiniButton
            key={key}
            label={`${title} · ${chosen ?? all}`}
            active={chosen !== undefined}
            onPress={() => setOpenPicker(key)}
          />
        )
      })}
      {picker && openPicker && (
        <TidroWheelSheet
          title={picker.title}
          columns={[{ key: openPicker, values: picker.values, selectedIndex: picker.selectedIndex }]}
          onClose={() => setOpenPicker(null)}
          onConfirm={([index = 0]) => picker.choose(index)}
        />
      )}
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, padding: 12 },
})
