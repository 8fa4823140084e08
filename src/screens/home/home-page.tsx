/*
 * Shows the garden in use as one long list: bar, favourites and area chips form its header, and
 * each device card is a row. HomePage keeps a placeholder up until the first look can be complete,
 * then mounts Garden. There the remembered places go into the hooks for cards and tiles, and the
 * places that come out are kept for the next start. One refresh serves the pull, the platform's
 * own control and the reload buttons. Where the platform has no such control, a single HomePull
 * moves the rows and fades in the spinner while the header stays still.
 */
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { memo, type ReactNode, useState } from 'react'
import {
  ActivityIndicator,
  Animated,
  FlatList,
  type LayoutChangeEvent,
  RefreshControl,
  StyleSheet,
  View,
} from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useTx } from '../../i18n'
import { SHOW_CONTROLLER_STRIP_PREVIEW } from '../../platform/build-flags'
import { system } from '../../platform/system'
import { useDevices } from '../../state/devices'
import type { HomePlaces } from '../../state/home-places'
import { useHomeShortcutFavorites } from '../../state/home-shortcut-favorites'
import { darkColors, longList, Message, Placeholder, Rings, useTabBarHeight, useWindowSize } from '../../ui'
import { NoDevices } from '../no-devices'
import { DevicesUnread } from '../unknown-devices'
import { ControllerStripPreview } from './cards/controller-strip-preview-card'
import { HomeCard, type HomeCardProps } from './cards/home-card'
import { useEmptyListState, useHomeCards } from './cards/use-home-cards'
import { HomeHeader, YardBar } from './home-header'
import { scaled } from './home-scale'
import { DevicesHomePlaceholder } from './home-states'
import { noPlaces, useRememberedPlaces, useRemembering } from './places'
import { createHomePull, type HomePull } from './refresh/home-pull'
import { usesNativeHomeRefresh } from './refresh/home-refresh'
import { type HomeReading, useHomeReading, useHomeRefresh } from './refresh/use-home-refresh'
import { useFavoriteShortcuts } from './shortcuts/use-favorite-shortcuts'
import { useHomeSwitches } from './use-home-switches'

/**
 * Chooses between two ways that must not be mixed: either the list gets a RefreshControl, or the
 * page gets the pan handlers and its own spinner. With both, one drag could be answered twice.
 */
const pullsNatively = usesNativeHomeRefresh(system.platform)

/**
 * The garden in use. One that this phone has never shown is shown once all of it is read: nobody knows before where things
 * are going to stand.
 */
export function HomePage() {
  // Read once here and passed down, so that the opening, the cards, the tiles and the remembering
  // all go by the same state.
  const reading = useHomeReading()
  const places = useRememberedPlaces()
  const { loaded } = useHomeShortcutFavorites()
  const [isOpen, setIsOpen] = useState(false)
  // Undefined places mean that the phone's memory is still being asked, so the page waits. Null
  // means a garden never shown here, which waits until reading has ended, also by failing. Known
  // places open at once, even while `reading` is still 'reading'. The favourites must be loaded in
  // each case.
  const isReady = loaded && (places === null ? reading !== 'reading' : places !== undefined)
  // Never set back: a later reading would otherwise bring the placeholder again and throw away
  // Garden with its scroll position. Setting state while rendering makes React render again at
  // once, and the check of `isOpen` keeps that from looping.
  if (isReady && !isOpen) setIsOpen(true)

  return isOpen ? (
    <Garden reading={reading} places={places ?? noPlaces} />
  ) : (
    <DevicesHomePlaceholder bar={<YardBar />} />
  )
}

type GardenProps = {
  reading: HomeReading
  /** Where things stood the last time. */
  places: HomePlaces
}

