/*
 * Puts together the page for watering by hand: notices on top, then a card for each site that
 * isn't disabled. The notices and selection buttons read the device themselves and render nothing
 * when they have nothing to say, so the tab needn't know their conditions. Cards get a site number
 * and look up the rest. What the user asks for goes back through the device's commands, and the
 * page changes when the device's values do.
 */
import { StyleSheet, View } from 'react-native'
import { useShallow } from 'zustand/react/shallow'
import { formatTime, tx, useTx } from '../../../i18n'
import { lastDownloadedProgram, type TidroSite } from '../../../irrigation'
import { Section, showDialog, ViewOnlyNotice } from '../../../ui'
import { useNow } from '../../use-now'
import { OfflineNotice, useTidroDevice } from '../device'
import { InlineNotice, MiniButton, Pane } from '../kit'
import { siteName } from '../programs/program-texts'
import { anyZoneIsOpen, anyZoneIsUncertain, selectableControlSites } from '../rules'
import { batteryReminderNote } from '../settings/battery-settings'
import { turnsAfterStop } from './coming-turns'
import { ZoneControlCard } from './zone-control-card'

/** Watering by hand. */
export function ControlTab() {
  const t = useTx()
  const canEdit = useTidroDevice((device) => device.canEdit)
  const channelCount = useTidroDevice((device) => device.capabilities.channelCount)
  const isPaused = useTidroDevice(
    ({ connected, snapshot }) => connected && snapshot?.settings?.standby === true,
  )
  // The filter makes a new array each time, so it is compared by its numbers. A change within a
  // site, such as its duration, then doesn't render the whole tab again.
  const siteNumbers = useTidroDevice(
    useShallow((device) => device.sites.filter((site) => !site.disabled).map((site) => site.number)),
  )
  // No sites at all means that they couldn't be read.
  const isNoneControllable = useTidroDevice(
    ({ sites, snapshot }) =>
      sites.length > 0 && selectableControlSites(sites, snapshot?.settings ?? null).length === 0,
  )

  return (
    <Pane>
      {!canEdit && <ViewOnlyNotice />}
      <OfflineNotice body={t('tidro.connectFirstSync')} />
      <UncertaintyNotice />
      <ComingTurnsNotice />
      <BatteryNotice />
      {isPaused && <InlineNotice kind="warning" title={t('tidro.paused')} body={t('tidro.pausedBody')} />}
      <Section title={t('tidro.control.manualTitle', { count: channelCount })} action={<SelectionButtons />}>
        {siteNumbers.map((siteNumber) => (
          <ZoneControlCard key={siteNumber} siteNumber={siteNumber} />
        ))}
        {isNoneControllable && (
          <InlineNotice
            kind="warning"
            title={t('tidro.control.noZonesTitle')}
            body={t('tidro.control.noZonesBody')}
          />
        )}
      </Section>
    </Pane>
  )
}

/** After a lost answer, with the way to find out. */
function UncertaintyNotice() {
  const t = useTx()
  // Without a link the valves couldn't be asked, so the notice waits for one.
  const isUncertain = useTidroDevice(({ connected, snapshot }) => connected && anyZoneIsUncertain(snapshot))
  // While the answer is awaited the button is disabled, so that a second press doesn't ask again.
  const isReading = useTidroDevice((device) => device.readingValves)
  const onReadValves = useTidroDevice((device) => device.onReadValves)
  if (!isUncertain) return null
  return (
    <InlineNotice kind="warning" title={t('tidro.unsynced')} body={t('tidro.control.uncertainBody')}>
      <MiniButton
        label={t(isReading ? 'tidro.syncing' : 'tidro.control.readStatus')}
        active
        disabled={isReading}
        onPress={onReadValves}
      />
    </InlineNotice>
  )
}

