/*
 * Lists the automations of the active garden, one kind at a time, and leads to their editors.
 * Schedules of controllers and of the garden are joined, put in a steady order and narrowed to a
 * device if the route names one; linkages come straight from the garden. One set of reads feeds
 * the cards' actions, the notices about updates, the progress and the pull to refresh. Creating
 * goes from the plus button or the empty state to the editor that fits the kind.
 */
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { FlatList, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import type { ScheduleDefinition } from '../../../domain'
import { useTx } from '../../../i18n'
import { useControllerSchedules } from '../../../state/controller-schedules'
import { type Linkage, useGarden, useMayControl } from '../../../state/garden'
import {
  darkColors,
  IconButton,
  longList,
  Placeholder,
  PullToRefresh,
  Rings,
  Segments,
  TabTitle,
  Text,
  useTabBarHeight,
} from '../../../ui'
import { GuestNotice } from '../../guest-notice'
import { GardensUnread, LoadFailure, useAreGardensUnread } from '../../load-failure'
import type { TabScreenProps } from '../../navigation'
import { perGarden } from '../../per-garden'
import { filterSchedulesForTarget } from '../schedule-card-copy'
import { AutomationScheduleUpdates } from '../updates/automation-schedule-updates'
import { useAutomationScheduleUpdates } from '../updates/use-automation-schedule-updates'
import { AutomationEmptyState } from './automation-empty-state'
import { automationKinds, wordsOf } from './automation-kinds'
import { ControllersFailed, TargetFilter } from './automation-notices'
import { CreateSheet } from './create-sheet'
import { LinkageCard } from './linkage-card'
import { ScheduleCard } from './schedule-card'
import { type AutomationKind, allSchedules, kindToShow } from './shown-automations'
import { useAutomationActions } from './use-automation-actions'
import { useReadingProgress } from './use-reading-progress'
import { useScheduleReads } from './use-schedule-reads'
import { useSteadyOrder } from './use-steady-order'
import { useTargetHere } from './use-target-here'

/** The third tab: what happens by itself. The chosen kind stays also in another garden. */
export function AutomationHomeScreen(props: TabScreenProps<'Automation'>) {
  // Lives above the part that is wrapped per garden and goes down as a prop, so it doesn't depend
  // on what becomes of that part's own state.
  const [kind, setKind] = useState<AutomationKind>('fixed-time')
  return <AutomationOfGarden kind={kind} onKindChange={setKind} {...props} />
}

/**
 * Wrapped once, outside of any draw: a wrapper made while drawing would be a new component each
 * time and lose the state within.
 */
const AutomationOfGarden = perGarden(AutomationHome)

type AutomationHomeProps = TabScreenProps<'Automation'> & {
  kind: AutomationKind
  onKindChange: (kind: AutomationKind) => void
}

function AutomationHome({ kind, onKindChange, navigation, route }: AutomationHomeProps) {
  const t = useTx()
  const insets = useSafeAreaInsets()
  const tabBarHeight = useTabBarHeight()
  const [isCreating, setIsCreating] = useState(false)
  const yard = useGarden(({ activeYard }) => activeYard)
  const areGardensUnread = useAreGardensUnread()
  const mayControl = useMayControl()
  const ofControllers = useControllerSchedules(({ schedules }) => schedules)
  // What follows goes by this result and not by the route's own target; where it is missing, the
  // tab counts as unfiltered.
  const targetHere = useTargetHere(route.params?.target)
  const target = targetHere?.ref

  const reads = useScheduleReads()
  // The joined list stays whole here, as the updates below are given it together with the target;
  // the tab itself shows only ofTarget.
  const schedules = useSteadyOrder(allSchedules(ofControllers, yard.schedules))
  const ofTarget = filterSchedulesForTarget(schedules, target)
  // An effect event sees the newest kind and schedules without making the effect depend on them.
  // Were the kind a dependency, tapping another segment would run the effect again and could undo
  // the choice.
  const showTarget = useEffectEvent(() => onKindChange(kindToShow(ofTarget, kind)))
  const hasSchedules = ofTarget.length > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: a phone that is new here has yet to read them
  useLayoutEffect(() => {
    // Runs when the target changes, and again when its first schedules arrive or its last one
    // goes. As a layout effect it changes the kind before the screen is painted. Without a target
    // the chosen kind is left alone.
    if (target) showTarget()
  }, [target, hasSchedules])
  const actions = useAutomationActions(reads)
  const updates = useAutomationScheduleUpdates({
    schedules,
    target,
    kind,
    canEdit: mayControl,
    observationExpired: reads.observationExpired,
    lightTables: reads.tables,
    lightReadErrors: reads.readErrors,
    readLight: reads.readLight,
    watchAgain: reads.watchAgain,
  })

  // Linkages are not narrowed to the target, which is why the filter's notice is hidden for them
  // too.
  const automations: readonly (ScheduleDefinition | Linkage)[] =
    kind === 'state-change' ? yard.linkages : ofTarget.filter((schedule) => schedule.kind === kind)
  const { progress, lacksDevices } = useReadingProgress(kind, reads)
  // A schedule without a delivery binding doesn't count, nor does one of another kind than the one
  // shown.
  const isOnDevice = (schedule: ScheduleDefinition) => schedule.kind === kind && schedule.deliveryBinding
  // Kept automations are counted while reading still goes on, but an empty list only after it is
  // done: two entries while waiting give a count of 2, none while waiting gives a blank heading
  // instead of a 0.
  const isCounted = automations.length > 0 || progress === 'read'

  /** Whoever comes back from the editor sees what was made, whichever device it is for. */
  function create(newKind: AutomationKind) {
    // The kind is set along with clearing the target; with the target gone, the layout effect
    // above can't switch to another kind.
    onKindChange(newKind)
    navigation.setParams({ target: undefined })
    // Linkages have an editor of their own, which needs no kind; both kinds of schedule share the
    // other one and are told apart by the parameter.
    if (newKind === 'state-change') navigation.navigate('LinkageEditor')
    else navigation.navigate('ScheduleEditor', { source: 'automation', kind: newKind })
  }

  // An item with a `trigger` is a linkage, any other a schedule. For an empty list the order of
  // the checks matters: unread gardens come first, then waiting, then failure, and only what is
  // left may say that there are no automations. Without devices the plus button leads to adding
  // one instead of opening the sheet.
  return (
    <View style={styles.page}>
      <Rings style={styles.rings} />
      <FlatList
        {...longList}
        data={automations}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) =>
          'trigger' in item ? (
            <LinkageCard linkage={item} actions={actions} />
          ) : (
            <ScheduleCard schedule={item} actions={actions} updates={updates} />
          )
        }
        ListHeaderComponent={
          <View style={styles.header}>
            <View style={styles.top}>
              <TabTitle
                title={t('tabs.automation')}
                subtitle={yard.name}
                right={
                  mayControl && (
                    <IconButton
                      icon={PlusIcon}
                      variant="plain"
                      diameter={44}
                      aria-label={t('automation.chooseCreateType')}
                      onPress={() => (lacksDevices ? navigation.navigate('AddDevice') : setIsCreating(true))}
                    />
                  )
                }
              />
              <GuestNotice style={styles.notice} />
              <Segments
                aria-label={t('automation.typeTabs')}
                options={automationKinds.map(({ kind: value, label, icon }) => ({
                  value,
                  label: t(label),
                  icon,
                }))}
                value={kind}
                onChange={onKindChange}
              />
            </View>
            {kind !== 'state-change' && targetHere && (
              <TargetFilter
                name={targetHere.name}
                onClear={() => navigation.setParams({ target: undefined })}
              />
            )}
            {(isCounted || (progress === 'waiting' && !areGardensUnread)) && (
              <Text kind="name" role="heading" style={styles.sectionTitle}>
                {/* Its place is kept while the number isn't known. */}
                {isCounted ? t(wordsOf(kind).count, { count: automations.length }) : ' '}
              </Text>
            )}
            {kind !== 'state-change' && (
              <AutomationScheduleUpdates
                updates={updates}
                isKnown={progress === 'read' && ofTarget.some(isOnDevice)}
                onOpenDevice={({ kind: deviceKind, deviceId }) =>
                  deviceKind === 'controller'
                    ? navigation.navigate('MultiChannelLightDevice', { deviceId })
                    : navigation.navigate('LightDevice', { lightId: deviceId })
                }
                onOpenSchedule={actions.openSchedule}
              />
            )}
          </View>
        }
        ListEmptyComponent={
          areGardensUnread ? (
            <GardensUnread />
          ) : progress === 'waiting' ? (
            <Placeholder count={3} hasPicture={false} />
          ) : progress === 'failed' ? (
            <LoadFailure title={t('errors.loadData')} onReload={reads.pull} />
          ) : (
            <AutomationEmptyState kind={kind} hasDevices={!lacksDevices} onCreate={() => create(kind)} />
          )
        }
        // It comes and goes by itself: above the list it would move what is about to be pressed.
        ListFooterComponent={kind === 'state-change' ? null : <ControllersFailed />}
        ListFooterComponentStyle={styles.footer}
        ItemSeparatorComponent={Gap}
        refreshControl={<PullToRefresh refreshing={reads.refreshing} onRefresh={reads.pull} />}
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
        contentContainerStyle={[styles.content, { paddingTop: insets.top, paddingBottom: tabBarHeight + 24 }]}
      />
      <CreateSheet isOpen={isCreating} onClose={() => setIsCreating(false)} onChoose={create} />
    </View>
  )
}

/**
 * Defined outside the screen, so that the list gets the same component at each draw and doesn't
 * mount its separators anew.
 */
const Gap = () => <View style={styles.gap} />

/**
 * The rings are taken out of the layout and lie behind the list, and the page cuts off what
 * reaches beyond it. The heading's least height keeps its line while it is blank.
 */
const styles = StyleSheet.create({
  page: { flex: 1, overflow: 'hidden', backgroundColor: darkColors.ink950 },
  rings: { position: 'absolute', top: 0, left: 0, right: 0 },
  content: { paddingHorizontal: 18 },
  header: { gap: 8, marginBottom: 8 },
  top: { marginBottom: 4 },
  notice: { marginBottom: 14 },
  sectionTitle: { minHeight: 27, marginTop: 2 },
  gap: { height: 8 },
  footer: { marginTop: 8 },
})
