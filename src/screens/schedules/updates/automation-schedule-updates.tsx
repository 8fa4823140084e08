/*
 * Shows which devices haven't taken over their schedules and lets the user do something about it.
 * The hook's result comes in as `updates` and is handed down unchanged: a summary line opens a
 * sheet, the sheet lists one card per device, and each card offers an action, its schedules, or
 * the way to the device. Nothing here holds state of its own; presses call the functions in
 * `updates`, and the changed values come back with the next render. The small status on a
 * schedule's card stands apart from this and gets plain props.
 */
import { StyleSheet, View } from 'react-native'
import type { ScheduleDefinition } from '../../../domain'
import { useTx } from '../../../i18n'
import {
  PrimaryButton,
  SpokenText,
  Text,
  TextLink,
  UpdateCard,
  UpdatesSheet,
  UpdatesToolbar,
} from '../../../ui'
import type { ScheduleUpdateEntry } from './update-entries'
import type { AutomationUpdates } from './use-automation-schedule-updates'

type AutomationScheduleUpdatesProps = {
  updates: AutomationUpdates
  /** Everything was read, and devices run some of it. */
  isKnown: boolean
  /**
   * Called after the sheet has been closed, as is onOpenSchedule.
   */
  onOpenDevice: (entry: ScheduleUpdateEntry) => void
  onOpenSchedule: (schedule: ScheduleDefinition) => void
}

/** One line that tells of devices without their newest schedules, and the sheet in which they get them. */
export function AutomationScheduleUpdates(props: AutomationScheduleUpdatesProps) {
  const { updates, isKnown } = props
  const t = useTx()
  const { entries, attentionCount, pendingCount, sheet } = updates
  // A count of 0 gives false and is filtered out, so no separator is left over. Every entry is in
  // one of the two counts, so the summary is empty just when there are no entries.
  const summary = [
    attentionCount > 0 && t('automationUpdates.needsAttention', { count: attentionCount }),
    pendingCount > 0 && t('automationUpdates.updating', { count: pendingCount }),
  ]
    .filter(Boolean)
    .join(' · ')

  // An empty list alone doesn't mean that all is up to date, since reading may not have finished;
  // isKnown has to hold too. onOpen is wrapped because open takes an optional key, and nothing the
  // sheet passes along should end up as the focused entry.
  return (
    // The line is always there: one that came and went would move what is about to be pressed.
    <View style={styles.line}>
      <UpdatesSheet
        hasUpdates={entries.length > 0}
        summary={summary}
        label={t('deviceUpdates.openNamed', { name: summary })}
        needsAttention={attentionCount > 0}
        isOpen={sheet.isOpen}
        onOpen={() => updates.open()}
        onClose={updates.close}
        title={t('automationUpdates.title')}
        confirmedText={t('deviceUpdates.confirmed')}
      >
        <Entries {...props} />
      </UpdatesSheet>
      {isKnown && entries.length === 0 && <Text kind="label">{t('automationUpdates.upToDate')}</Text>}
    </View>
  )
}

function Entries(props: AutomationScheduleUpdatesProps) {
  const { updates } = props
  const t = useTx()
  const { entries, sheet, isRetryingAll, retryableCount, result } = updates
  // The focused entry moves to the front and the others keep their order. With focusedKey null no
  // entry matches, as keys are strings.
  const isFocused = ({ key }: ScheduleUpdateEntry) => key === sheet.focusedKey
  // One entry under way is enough to lock the toolbar and the batch button. The cards don't use
  // this: another card's own action stays available.
  const isBusy = isRetryingAll || updates.busyKeys.size > 0

  // The batch button appears from two retryable devices on, as one has its own button. While the
  // batch runs its entries are busy and no longer count as retryable, so isRetryingAll is what
  // keeps the button in place.
  return (
    <>
      <UpdatesToolbar
        scope={t('automationUpdates.scope')}
        disabled={isBusy}
        onRefresh={() => void updates.refreshAll()}
      />
      {[...entries.filter(isFocused), ...entries.filter((entry) => !isFocused(entry))].map((entry) => (
        <Entry key={entry.key} entry={entry} {...props} />
      ))}
      {(retryableCount > 1 || isRetryingAll) && (
        <PrimaryButton
          label={
            isRetryingAll
              ? t('automationUpdates.submitting')
              : t('automationUpdates.retryFailed', { count: retryableCount })
          }
          isRunning={isRetryingAll}
          disabled={isBusy}
          onPress={() => void updates.retryFailed()}
        />
      )}
      {result && <SpokenText kind="label">{t('automationUpdates.batchResult', result)}</SpokenText>}
    </>
  )
}

