/*
 * Draws one valve as a card with its name, state, switch and either the progress of its run or the
 * duration of the next. What may be done comes from presentZone; the card adds what the device
 * says about commands under way and the link, and settles how much of the state can be claimed as
 * known. Presses go out through onZonePress and selections through onSelectionChange. A master
 * valve gets neither switch, box nor duration, since it follows the others.
 */
import { StyleSheet, View } from 'react-native'
import { useShallow } from 'zustand/react/shallow'
import { tx, useTx } from '../../../i18n'
import { CheckBox, DevicePowerButton, darkColors, GlassCard, Pressable, Text } from '../../../ui'
import { useTidroDevice } from '../device'
import { ValveWaterWave } from '../kit'
import { formatDuration, type ZoneControlPresentation } from '../rules'
import { ManualDuration } from './manual-duration'
import { presentZone } from './present-zone'

/** One valve: its water while it runs, else how long it would. */
export function ZoneControlCard({ siteNumber }: { siteNumber: number }) {
  const t = useTx()
  const site = useTidroDevice((device) => device.sites.find(({ number }) => number === siteNumber))
  // presentZone builds a new object on each call, so it is compared field by field; otherwise the
  // card would render at changes that don't concern it.
  const zone = useTidroDevice(useShallow((device) => presentZone(device, siteNumber)))
  const busy = useTidroDevice((device) => device.busyZones.has(siteNumber))
  const isOpening = useTidroDevice((device) => device.openingZones.has(siteNumber))
  const isSelected = useTidroDevice((device) => device.selectedZones.has(siteNumber))
  const hasSeveral = useTidroDevice((device) => device.capabilities.channelCount > 1)
  const isConnected = useTidroDevice((device) => device.connected)
  // The wave moves just while the screen is in view and the controller linked; a run still counted
  // down without a link keeps its card but not the movement.
  const isWaterMoving = useTidroDevice((device) => device.isFocused && device.connected)
  const onZonePress = useTidroDevice((device) => device.onZonePress)
  if (!site || !zone) return null

  const { master, uncertain } = zone
  // Without the controller only a run that was seen to begin is known of, and only until its time is up.
  const isKnown = !uncertain && (isConnected || (zone.open && zone.remainingSeconds > 0))
  // An uncertain zone may be presented as open, so zone.open alone isn't enough to claim that
  // water runs. Without a link, an open zone with 120 seconds left still counts as running; at 0
  // it becomes unknown.
  const open = zone.open && isKnown
  // An uncertain zone counts here too, which hides the duration: closing it comes first.
  const mayBeOpen = open || uncertain
  // A zone that is being opened isn't open yet, but a press must take the opening back and not ask
  // for it twice. Label and action both follow this value, so they can't contradict each other.
  const willClose = mayBeOpen || isOpening
  // Not knowing outranks the rest: even with a command under way an uncertain zone is shown as
  // unsynced.
  const status = isKnown ? statusOf(zone, siteNumber, busy) : t('tidro.unsynced')
  return (
    <GlassCard
      flat
      style={[
        styles.card,
        open && styles.running,
        !mayBeOpen && !master && styles.withSlider,
        hasSeveral && isSelected && styles.selected,
      ]}
    >
      <ValveWaterWave background running={open && isWaterMoving} />
      <View style={styles.line}>
        {hasSeveral && !master && (
          <SelectionBox
            siteNumber={siteNumber}
            name={site.name}
            isChecked={isSelected}
            disabled={!zone.selectable}
          />
        )}
        <View accessible style={styles.texts}>
          <Text kind="name" aria-hidden={status.startsWith(`${site.name} · `)}>
            {site.name}
          </Text>
          <Text kind="label" color={open ? 'success' : 'mutedStrong'} style={styles.figures}>
            {status}
          </Text>
        </View>
        <View style={styles.end}>
          {isKnown && (
            // The button beside it says as much.
            <Text kind="label" aria-hidden={!master} isStrong={open} color={open ? 'success' : 'mutedStrong'}>
              {t(open ? 'tidro.control.open' : 'tidro.control.close')}
            </Text>
          )}
          {!master && (
            <DevicePowerButton
              state={isKnown ? (open ? 'on' : 'off') : 'unknown'}
              label={t(willClose ? 'tidro.control.closeName' : 'tidro.control.openName', { name: site.name })}
              pending={busy}
              disabled={!busy && !(zone.open ? zone.canClose : zone.canOpen)}
              isReversible={isOpening}
              onPress={() => onZonePress(site, willClose ? 'close' : 'open')}
            />
          )}
        </View>
      </View>
      {open && !(master && zone.totalSeconds === 0) && <RunProgress zone={zone} />}
      {!mayBeOpen && !master && <ManualDuration site={site} disabled={busy || !zone.canEditDuration} />}
    </GlassCard>
  )
}

/**
 * The order matters. A command under way hides the state that it is about to change, and a master
 * valve tells that it follows the others even while it is open.
 */
function statusOf({ master, open, remainingSeconds }: ZoneControlPresentation, n: number, busy: boolean) {
  if (busy) return tx('tidro.control.commandBusy')
  if (master) return tx('tidro.control.masterFollow')
  if (open) return tx('tidro.control.irrigating', { remaining: formatDuration(remainingSeconds) })
  return tx('tidro.control.zoneClosed', { n })
}

/**
 * The bar's width is the elapsed share in whole percent: 0.254 gives 25%.
 */
function RunProgress({ zone }: { zone: ZoneControlPresentation }) {
  const t = useTx()
  const { elapsedProgress, remainingSeconds, totalSeconds } = zone
  // A run whose total isn't known has 0 here; dashes keep it from reading as a run of no length.
  // For a master valve the card leaves the progress out in that case.
  const total = totalSeconds > 0 ? formatDuration(totalSeconds) : '--'
  return (
    <>
      <View style={styles.track}>
        <View style={[styles.done, { width: `${Math.round(elapsedProgress * 100)}%` }]} />
      </View>
      <Text kind="detail" style={styles.figures}>
        {t('tidro.control.remainingTotal', { remaining: formatDuration(remainingSeconds), total })}
      </Text>
    </>
  )
}

type SelectionBoxProps = { siteNumber: number; name: string; isChecked: boolean; disabled: boolean }

function SelectionBox({ siteNumber, name, isChecked, disabled }: SelectionBoxProps) {
  const t = useTx()
  // The whole set is needed, not just this zone's part, because a toggle hands over the complete
  // new selection.
  const selected = useTidroDevice((device) => device.selectedZones)
  const select = useTidroDevice((device) => device.onSelectionChange)

  function toggle() {
    // The device's set is read-only and shared, so the change is made in a copy.
    const next = new Set(selected)
    // delete tells whether the number was there, so one line does both ways: from 1 and 3,
    // toggling 3 leaves 1, and toggling 2 gives 1, 2 and 3.
    if (!next.delete(siteNumber)) next.add(siteNumber)
    select(next)
  }

  return (
    <Pressable
      role="checkbox"
      aria-label={t('tidro.control.selectSite', { name })}
      aria-checked={isChecked}
      aria-disabled={disabled}
      disabled={disabled}
      hitSlop={11}
      onPress={toggle}
      style={[styles.box, disabled && styles.disabled]}
    >
      <CheckBox isChecked={isChecked} />
    </Pressable>
  )
}

/**
 * Later entries in the card's style list win, so running and withSlider replace the bottom padding
 * of 14. They never meet, as the slider is shown only when the zone can't be open.
 */
const styles = StyleSheet.create({
  card: { padding: 14, gap: 10 },
  // The slider brings room of its own.
  withSlider: { paddingBottom: 2 },
  // As high as with the slider, so that the zones below stay where they are.
  running: { paddingBottom: 33 },
  selected: { borderColor: 'rgba(222,179,101,0.6)' },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  box: { marginRight: 2, borderRadius: 7 },
  disabled: { opacity: 0.42 },
  // With large text the switch goes below.
  texts: { flexGrow: 1, flexBasis: 90, gap: 2 },
  end: { flexDirection: 'row', alignItems: 'center', gap: 8, marginLeft: 'auto' },
  figures: { fontVariant: ['tabular-nums'] },
  track: { height: 4, overflow: 'hidden', borderRadius: 2, backgroundColor: darkColors.ink760 },
  done: { height: 4, borderRadius: 2, backgroundColor: darkColors.success },
})
