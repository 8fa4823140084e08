/*
 * Offers a button for each record filter, by site and by mode, and opens a wheel to choose from.
 * Both filters are described as a Picker with the same shape, so one row of buttons and one sheet
 * serve them. The chosen filters live in the parent; a choice goes out through onChange as a new
 * object that keeps the other filter.
 */
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { GlassCard } from '../../../ui'
import { useTidroDevice } from '../device'
import { MiniButton, TidroWheelSheet } from '../kit'
import { modeDescription, recordModes } from '../rules'
import type { RecordFilters } from './use-record-list'

type Picker = {
  title: string
  /** Left out while nothing is filtered. */
  chosen: string | undefined
  values: string[]
  /**
   * Position 0 is the entry for all, so the real entries sit one further on than in their own
   * array.
   */
  selectedIndex: number
  choose: (index: number) => void
}

type RecordFilterCardProps = { filters: RecordFilters; onChange: (filters: RecordFilters) => void }

export function RecordFilterCard({ filters, onChange }: RecordFilterCardProps) {
  const t = useTx()
  const sites = useTidroDevice((device) => device.sites)
  const records = useTidroDevice((device) => device.records)
  const channelCount = useTidroDevice((device) => device.capabilities.channelCount)
  /** As it was when it opened: a record that comes meanwhile may bring another mode. */
  const [picker, setPicker] = useState<Picker | null>(null)

  const all = t('areas.all')
  // Offers only modes that occur among the loaded records, so the choice can grow as older pages
  // arrive.
  const modes = recordModes(records)
  // With no site filtered this is -1. Then sites[-1] is undefined, which leaves chosen empty, and
  // -1 + 1 = 0 selects the entry for all.
  const siteIndex = sites.findIndex(({ number }) => number === filters.siteNumber)
  // These are rebuilt at each render, and each choose closes over the sites, modes and filters of
  // its own render. Values and choose must come from the same render, or a position would point at
  // the wrong entry.
  const pickers: Picker[] = [
    {
      title: t('tidro.records.siteFilter'),
      chosen: sites[siteIndex]?.name,
      values: [all, ...sites.map(({ name }) => name)],
      selectedIndex: siteIndex + 1,
      // Position 2 picks sites[1]. Position 0 looks up sites[-1], finds nothing and falls back to
      // 0, which means no site filter.
      choose: (index: number) => onChange({ ...filters, siteNumber: sites[index - 1]?.number ?? 0 }),
    },
    {
      title: t('tidro.records.modeFilter'),
      // None of its records may be loaded yet.
      chosen: filters.mode === null ? undefined : modeDescription(channelCount, filters.mode),
      values: [all, ...modes.map((mode) => modeDescription(channelCount, mode))],
      selectedIndex: filters.mode === null ? 0 : modes.indexOf(filters.mode) + 1,
      // The ?? matters here: a mode of 0 is kept as a real mode, and only the missing entry at
      // position 0 becomes null.
      choose: (index: number) => onChange({ ...filters, mode: modes[index - 1] ?? null }),
    },
  ]

  return (
    <GlassCard flat style={styles.card}>
      {pickers.map((each) => (
        <MiniButton
          key={each.title}
          label={`${each.title} · ${each.chosen ?? all}`}
          active={each.chosen !== undefined}
          onPress={() => setPicker(each)}
        />
      ))}
      {picker && (
        <TidroWheelSheet
          title={picker.title}
          columns={[{ ...picker, key: picker.title }]}
          onClose={() => setPicker(null)}
          onConfirm={([index = 0]) => picker.choose(index)}
        />
      )}
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, padding: 12 },
})
