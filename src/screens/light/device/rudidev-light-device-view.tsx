/*
 * Lays out a light's page from props: a home page with the hero card, brightness, effects and
 * entries to other screens, or a single instrument with its notice. The panels arrive as finished
 * elements and actions leave through callbacks, so the state kept here is just the open sheet and
 * the chosen effects tab. `LightHero` still reads the light itself, which means the view has to be
 * rendered inside the control provider.
 */
import { CalendarBlankIcon } from 'phosphor-react-native/src/icons/CalendarBlank'
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { MusicNotesIcon } from 'phosphor-react-native/src/icons/MusicNotes'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { SlidersHorizontalIcon } from 'phosphor-react-native/src/icons/SlidersHorizontal'
import { type ReactNode, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import {
  BottomSheet,
  darkColors,
  GlassCard,
  GroupIcon,
  IconButton,
  LargeSectionHeader,
  Pressable,
  PrimaryButton,
  Row,
  Screen,
  ScreenHeader,
  Segments,
  Text,
} from '../../../ui'
import type { RgbColor } from '../../light-controls'
import type { DailyLightPreset } from '../daily-presets'
import { CustomizeSheet } from './customize-sheet'
import { DailyPresetsGrid } from './daily-presets-grid'
import { EntryCard } from './entry-card'
import { LightHero } from './light-hero'

/**
 * Also the last part of the title keys: an instrument page looks its title up under
 * `rudidevLight.pages`, so a new page needs a text there and a panel in `InstrumentPage`.
 */
export type LightPage = 'home' | 'color' | 'music' | 'doodle'

export type RudidevLightDeviceViewProps = {
  page?: LightPage
  name: string
  area: string
  currentEffect: string
  selectedDailyPresetId: string | null
  dailySelectionPending?: boolean
  isOn: boolean

  /**
   * Elements handed over ready-made. Creating one runs nothing: its component mounts, and its
   * hooks start, only where the view places it.
   */
  connection: ReactNode
  power: ReactNode
  brightness: ReactNode
  colorPanel: ReactNode
  musicPanel: ReactNode
  doodlePanel: ReactNode
  scenes: ReactNode
  library: ReactNode
  notice: ReactNode

  /**
   * The right to control and what the strip supports are kept apart, so the view can combine them
   * or pass them on separately.
   */
  canControl: boolean
  colorAvailable: boolean
  presetsAvailable: boolean
  dailyAvailable: boolean
  segmentAvailable: boolean
  recipeAvailable: boolean
  musicAvailable: boolean
  localReady: boolean
  /** What the light can do isn't known yet. */
  isAsking: boolean
  /**
   * Null stands both for "in no group" and for groups that couldn't be read; `areGroupsKnown`
   * tells the two apart.
   */
  groupName: string | null
  areGroupsKnown: boolean
  /** A finger is on a wheel or canvas: the page stands still. */
  gestureActive: boolean

  onBack: () => void
  onSettings: () => void
  onPreset: (color: RgbColor) => void
  onDailyPreset: (preset: DailyLightPreset) => void
  onSegments: () => void
  onCreateEffect: () => void
  onSchedule: () => void
  onGroup: () => void
  onOpenPage: (page: Exclude<LightPage, 'home'>) => void
}

/** A light strip's page: what it does now, and what else it could do. */
export function RudidevLightDeviceView(props: RudidevLightDeviceViewProps) {
  // A missing `page` counts as home. The check also narrows the type, so `InstrumentPage` can't be
  // given `home`.
  return !props.page || props.page === 'home' ? (
    <LightHome {...props} />
  ) : (
    <InstrumentPage {...props} page={props.page} />
  )
}

/**
 * The back action and the light's name are the same as on the home page, but there is no
 * brightness card or power button here.
 */
function InstrumentPage(props: RudidevLightDeviceViewProps & { page: Exclude<LightPage, 'home'> }) {
  const { page, name, notice, gestureActive, onBack } = props
  const t = useTx()
  // All three elements exist in this table, but just the one picked by `page` is rendered and
  // mounted.
  const panels = { color: props.colorPanel, music: props.musicPanel, doodle: props.doodlePanel }
  return (
    <>
      <ScreenHeader title={t(`rudidevLight.pages.${page}`)} subtitle={name} onBack={onBack} />
      <Screen scrollEnabled={!gestureActive} contentStyle={styles.page}>
        {notice}
        {panels[page]}
      </Screen>
    </>
  )
}

/**
 * The sheets are siblings of the scrolling page, not children. `gestureActive` therefore has to
 * stop the scrolling twice, on the page and in the colour sheet, or a drag on the wheel would move
 * what lies under it.
 */
function LightHome(props: RudidevLightDeviceViewProps) {
  const { canControl, localReady, isAsking, gestureActive } = props
  const t = useTx()
  // One value for both sheets, so they can't be open together. Choosing a custom colour sets
  // `color` in place of `customize`, which closes the first sheet and opens the second in one
  // update.
  const [openSheet, setOpenSheet] = useState<'customize' | 'color' | null>(null)
  // The entries get the reasons themselves, not one disabled flag, so they can tell a missing
  // right from a missing connection or an answer still awaited.
  const lock = { canControl, localReady, isAsking }
  const close = () => setOpenSheet(null)

  // The notice has two places but `canControl` picks one, so it never shows twice. The group row
  // has three outcomes: the names, "not in a group" when that is certain, and no subtitle when the
  // groups aren't known.
  return (
    <>
      <ScreenHeader
        title={props.name}
        subtitle={props.area}
        onBack={props.onBack}
        right={
          <IconButton
            icon={GearSixIcon}
            variant="plain"
            diameter={44}
            aria-label={t('light.settingsA11y')}
            onPress={props.onSettings}
          />
        }
      />
      <Screen scrollEnabled={!gestureActive} contentStyle={styles.page}>
        {!canControl && props.notice}
        <LightHero currentEffect={props.currentEffect} power={props.power} connection={props.connection} />
        {/* A failure is told late. It must not move the power button from under a finger. */}
        {canControl && props.notice}
        {props.brightness}
        <Presets {...props} onCustomize={() => setOpenSheet('customize')} />
        <EntryCard
          icon={MusicNotesIcon}
          title={t('light.modeMusic')}
          hint={t('rudidevLight.musicHint')}
          isAvailable={props.musicAvailable}
          lock={lock}
          onPress={() => props.onOpenPage('music')}
        />
        <GlassCard flat>
          <Row
            icon={CalendarBlankIcon}
            title={t('rudidevLight.schedule')}
            subtitle={t('rudidevLight.scheduleHint')}
            onPress={props.onSchedule}
          />
          <Row
            icon={GroupIcon}
            title={t('rudidevLight.group')}
            subtitle={props.groupName ?? (props.areGroupsKnown ? t('light.cloud.notInGroup') : undefined)}
            onPress={props.onGroup}
          />
        </GlassCard>
      </Screen>
      <CustomizeSheet
        visible={openSheet === 'customize'}
        lock={lock}
        canPickColor={props.colorAvailable}
        canPickPreset={props.presetsAvailable}
        canPickSegments={props.segmentAvailable}
        canCreateEffect={props.recipeAvailable}
        onClose={close}
        onPreset={props.onPreset}
        onCustomColor={() => setOpenSheet('color')}
        onSegments={props.onSegments}
        onCreateEffect={props.onCreateEffect}
      />
      <BottomSheet
        visible={openSheet === 'color'}
        scrollable
        scrollEnabled={!gestureActive}
        title={t('rudidevLight.customColor')}
        onClose={close}
      >
        {props.colorPanel}
      </BottomSheet>
    </>
  )
}

type PresetTab = 'daily' | 'presets' | 'saved'

/**
 * The effects part of the home page. `onCustomize` comes from `LightHome`, since the sheet it
 * opens belongs to that component.
 */
function Presets(props: RudidevLightDeviceViewProps & { onCustomize: () => void }) {
  const t = useTx()
  // Local, so it starts at the daily presets on each mount and isn't changed by what the light
  // plays: a running scene doesn't bring its tab forward.
  const [tab, setTab] = useState<PresetTab>('daily')

  // Just the chosen tab's content is mounted, and switching drops any state inside the one left
  // behind. The daily grid and the create button get their locks here, while the scenes and the
  // library come in as elements with their own.
  return (
    <View style={styles.presets}>
      <View style={styles.headerLine}>
        <LargeSectionHeader label={t('rudidevLight.effects')} />
        <Pressable role="button" hitSlop={12} onPress={props.onCustomize} style={styles.customize}>
          <SlidersHorizontalIcon size={16} color={darkColors.amberText} />
          <Text color="amberText">{t('rudidevLight.customize')}</Text>
        </Pressable>
      </View>
      <Segments
        isFitted
        options={[
          { value: 'daily', label: t('rudidevLight.daily') },
          { value: 'presets', label: t('rudidevLight.presets') },
          { value: 'saved', label: t('rudidevLight.saved') },
        ]}
        value={tab}
        onChange={setTab}
      />
      {tab === 'daily' && (
        <DailyPresetsGrid
          selectedId={props.selectedDailyPresetId}
          isPending={props.dailySelectionPending ?? false}
          isOn={props.isOn}
          disabled={!props.canControl || !props.dailyAvailable}
          onPreset={props.onDailyPreset}
        />
      )}
      {tab === 'presets' && props.scenes}
      {tab === 'saved' && (
        <>
          <PrimaryButton
            icon={PlusIcon}
            label={t('light.diy.newProgram')}
            disabled={!props.canControl || !props.recipeAvailable}
            onPress={props.onCreateEffect}
          />
          {props.library}
        </>
      )}
    </View>
  )
}

/**
 * The header line may wrap: where the title and the customize button don't fit side by side, as
 * with large type, the button moves to a second line.
 */
const styles = StyleSheet.create({
  page: { gap: 12, paddingTop: 12 },
  presets: { gap: 10, marginTop: 12 },
  headerLine: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 12,
  },
  customize: { flexDirection: 'row', alignItems: 'center', gap: 6 },
})
