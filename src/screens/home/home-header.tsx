// Everything above the home tab's devices.

import { ArrowClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowClockwise'
import { BellIcon } from 'phosphor-react-native/src/icons/Bell'
import { CaretDownIcon } from 'phosphor-react-native/src/icons/CaretDown'
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { type ReactNode, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useShallow } from 'zustand/react/shallow'
import { useTx } from '../../i18n'
import { usePageTitle } from '../../platform/views/page'
import { useControllers } from '../../state/controllers'
import { useDevices } from '../../state/devices'
import { allAreas, useGarden, useMayControl } from '../../state/garden'
import {
  ChipRow,
  darkColors,
  GlassCard,
  type Icon,
  IconButton,
  LargeSectionHeader,
  Pressable,
  Text,
} from '../../ui'
import { GuestNotice } from '../guest-notice'
import { useAppNavigation } from '../navigation'
import { HomeExecutionUpdates } from '../scenes'
import { homeScale, scaled } from './home-scale'
import type { HomeTile } from './shortcuts/home-shortcuts'
import { ShortcutTile, UnreadTile } from './shortcuts/shortcut-tile'
import { HomeShortcutsPager } from './shortcuts/shortcuts-pager'
import type { HomeSwitches } from './use-home-switches'

/**
 * HomeHeader reads none of these itself: it hands them all on to Favorites, and takes what else it
 * shows from the stores.
 */
type FavoritesProps = {
  /**
   * A tile with a `shortcut` is drawn as a ShortcutTile; one without it falls back to an
   * UnreadTile made from `remembered`. An empty list brings the invitation to choose favourites,
   * unless `hasFailed` is set.
   */
  tiles: readonly HomeTile[]
  /** None could be read. */
  hasFailed: boolean
  /**
   * The same object goes to the device cards below, so tiles and cards work with one set of
   * switches.
   */
  switches: HomeSwitches
  /**
   * Run by the prompt that replaces the tiles after a failure.
   */
  onReload: () => void
}

/**
 * The device section stays in place whatever becomes of the favourites above it, and its chips
 * choose the area for the whole list.
 */
export function HomeHeader(props: FavoritesProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  // The device store's own error, not the `hasFailed` among the props, which concerns the
  // favourites. It only brings the note when something was read all the same: an error with 2
  // devices says that the list is incomplete, an error with none leaves the note out.
  const hasFailed = useDevices(({ error }) => error !== null)
  const hasDevices = useDevices(({ devices }) => devices.length > 0)
  // Controllers live in a store of their own. Without this look a garden with 0 devices and 1
  // controller would show its card but not say that the rest is unread.
  const hasControllers = useControllers(({ devices }) => devices.length > 0)
  return (
    <View style={styles.header}>
      <YardBar />
      <GuestNotice style={styles.notice} />
      <Favorites {...props} />
      <View style={styles.devices}>
        <LargeSectionHeader
          label={t('home.devicesSection')}
          note={hasFailed && (hasDevices || hasControllers) ? t('home.partlyUnread') : undefined}
          action={t('home.manageDevices')}
          onAction={() => navigation.navigate('DeviceManagement')}
        />
        <AreaChips />
      </View>
    </View>
  )
}

/**
 * Takes no props, so that HomePage can also put it above the placeholder: the garden's name, and
 * the way to another garden, are there before this one has been read.
 */
export function YardBar() {
  const t = useTx()
  const navigation = useAppNavigation()
  // Read without a null check: the bar may only be mounted once there is an active garden. Before
  // that, DevicesHomePlaceholder draws blank shapes instead.
  const yardName = useGarden(({ activeYard }) => activeYard.name)
  // Whoever may not control gets no plus button at all, rather than a disabled one. The bell is
  // there for everybody.
  const mayControl = useMayControl()

  return (
    <View style={styles.bar}>
      <View {...usePageTitle(t('tabs.home'))} style={styles.title}>
        <Pressable
          role="button"
          aria-label={`${yardName} · ${t('yards.switch')}`}
          onPress={() => navigation.navigate('YardSwitch')}
          style={styles.yard}
        >
          <Text kind="title" maxFontSizeMultiplier={1.4} numberOfLines={1} style={styles.shrinking}>
            {yardName}
          </Text>
          <CaretDownIcon size={16} color={darkColors.mutedStrong} />
        </Pressable>
      </View>
      <IconButton
        icon={BellIcon}
        variant="plain"
        diameter={44}
        aria-label={t('settings.notifications')}
        onPress={() => navigation.navigate('Notifications')}
      />
      {mayControl && (
        <IconButton
          icon={PlusIcon}
          variant="plain"
          diameter={44}
          aria-label={t('home.addDevice')}
          onPress={() => navigation.navigate('AddDevice')}
        />
      )}
    </View>
  )
}

/**
 * The order of the cases matters: a failure hides the tiles even if some are given, and the
 * invitation appears only when nothing failed and there are none.
 */
function Favorites({ tiles, hasFailed, switches, onReload }: FavoritesProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  // Kept here and not beside the tiles, because their view is gone by the time the height is
  // needed. It is 0 until tiles have been laid out once, so a failure at first sight takes just
  // the prompt's own height; after tiles 200 high the prompt's place stays at least 200 high.
  const [tilesHeight, setTilesHeight] = useState(0)
  const openGroups = () => navigation.navigate('Tabs', { screen: 'Scenes', params: { section: 'groups' } })

  return (
    <View style={styles.favorites}>
      <HomeExecutionUpdates />
      <LargeSectionHeader label={t('home.favorites')} action={t('areas.all')} onAction={openGroups} />
      {hasFailed ? (
        // As high as the tiles that stood here, so that the devices below stay where they are.
        <View style={{ minHeight: tilesHeight }}>
          <Prompt
            icon={<WarningCircleIcon size={22} color={darkColors.danger} />}
            end={ArrowClockwiseIcon}
            title={t('home.favoritesFailed')}
            hint={t('home.favoritesFailedHint')}
            onPress={onReload}
          />
        </View>
      ) : tiles.length > 0 ? (
        <View onLayout={({ nativeEvent }) => setTilesHeight(nativeEvent.layout.height)}>
          <HomeShortcutsPager
            items={tiles}
            scale={homeScale}
            renderItem={(tile) =>
              tile.shortcut ? (
                <ShortcutTile key={tile.key} shortcut={tile.shortcut} switches={switches} />
              ) : (
                <UnreadTile key={tile.key} tile={tile.remembered} />
              )
            }
          />
        </View>
      ) : (
        <Prompt
          icon={<SparkleIcon size={22} color={darkColors.amberText} />}
          end={CaretRightIcon}
          title={t('home.chooseFavorites')}
          hint={t('home.chooseFavoritesHint')}
          onPress={openGroups}
        />
      )}
    </View>
  )
}

/**
 * `icon` is a finished element, as its colour differs from case to case. `end` is a component,
 * which Prompt draws in one size and colour; it is renamed to EndIcon there because JSX takes a
 * lower-case tag for a built-in element.
 */
type PromptProps = { icon: ReactNode; end: Icon; title: string; hint: string; onPress: () => void }

/** Stands where the favourites would. */
const Prompt = ({ icon, end: EndIcon, title, hint, onPress }: PromptProps) => (
  <GlassCard flat onPress={onPress} style={styles.prompt}>
    {icon}
    <View style={styles.promptTexts}>
      <Text kind="name">{title}</Text>
      <Text>{hint}</Text>
    </View>
    <EndIcon size={18} color={darkColors.muted} />
  </GlassCard>
)

/**
 * The choice is kept in the garden store and not in this component. An area's name is both value
 * and label, so the areas Lawn and Beds give three chips: `allAreas`, Lawn, Beds.
 */
function AreaChips() {
  const t = useTx()
  // Compares the names one by one, so a new array with the same names doesn't draw the chips
  // again.
  const areas = useGarden(useShallow(({ activeYard }) => activeYard.areas))
  const selectedArea = useGarden(({ activeYard }) => activeYard.selectedArea)
  const setArea = useGarden((garden) => garden.setArea)

  return (
    <ChipRow
      options={[
        { value: allAreas, label: t('areas.all') },
        ...areas.map((area) => ({ value: area, label: area })),
      ]}
      label={t('yards.areas')}
      value={selectedArea}
      onChange={setArea}
      margin={scaled(14)}
    />
  )
}

/**
 * Scaled sizes are worked out once, when the module loads: in a window 360 wide, 12 becomes 12 ×
 * 360 / 393, rounded to 11. What is touched keeps its 44 points on narrow phones too.
 */
const styles = StyleSheet.create({
  header: { marginBottom: scaled(12) },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: scaled(58),
    // The last glyph then ends at the page's margin.
    marginRight: -11,
    marginBottom: scaled(4),
  },
  title: { flex: 1 },
  yard: { flexDirection: 'row', alignItems: 'center', gap: 7, minHeight: 44 },
  shrinking: { flexShrink: 1 },
  notice: { marginBottom: scaled(14) },
  favorites: { gap: scaled(10), marginBottom: scaled(4) },
  devices: { gap: scaled(10) },
  prompt: { flexGrow: 1, flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14, marginBottom: 20 },
  promptTexts: { flex: 1, gap: 2 },
})