/** "All closed" isn't the end of a rotation. */
function ComingTurnsNotice() {
  const t = useTx()
  // The clock is read here and not in the tab, so that its ticking renders this notice without the
  // cards.
  const now = useNow()
  const capabilities = useTidroDevice((device) => device.capabilities)
  const snapshot = useTidroDevice((device) => device.snapshot)
  const confirmedPrograms = useTidroDevice((device) => device.confirmedPrograms)
  const closedByHandAt = useTidroDevice((device) => device.closedByHandAt)
  const sites = useTidroDevice((device) => device.sites)
  // Without a link or the right to edit the button is left out, but the warning stays, since the
  // water will come all the same.
  const canDisable = useTidroDevice((device) => device.connected && device.canEdit)
  const isDisabling = useTidroDevice((device) => device.busySites.size > 0)
  const onDisableComing = useTidroDevice((device) => device.onDisableComing)
  // Worked out anew as time passes: a zone drops out once its start has come, and the notice goes
  // with the last one. With starts at 6:10, 6:20 and 6:30 and a stop at 6:05, two zones are left
  // at 6:12.
  const turns = turnsAfterStop({ capabilities, snapshot, confirmedPrograms, closedByHandAt }, now)
  const [next] = turns
  // The same program that turnsAfterStop worked with, needed here for its tag.
  const program = lastDownloadedProgram(confirmedPrograms)
  if (!next || !program) return null

  // Turns carry just a site's number, while the dialog needs names and the command needs whole
  // sites. The result is in the order of the sites, so the next turn is taken from the turns and
  // not from here.
  const coming = sites.filter(({ number }) => turns.some(({ siteNumber }) => siteNumber === number))
  const name = siteName(next.siteNumber, sites.find(({ number }) => number === next.siteNumber)?.name)
  return (
    <InlineNotice
      kind="warning"
      title={t('tidro.control.watersNext', { name, time: formatTime(next.startsAt) })}
      body={t('tidro.programs.keepsRunningNoPause', { tag: program.tag })}
    >
      {canDisable && (
        <MiniButton
          label={t('tidro.control.disableComing')}
          active
          disabled={isDisabling}
          onPress={() => askToDisable(coming, () => void onDisableComing(coming))}
        />
      )}
    </InlineNotice>
  )
}

/**
 * Uses tx and not the hook because it runs on a press, outside rendering. The sites are those of
 * the moment of the press: one whose turn begins while the dialog is open stays in the list.
 */
const askToDisable = (sites: readonly TidroSite[], disable: () => void) =>
  showDialog({
    title: tx('tidro.control.disableComingTitle'),
    message: tx('tidro.control.disableComingBody', {
      names: sites.map(({ name }) => name).join(tx('tidro.listSep')),
    }),
    buttons: [
      { text: tx('common.cancel'), style: 'cancel' },
      { text: tx('tidro.control.disable'), onPress: disable },
    ],
  })

function BatteryNotice() {
  // Compared by its fields, so that an equal note doesn't render the notice again.
  const note = useTidroDevice(useShallow((device) => batteryReminderNote(device.batteryReminder)))
  if (!note || note.status === 'normal') return null
  return <InlineNotice kind="warning" title={note.text} />
}

function SelectionButtons() {
  const t = useTx()
  const hasSeveral = useTidroDevice((device) => device.capabilities.channelCount > 1)
  // Numbers and not sites, so that the shallow comparison sees equal lists as equal.
  const selectable = useTidroDevice(
    useShallow((device) =>
      selectableControlSites(device.sites, device.snapshot?.settings ?? null).map(({ number }) => number),
    ),
  )
  // The count is enough to mark "select all" as active: 3 chosen of 4 selectable leaves it
  // unmarked, 4 of 4 marks it.
  const selectedCount = useTidroDevice((device) => device.selectedZones.size)
  const select = useTidroDevice((device) => device.onSelectionChange)
  // As with the zones' own boxes.
  const isFrozen = useTidroDevice(
    ({ connected, canEdit, snapshot }) => !connected || !canEdit || anyZoneIsOpen(snapshot),
  )
  // With a single channel, or with nothing that may be chosen, there is no selection to make.
  if (!hasSeveral || selectable.length === 0) return null

  return (
    <View style={styles.buttons}>
      <MiniButton
        label={t('tidro.control.selectAll')}
        active={selectedCount > 0 && selectedCount === selectable.length}
        disabled={isFrozen}
        onPress={() => select(new Set(selectable))}
      />
      <MiniButton
        label={t('common.cancel')}
        disabled={isFrozen || selectedCount === 0}
        onPress={() => select(new Set())}
      />
    </View>
  )
}

const styles = StyleSheet.create({ buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } })
