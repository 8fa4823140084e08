/*
 * Shows one watering zone as a card with its photo, name, next runs and manual duration, plus a
 * menu button for its actions. planOfSite works out the coming starts from the snapshot and the
 * confirmed programs, and useComingRuns turns them, or the reason there are none, into lines of
 * text. The same lines serve the eye and the label read by screen readers. Pressing the card opens
 * the detail screen, while the menu can also turn the zone on or off.
 */
import { DotsThreeVerticalIcon } from 'phosphor-react-native/src/icons/DotsThreeVertical'
import { TimerIcon } from 'phosphor-react-native/src/icons/Timer'
import { StyleSheet, View } from 'react-native'
import { formatDayAndTime, tx, useTx } from '../../../i18n'
import type { TidroSite } from '../../../irrigation'
import { darkColors, GlassCard, IconButton, Pressable, showDialog, Text, withFacts } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { useNow } from '../../use-now'
import { type TidroDeviceCommands, useTidroDevice } from '../device'
import { formatDuration } from '../rules'
import { SitePhoto } from './site-photo'
import { planOfSite } from './site-plan'

export function SiteCard({ site }: { site: TidroSite }) {
  const t = useTx()
  const navigation = useAppNavigation()
  const { number: siteNumber, name, disabled } = site
  const deviceId = useTidroDevice((device) => device.deviceId)
  // Busy is tracked by zone number, so switching one zone locks only its own menu and leaves the
  // other cards usable.
  const canChange = useTidroDevice((device) => device.canEdit && !device.busySites.has(siteNumber))
  const onSetDisabled = useTidroDevice((device) => device.onSetDisabled)
  const comingRuns = useComingRuns(site)
  const manual = t('tidro.sites.manual', { duration: formatDuration(site.manualDurationSeconds) })
  // Shared by the press on the card and the entry in the menu, so both lead to the same place.
  const open = () => navigation.navigate('IrrigationSiteDetail', { deviceId, siteNumber })

  // The large area is a single button, so its label gathers what the texts inside it say. The menu
  // button stands beside it and not within, which gives it a press of its own. Only the first line
  // is emphasised, and only if it really announces a run and not a reason for rest.
  return (
    <GlassCard flat style={[styles.card, disabled && styles.dimmed]}>
      <Pressable
        role="button"
        aria-label={withFacts(
          t('tidro.sites.viewDetailA11y', { name }),
          disabled && t('tidro.sites.disabled'),
          ...comingRuns.texts,
          manual,
        )}
        onPress={open}
        style={styles.body}
      >
        <View style={styles.picture}>
          <SitePhoto photoPath={site.photoPath} isLit={!disabled} style={styles.photo} />
          <View style={[styles.strip, disabled && styles.disabledStrip]}>
            <Text kind="label" isStrong color="text">
              {siteNumber}
            </Text>
            {disabled && (
              <Text kind="badge" color="text" numberOfLines={1} style={styles.shrinking}>
                {t('tidro.sites.disabled')}
              </Text>
            )}
          </View>
        </View>
        <View style={styles.texts}>
          <Text kind="name" color={disabled ? 'mutedStrong' : 'text'}>
            {name}
          </Text>
          {comingRuns.texts.map((text, place) => (
            <Text key={text} kind="detail" color={comingRuns.isAny && place === 0 ? 'text' : 'mutedStrong'}>
              {text}
            </Text>
          ))}
          <View style={styles.line}>
            <TimerIcon size={13} color={darkColors.mutedStrong} />
            <Text kind="detail">{manual}</Text>
          </View>
        </View>
      </Pressable>
      <IconButton
        icon={DotsThreeVerticalIcon}
        variant="plain"
        diameter={44}
        aria-label={t('tidro.sites.actionsA11y', { name })}
        disabled={!canChange}
        onPress={() => showActions(site, { onSetDisabled, open })}
        style={!canChange && styles.disabled}
      />
    </GlassCard>
  )
}

/**
 * Gives one line or two. isAny tells the card whether the first line is a real start, because a
 * reason for rest has the same shape.
 */
function useComingRuns(site: TidroSite): { texts: string[]; isAny: boolean } {
  const t = useTx()
  const now = useNow()
  const capabilities = useTidroDevice((device) => device.capabilities)
  const snapshot = useTidroDevice((device) => device.snapshot)
  const confirmedPrograms = useTidroDevice((device) => device.confirmedPrograms)
  // The plan depends on now, so the lines move on as useNow delivers a new time.
  const plan = planOfSite({ capabilities, snapshot, confirmedPrograms }, site, now)
  // starts is null, not empty, when nothing is coming, and because then names the reason.
  if (plan.starts === null) return { texts: [t(restTexts[plan.because])], isAny: false }

  // Counts on at least one start whenever starts isn't null, since next is formatted without a
  // check. With three starts, the first fills the upper line and the other two share the lower
  // one, joined by a dot.
  const [next, ...later] = plan.starts
  const nextText = t('tidro.sites.nextRun', { time: formatDayAndTime(next) })
  const laterText = t('tidro.sites.later', { times: later.map(formatDayAndTime).join(' · ') })
  return { texts: later.length > 0 ? [nextText, laterText] : [nextText], isAny: true }
}

/**
 * Has one text for each reason planOfSite can give. A new reason needs an entry here, as the
 * lookup above has no fallback.
 */
const restTexts = {
  master: 'tidro.control.masterFollow',
  paused: 'tidro.paused',
  none: 'tidro.sites.noNextRun',
  unknown: 'tidro.sites.noKnownRun',
} as const

type SiteActions = Pick<TidroDeviceCommands, 'onSetDisabled'> & { open: () => void }

/**
 * The site is taken as it was when the button was pressed, and the dialog keeps showing that
 * state.
 */
function showActions(site: TidroSite, { onSetDisabled, open }: SiteActions) {
  // A zone still named by its number would have the same text as title and message, so the message
  // is left out then.
  const zone = tx('tidro.zoneN', { n: site.number })
  showDialog({
    title: site.name,
    message: site.name === zone ? undefined : zone,
    buttons: [
      {
        text: tx(site.disabled ? 'tidro.sites.enableZone' : 'tidro.sites.disableZone'),
        // Sends the wanted state, not a toggle command: for a disabled zone the value is false.
        // The promise is not awaited here.
        onPress: () => void onSetDisabled(site, !site.disabled),
      },
      { text: tx('tidro.sites.viewDetail'), onPress: open },
      { text: tx('common.cancel'), style: 'cancel' },
    ],
    isDismissable: true,
  })
}

/**
 * The negative outlineOffset in body draws the outline inside the edge of the button, and strip
 * lies over the top of the photo.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', paddingRight: 4 },
  dimmed: { opacity: 0.8 },
  body: { flex: 1, flexDirection: 'row', minHeight: 104, outlineOffset: -3 },
  picture: { width: '30%' },
  photo: { flex: 1 },
  strip: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    flexDirection: 'row',
    alignItems: 'baseline',
    gap: 6,
    paddingHorizontal: 10,
    paddingVertical: 3,
    backgroundColor: 'rgba(8,13,18,0.62)',
  },
  disabledStrip: { backgroundColor: 'rgba(124,55,48,0.86)' },
  shrinking: { flexShrink: 1 },
  texts: { flex: 1, gap: 2, justifyContent: 'center', paddingVertical: 12, paddingLeft: 14 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  disabled: { opacity: 0.42 },
})
