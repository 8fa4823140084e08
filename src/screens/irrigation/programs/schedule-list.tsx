/*
 * Draws upcoming runs as one card per day, each of which opens or folds when its header is
 * pressed. The list owns the set of collapsed days and gives each card its open state and a
 * toggle, so the cards keep no state of their own. Sections and runs are drawn in the order they
 * arrive, and the day's total comes ready with its section. Site names pass through the day to the
 * single run, where they are looked up by number.
 */
import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { CaretUpIcon } from 'phosphor-react-native/src/icons/CaretUp'
import { StyleSheet, View } from 'react-native'
import { formatDate, formatTime, useTx } from '../../../i18n'
import { formatClockDuration, type ProgramRun, type ProgramRunSection } from '../../../irrigation'
import { darkColors, GlassCard, Pressable, radii, Text } from '../../../ui'
import { useCollapsedDays } from '../kit'
import { siteName } from './program-texts'

/** By site number. */
export type SiteNames = Readonly<Record<number, string>>

/**
 * Without siteNames, or without an entry for a number, siteName still gets the number, with
 * undefined in place of the name.
 */
type TidroScheduleListProps = { sections: readonly ProgramRunSection[]; siteNames?: SiteNames }

/** The coming runs, by day. */
export function TidroScheduleList({ sections, siteNames }: TidroScheduleListProps) {
  // The set holds the folded days, not the open ones, so a day whose dateKey isn't in it is drawn
  // open.
  const { collapsedDays, toggleDay } = useCollapsedDays()
  return (
    <View style={styles.days}>
      {sections.map((section) => (
        <ScheduleDay
          key={section.dateKey}
          section={section}
          siteNames={siteNames}
          isOpen={!collapsedDays.has(section.dateKey)}
          onToggle={() => toggleDay(section.dateKey)}
        />
      ))}
    </View>
  )
}

type ScheduleDayProps = {
  section: ProgramRunSection
  siteNames?: SiteNames
  isOpen: boolean
  onToggle: () => void
}

/**
 * The runs are mounted only while the day is open; the header with the day's total stays. A run's
 * key joins its start and its site number, because two zones may start at the same moment. The
 * pair has to be unique within a day.
 */
export function ScheduleDay({ section, siteNames, isOpen, onToggle }: ScheduleDayProps) {
  const { dateKey, totalDurationSeconds, items } = section
  const day = formatDate(dateKey)
  // The caret shows what a press will do: up folds an open day, down opens a folded one.
  const DayCaret = isOpen ? CaretUpIcon : CaretDownIcon
  return (
    <GlassCard flat>
      <Pressable role="button" aria-expanded={isOpen} onPress={onToggle} style={styles.header}>
        <Text kind="name" style={styles.date}>
          {day}
        </Text>
        <View style={styles.times}>
          <Text style={styles.figures}>{formatClockDuration(totalDurationSeconds)}</Text>
          <View style={styles.end}>
            <DayCaret size={16} color={darkColors.muted} />
          </View>
        </View>
      </Pressable>
      {isOpen && (
        <View style={styles.runs}>
          {items.map((run) => (
            <Run key={`${run.startsAt} ${run.siteNumber}`} run={run} siteNames={siteNames} />
          ))}
        </View>
      )}
    </GlassCard>
  )
}

/**
 * A conflict shows in the background, in the colour of all three texts and as an exclamation mark.
 * The mark carries a spoken label, so the conflict doesn't depend on colour alone.
 */
function Run({ run, siteNames }: { run: ProgramRun; siteNames?: SiteNames }) {
  const t = useTx()
  const { siteNumber, startsAt, durationSeconds, conflict } = run
  return (
    <View style={[styles.run, conflict && styles.conflict]}>
      <Text color={conflict ? 'danger' : 'text'} style={styles.zone}>
        {siteName(siteNumber, siteNames?.[siteNumber])}
      </Text>
      <View style={styles.times}>
        <Text kind="name" color={conflict ? 'danger' : 'text'} style={styles.figures}>
          {formatTime(startsAt)}
        </Text>
        <Text color={conflict ? 'danger' : 'mutedStrong'} style={styles.figures}>
          {formatClockDuration(durationSeconds)}
        </Text>
        <View style={styles.end}>
          {conflict && (
            <Text kind="name" color="danger" aria-label={t('tidro.preview.conflictTitle')}>
              !
            </Text>
          )}
        </View>
      </View>
    </View>
  )
}

/**
 * Header and runs line up on the right: the header's padding of 14 equals the 6 of runs plus the 8
 * of run, and both end in a column 16 wide. That column is kept even when a run has no mark, or
 * its figures would shift. Change these numbers together.
 */
const styles = StyleSheet.create({
  days: { gap: 12 },
  header: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    columnGap: 14,
    minHeight: 52,
    paddingHorizontal: 14,
    outlineOffset: -3,
  },
  date: { flexGrow: 1, fontVariant: ['tabular-nums'] },
  times: { flexDirection: 'row', alignItems: 'center', gap: 14, marginLeft: 'auto' },
  runs: { gap: 2, paddingHorizontal: 6, paddingBottom: 8 },
  run: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    columnGap: 14,
    minHeight: 36,
    paddingHorizontal: 8,
    borderRadius: radii.sm,
  },
  conflict: { backgroundColor: 'rgba(217,111,102,0.12)' },
  zone: { flexGrow: 1 },
  figures: { fontVariant: ['tabular-nums'] },
  end: { width: 16, alignItems: 'center' },
})
