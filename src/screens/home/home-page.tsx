import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { type ReactNode, useState } from 'react'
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
import { system } from '../../platform/system'
import { useDevices } from '../../state/devices'
import { useGarden } from '../../state/garden'
import { PREVIEW_MULTI_CHANNEL_LIGHT_ID } from '../../state/preview'
import {
  darkColors,
  Message,
  Placeholder,
  PrimaryButton,
  Rings,
  SHOW_CONTROLLER_STRIP_PREVIEW,
  useTabBarHeight,
  useWindowSize,
} from '../../ui'
import { useAppNavigation } from '../navigation'
import { ChannelConfirmation } from './channel-confirmation'
import { ControllerStripPreviewCard } from './controller-strip-preview-card'
import { HomeCard } from './home-card'
import { HomeHeader } from './home-header'
import { createHomePull, type HomePull } from './home-pull'
import { usesNativeHomeRefresh } from './home-refresh'
import { scaled } from './home-scale'
import { useChannelActions } from './use-channel-actions'
import { useHomeCards } from './use-home-list'
import { useHomeRefresh, useRefreshOnFocus } from './use-home-refresh'
import { useHomeSwitches } from './use-home-switches'

const pullsNatively = usesNativeHomeRefresh(system.platform)

/** The garden in use: favourites on top, then its devices. Only the cards near the screen are drawn. */
export function HomePage() {
  const insets = useSafeAreaInsets()
  const tabBarHeight = useTabBarHeight()
  const { height } = useWindowSize()
  const { entries, state, hasDevices } = useHomeCards()
  const switches = useHomeSwitches()
  const channelActions = useChannelActions()
  const { refreshing, refresh } = useHomeRefresh()
  const [pull] = useState(() => createHomePull(refresh))
  const [listTop, setListTop] = useState(insets.top + scaled(100))
  const loadMore = useLoadMore()
  useRefreshOnFocus()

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
        renderItem={({ item }) => (
          <Pulled pull={pull}>
            <HomeCard entry={item} switches={switches} channelActions={channelActions} />
          </Pulled>
        )}
        ListHeaderComponent={
          <View onLayout={placeList}>
            <HomeHeader switches={switches} />
            {SHOW_CONTROLLER_STRIP_PREVIEW && <StripPreview />}
            <PullSpinner pull={pull} />
          </View>
        }
        ListEmptyComponent={
          <Pulled pull={pull}>{state === 'loading' ? <Waiting /> : <Empty hasDevices={hasDevices} />}</Pulled>
        }
        ListFooterComponent={<MoreIsRead />}
        initialNumToRender={8}
        maxToRenderPerBatch={8}
        windowSize={7}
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
      <ChannelConfirmation actions={channelActions} />
    </View>
  )
}

function useLoadMore() {
  const hasMore = useDevices((hub) => hub.cloudDevicesHasMore)
  const loadMoreCloudDevices = useDevices((hub) => hub.loadMoreCloudDevices)
  return () => {
    if (hasMore) loadMoreCloudDevices().catch(() => {})
  }
}

const Pulled = ({ pull, children }: { pull: HomePull; children: ReactNode }) => (
  <Animated.View style={[styles.card, { transform: [{ translateY: pull.offset }] }]}>
    {children}
  </Animated.View>
)

const PullSpinner = ({ pull }: { pull: HomePull }) => (
  <Animated.View aria-hidden style={[styles.spinner, { opacity: pull.spinnerOpacity }]}>
    <ActivityIndicator color={darkColors.amberBright} />
  </Animated.View>
)

function Waiting() {
  const t = useTx()
  return <Placeholder count={3} label={t('home.loadingDevices')} />
}

function Empty({ hasDevices }: { hasDevices: boolean }) {
  const t = useTx()
  const navigation = useAppNavigation()
  const canEdit = useGarden((garden) => garden.canEdit)
  return hasDevices ? (
    <Message icon={LightbulbIcon} title={t('home.emptyAreaTitle')} body={t('home.emptyAreaBody')} />
  ) : (
    <Message icon={LightbulbIcon} title={t('home.emptyTitle')} body={t('home.emptyBody')}>
      {canEdit && (
        <PrimaryButton
          label={t('home.addDevice')}
          icon={PlusIcon}
          onPress={() => navigation.navigate('AddDevice')}
        />
      )}
    </Message>
  )
}

function MoreIsRead() {
  const isReading = useDevices((hub) => hub.loadingMoreCloudDevices)
  return isReading ? <ActivityIndicator color={darkColors.mutedStrong} style={styles.more} /> : null
}

function StripPreview() {
  const navigation = useAppNavigation()
  const open = () =>
    navigation.navigate('MultiChannelLightDevice', { deviceId: PREVIEW_MULTI_CHANNEL_LIGHT_ID })
  return <ControllerStripPreviewCard onOpen={open} />
}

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