/** So many schedules are named without opening the list of all. */
const namedCount = 2

function Entry(props: AutomationScheduleUpdatesProps & { entry: ScheduleUpdateEntry }) {
  const { entry, updates, onOpenDevice, onOpenSchedule } = props
  const t = useTx()
  const { key, name, online, state, schedules, busy } = entry
  // One key is held for the whole sheet, so expanding a card collapses the one expanded before.
  const isExpanded = updates.sheet.expandedKey === key
  const { action } = state
  const toggleLabel = isExpanded
    ? t('automationUpdates.collapse')
    : t('automationUpdates.allRelated', { count: schedules.length })

  // The sheet is closed first, so it doesn't stay open over the screen that comes next.
  function leaveTo(open: () => void) {
    updates.close()
    open()
  }
  // An offline device gets no retry, whatever its state suggests, but a way to its own page.
  // Otherwise there is one button or, where the state has no action, none.
  function actions() {
    if (online === 'offline') {
      return [
        {
          label: t('automationUpdates.openDevice'),
          'aria-label': t('automationUpdates.openDeviceNamed', { name }),
          onPress: () => leaveTo(() => onOpenDevice(entry)),
        },
      ]
    }
    if (!action) return []
    return [
      {
        label: t(state.actionKey),
        disabled: busy || updates.isRetryingAll,
        // The button's disabled state is that of the last render; run checks again against the
        // store, so a quick second press does nothing.
        onPress: () => void updates.run(entry, action),
      },
    ]
  }

  // While busy, status and pending are overridden but the message stays that of the state.
  // Collapsed, the first two names are shown; with five schedules the toggle then offers all 5,
  // and with two it is left out because both are named. An entry opened by its key starts expanded
  // and lists its schedules as links, however few they are.
  return (
    <UpdateCard
      title={name}
      status={t(busy ? 'automationUpdates.processing' : state.statusKey)}
      pending={busy || state.pending}
      message={t(state.messageKey)}
      scope={entry.readError}
      actions={actions()}
    >
      {schedules.length > 0 && !isExpanded && (
        <Text kind="label">
          {t('automationUpdates.related', {
            names: schedules
              .slice(0, namedCount)
              .map((schedule) => schedule.name)
              .join(t('schedule.listJoin')),
          })}
        </Text>
      )}
      {isExpanded && (
        <View style={styles.schedules}>
          {schedules.map((schedule) => (
            <TextLink
              key={schedule.id}
              label={schedule.name}
              hasCaret
              onPress={() => leaveTo(() => onOpenSchedule(schedule))}
            />
          ))}
        </View>
      )}
      {schedules.length > namedCount && (
        <View style={styles.toggle}>
          <TextLink
            label={toggleLabel}
            aria-label={`${name} · ${toggleLabel}`}
            onPress={() => updates.toggle(key)}
          />
        </View>
      )}
    </UpdateCard>
  )
}

type AutomationScheduleStatusProps = {
  status: string
  /** By its name, once it should have confirmed the schedule. */
  unconfirmedDevice?: string
  /**
   * Used by the link alone; the plain status can't be pressed.
   */
  onPress: () => void
}

/** On a schedule's card. It's as high whatever it says, so that the cards below stay under the finger. */
export function AutomationScheduleStatus(props: AutomationScheduleStatusProps) {
  // The device's name decides what is shown: without it the status as plain text, with it a link
  // in place of the status. The name itself goes into the spoken label.
  const { status, unconfirmedDevice: name, onPress } = props
  const t = useTx()
  return (
    <View style={styles.status}>
      {name === undefined ? (
        <Text kind="label" numberOfLines={2}>
          {status}
        </Text>
      ) : (
        <TextLink
          label={t('automationUpdates.cardStatus')}
          aria-label={t('automationUpdates.cardStatusNamed', { name })}
          hasCaret
          onPress={onPress}
        />
      )}
    </View>
  )
}

/**
 * The negative margins take 8 off the line's minimum height of 36, so it needs 28 in the layout
 * while keeping the larger area for pressing.
 */
const styles = StyleSheet.create({
  schedules: { alignItems: 'flex-start', gap: 16, paddingVertical: 6 },
  toggle: { alignItems: 'flex-start' },
  // High enough for two lines, which reach into the gaps around them.
  line: { justifyContent: 'center', minHeight: 36, marginVertical: -4 },
  status: { alignItems: 'flex-start', justifyContent: 'center', minHeight: 24 },
})
