/*
 * Puts the record list together: filters on top, records grouped by day, and the actions and
 * notices below. Records come from the device state, pass through useRecordList for filtering and
 * grouping, and end up as sections of a SectionList. Two things run on their own: a first read of
 * the controller, and the loading of older pages while the filters match nothing. The header and
 * footer are part of the list, so they scroll along with it.
 */
import { ClockCounterClockwiseIcon } from 'phosphor-react-native/src/icons/ClockCounterClockwise'
import { type ReactNode, useEffect, useState } from 'react'
import { SectionList, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useTx } from '../../../i18n'
import { Message, Section, ViewOnlyNotice } from '../../../ui'
import { mayReadController, OfflineNotice, useTidroDevice } from '../device'
import { MiniButton } from '../kit'
import { LoadMore, RecordActions } from './record-actions'
import { RecordDayHeader } from './record-day-header'
import { RecordFilterCard } from './record-filter-card'
import { RecordRow } from './record-row'
import { useOlderMatches } from './use-older-matches'
import { useRecordList } from './use-record-list'

/** What was watered, as far as this phone knows. It scrolls by itself: the list may grow long. */
export function RecordsTab({ header }: { header?: ReactNode }) {
  const t = useTx()
  const insets = useSafeAreaInsets()
  const canEdit = useTidroDevice((device) => device.canEdit)
  const records = useTidroDevice((device) => device.records)
  const { filters, setFilters, days, collapsedDays, toggleDay } = useRecordList(records)
  // Needs the outcome of useRecordList, so it comes after it. It looks at days and not at the
  // visible rows: a folded day still counts as a match and doesn't set off a search.
  const isSearching = useOlderMatches(filters, days.length > 0)
  useFirstRefresh()

  // A folded day keeps its section with empty data, so its header stays and can open it again. The
  // count is taken beforehand: a folded day with 5 records has no rows but still says 5. Records
  // without an id get a key from start, site and position, where the position tells apart two that
  // are otherwise alike.
  return (
    <SectionList
      sections={days.map(({ dateKey, records: data }) => ({
        dateKey,
        count: data.length,
        data: collapsedDays.has(dateKey) ? [] : data,
      }))}
      keyExtractor={({ id, startedAtSeconds, siteNumber }, index) =>
        String(id ?? [startedAtSeconds, siteNumber, index].join('-'))
      }
      renderSectionHeader={({ section }) => (
        <RecordDayHeader
          dateKey={section.dateKey}
          count={section.count}
          isCollapsed={collapsedDays.has(section.dateKey)}
          onPress={() => toggleDay(section.dateKey)}
        />
      )}
      renderItem={({ item, index, section }) => (
        <RecordRow record={item} isFirst={index === 0} isLast={index === section.data.length - 1} />
      )}
      ListHeaderComponent={
        <View style={styles.part}>
          {header}
          <RecordsHeading />
          <RecordFilterCard filters={filters} onChange={setFilters} />
        </View>
      }
      ListFooterComponent={
        <View style={[styles.part, styles.footer]}>
          <LoadMore isSearching={isSearching} />
          {days.length === 0 && <NoRecords />}
          {!canEdit && <ViewOnlyNotice />}
          <OfflineNotice title={t('tidro.records.cacheTitle')} body={t('tidro.records.cacheBody')} />
          <RecordActions />
        </View>
      }
      stickySectionHeadersEnabled={false}
      initialNumToRender={12}
      showsVerticalScrollIndicator={false}
      contentContainerStyle={[styles.content, { paddingBottom: Math.max(insets.bottom + 24, 32) }]}
    />
  )
}

/** Once for each visit. */
function useFirstRefresh() {
  // May be false at first, for instance before the controller can be read. The refresh then waits
  // until this turns true.
  const isWanted = useTidroDevice(mayReadController)
  const onRefresh = useTidroDevice((device) => device.onRefresh)
  const [hasRefreshed, setHasRefreshed] = useState(false)

  useEffect(() => {
    if (!isWanted || hasRefreshed) return
    // Set before reading and never reset, so later changes of isWanted or onRefresh don't start
    // another read. It lives as long as the tab stays mounted.
    setHasRefreshed(true)
    void onRefresh()
  }, [isWanted, hasRefreshed, onRefresh])
}

/**
 * Offers the same refresh as the button in the footer, within reach without scrolling through the
 * list.
 */
function RecordsHeading() {
  const t = useTx()
  // Counts all loaded records, whatever the filters leave of them.
  const count = useTidroDevice((device) => device.records.length)
  const mayRefresh = useTidroDevice(mayReadController)
  const isRefreshing = useTidroDevice((device) => device.refreshing)
  const onRefresh = useTidroDevice((device) => device.onRefresh)
  return (
    <Section
      title={t('tidro.records.title', { count })}
      action={
        <MiniButton
          label={t(isRefreshing ? 'tidro.records.reading' : 'tidro.records.refreshDevice')}
          disabled={!mayRefresh || isRefreshing}
          onPress={onRefresh}
        />
      }
    />
  )
}

/**
 * Shown only when no day is listed, which may also be due to the filters. It holds back until that
 * is certain, so it doesn't flash up while records may still come.
 */
function NoRecords() {
  const t = useTx()
  // A cursor means older pages remain, and a local error means the stored records couldn't be read
  // in full. In neither case can the list be called empty.
  const isAllRead = useTidroDevice(({ cursor, localError }) => cursor === null && localError === null)
  const isReady = useTidroDevice((device) => device.connected)
  const canEdit = useTidroDevice((device) => device.canEdit)
  const isRefreshing = useTidroDevice((device) => device.refreshing)
  if (!isAllRead || isRefreshing) return null
  // What to do about it depends on the connection, and is told only to those who may edit.
  const remedy = t(isReady ? 'tidro.records.emptyReady' : 'tidro.records.emptyOffline')
  return (
    <Message
      icon={ClockCounterClockwiseIcon}
      title={t('tidro.records.emptyTitle')}
      body={canEdit ? remedy : undefined}
    />
  )
}

const styles = StyleSheet.create({
  content: { paddingTop: 8, paddingHorizontal: 18 },
  part: { gap: 12 },
  footer: { paddingTop: 14 },
})