/** Favourites on top, then the devices. Only the cards near the screen are drawn. */
function Garden({ reading, places }: GardenProps) {
  const insets = useSafeAreaInsets()
  const tabBarHeight = useTabBarHeight()
  // The list counts its threshold in its own heights, not in points. In a window 720 high, 180 /
  // 720 = 0.25 asks for more about 180 points before the end.
  const { height } = useWindowSize()
  const { entries, hasDevices, toRemember: cards } = useHomeCards(reading, places.cards)
  const favorites = useFavoriteShortcuts(reading, places.tiles)
  const switches = useHomeSwitches()
  const { refreshing, pull: refresh } = useHomeRefresh()
  // Made once for each mounted Garden, because it holds the animated offset and the state of the
  // drag; a new one in every render would lose a pull under way. It keeps the `refresh` of the
  // first render for good.
  const [pull] = useState(() => createHomePull(refresh))
  // An estimate that serves until the header has been measured.
  const [listTop, setListTop] = useState(insets.top + scaled(100))
  const loadMore = useLoadMore()
  // Gets what is to be remembered, not what is drawn. As long as either part is null, nothing is
  // stored.
  useRemembering(reading, { cards, tiles: favorites.toRemember })

  // The content begins below the top inset, so the header's height is added to it: 47 + 420 puts
  // the first card at 467. The pull needs this to ignore drags that begin on the header, the
  // native control to place its spinner. It runs again whenever the header changes its height.
  function placeList({ nativeEvent }: LayoutChangeEvent) {
    const top = insets.top + nativeEvent.layout.height
    pull.placeList(top)
    setListTop(top)
  }

  return (
    <View style={styles.page} {...(!pullsNatively && pull.panHandlers)}>
      <Rings style={styles.rings} />
      <FlatList
        data={entries}
        keyExtractor={({ type, id }) => `${type}:${id}`}
        renderItem={({ item }) => <Row type={item.type} id={item.id} pull={pull} switches={switches} />}
        ListHeaderComponent={
          <View onLayout={placeList}>
            <HomeHeader
              tiles={favorites.tiles}
              hasFailed={favorites.hasFailed}
              switches={switches}
              onReload={refresh}
            />
            {SHOW_CONTROLLER_STRIP_PREVIEW && <ControllerStripPreview />}
            {!pullsNatively && <PullSpinner pull={pull} isSpinning={refreshing} />}
          </View>
        }
        ListEmptyComponent={
          <Pulled pull={pull}>
            <NoCards hasDevices={hasDevices} onReload={refresh} />
          </Pulled>
        }
        ListFooterComponent={<MoreIsRead />}
        {...longList}
        // Read on well before the last card is reached.
        onEndReached={loadMore}
        onEndReachedThreshold={180 / height}
        onScroll={({ nativeEvent }) => pull.scroll(nativeEvent.contentOffset.y)}
        scrollEventThrottle={16}
        bounces={false}
        overScrollMode="never"
        refreshControl={
          pullsNatively ? (
            <RefreshControl
              refreshing={refreshing}
              onRefresh={refresh}
              colors={[darkColors.amberBright]}
              progressBackgroundColor={darkColors.cardPrimary}
              progressViewOffset={listTop}
            />
          ) : undefined
        }
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, { paddingTop: insets.top, paddingBottom: tabBarHeight + 24 }]}
      />
    </View>
  )
}

/**
 * The end of the list can be reached repeatedly, so the function does nothing once the store has
 * no more to give.
 */
function useLoadMore() {
  const hasMore = useDevices((hub) => hub.cloudDevicesHasMore)
  const loadMoreCloudDevices = useDevices((hub) => hub.loadMoreCloudDevices)
  return () => {
    // Without the catch a failed page would be an unhandled rejection. The cards already there
    // stay.
    if (hasMore) loadMoreCloudDevices().catch(() => {})
  }
}

/** The list asks for all its rows again with every few that come into view. */
const Row = memo(({ pull, ...card }: HomeCardProps & { pull: HomePull }) => (
  <Pulled pull={pull}>
    <HomeCard {...card} />
  </Pulled>
))

/**
 * Rows and the empty state are moved by a transform, which changes no layout, so the list needn't
 * measure anything while it follows the finger. With native pulling the offset stays 0.
 */
const Pulled = ({ pull, children }: { pull: HomePull; children: ReactNode }) => (
  <Animated.View style={[styles.card, { transform: [{ translateY: pull.offset }] }]}>
    {children}
  </Animated.View>
)

/** Turns only while it can be seen: phones and browsers draw anew for every one that turns. */
const PullSpinner = ({ pull, isSpinning }: { pull: HomePull; isSpinning: boolean }) => (
  <Animated.View aria-hidden style={[styles.spinner, { opacity: pull.spinnerOpacity }]}>
    <ActivityIndicator animating={isSpinning} hidesWhenStopped={false} color={darkColors.amberBright} />
  </Animated.View>
)

/**
 * Stands only where the list has no entries. Loading and failure are ruled out first, since until
 * then an empty list doesn't prove that there is nothing.
 */
function NoCards({ hasDevices, onReload }: { hasDevices: boolean; onReload: () => void }) {
  const t = useTx()
  const state = useEmptyListState()
  if (state === 'loading') return <Placeholder count={3} label={t('home.loadingDevices')} />
  if (state === 'failed') return <DevicesUnread title={t('home.devicesFailed')} onReload={onReload} />
  // With devices in the garden, an empty list is put down to the chosen area; without them the
  // user is shown that there are none yet.
  return hasDevices ? <NoneInArea /> : <NoDevices />
}

function NoneInArea() {
  const t = useTx()
  return <Message icon={LightbulbIcon} title={t('home.emptyAreaTitle')} body={t('home.emptyAreaBody')} />
}

/**
 * Listens to the store by itself, so that the start and end of reading on redraw the footer and
 * not the whole list.
 */
function MoreIsRead() {
  const t = useTx()
  const isReading = useDevices((hub) => hub.loadingMoreCloudDevices)
  return isReading ? (
    <ActivityIndicator
      color={darkColors.mutedStrong}
      aria-label={t('home.loadingDevices')}
      style={styles.more}
    />
  ) : null
}

/**
 * The spinner hangs below the header's lower edge, in the gap that opens when the rows move down
 * by scaled(48). It takes no touches, as it lies over the first card at rest.
 */
const styles = StyleSheet.create({
  page: { flex: 1, overflow: 'hidden', backgroundColor: darkColors.ink950 },
  rings: { position: 'absolute', top: 0, left: 0, right: 0 },
  content: { paddingHorizontal: scaled(14) },
  card: { marginBottom: scaled(6) },
  spinner: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: -scaled(36),
    alignItems: 'center',
    pointerEvents: 'none',
  },
  more: { marginVertical: 12 },
})
