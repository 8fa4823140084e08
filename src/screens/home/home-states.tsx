// What stands in place of the home tab while there is no garden to show.

import { ArrowClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowClockwise'
import { BellIcon } from 'phosphor-react-native/src/icons/Bell'
import { HouseIcon } from 'phosphor-react-native/src/icons/House'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import {
  darkColors,
  IconButton,
  Message,
  Placeholder,
  PrimaryButton,
  PullToRefresh,
  radii,
  TabPage,
  Text,
} from '../../ui'
import { useAppNavigation } from '../navigation'
import { usePull } from '../pull'
import { scaled } from './home-scale'

type YardHomeStateProps = {
  kind: 'error' | 'empty'
  /** Why reading failed. */
  message?: string | null
  /**
   * The button's action belongs to the caller and must fit `kind`: reading again for 'error',
   * creating a garden for 'empty'.
   */
  onPrimary: () => void
}

/**
 * One page for two situations, so that both keep the same title, bell and pull. `message` is shown
 * only for 'error', and only if it isn't empty; for 'empty' it is ignored.
 */
export function YardHomeState({ kind, message, onPrimary }: YardHomeStateProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  // Pulling down reads the account again in both cases, whatever `onPrimary` does. In the empty
  // state it is the way to look for a garden that somebody has just shared.
  const refresh = useCorvane((account) => account.refresh)
  // Only a `roleLeft` of exactly null tells that access to the garden is gone. With no `lostRight`
  // at all the optional chain gives undefined, which isn't null, so the usual text for having no
  // garden appears. A failure comes before both, since it says nothing about rights.
  const lostRight = useCorvane((account) => account.lostRight)
  const { refreshing, pull } = usePull(refresh)
  // Chooses icon, texts and button together, so that they can't contradict each other.
  const isFailure = kind === 'error'

  return (
    <TabPage
      title={t('home.myYard')}
      margin={scaled(14)}
      refreshControl={<PullToRefresh refreshing={refreshing} onRefresh={pull} />}
      right={
        <IconButton
          icon={BellIcon}
          variant="plain"
          diameter={44}
          aria-label={t('settings.notifications')}
          onPress={() => navigation.navigate('Notifications')}
        />
      }
      contentStyle={styles.content}
    >
      <View style={styles.middle}>
        <Message
          icon={isFailure ? WarningCircleIcon : HouseIcon}
          isFailure={isFailure}
          title={t(isFailure ? 'home.loadFailed' : 'home.noYards')}
          body={
            !isFailure && lostRight?.roleLeft === null
              ? t('yards.accessLost', { name: lostRight.yardName })
              : t(isFailure ? 'home.loadFailedBody' : 'home.noYardsBody')
          }
        >
          {isFailure && message ? (
            <View style={styles.reason}>
              <Text kind="label" style={styles.centered}>
                {message}
              </Text>
            </View>
          ) : null}
          <PrimaryButton
            label={t(isFailure ? 'common.reload' : 'home.createYard')}
            icon={isFailure ? ArrowClockwiseIcon : PlusIcon}
            kind={isFailure ? 'secondary' : 'primary'}
            onPress={onPrimary}
          />
        </Message>
      </View>
    </TabPage>
  )
}

/** The tab's shape at rest, until the garden is read. Whoever knows the garden gives the bar with its name. */
export function DevicesHomePlaceholder({ bar = <BarPlaceholder /> }: { bar?: ReactNode }) {
  // Drawn without TabPage, so the page has to keep clear of the status bar by itself.
  const insets = useSafeAreaInsets()
  return (
    <View aria-busy style={[styles.page, { paddingTop: insets.top }]}>
      {bar}
      <View style={styles.tiles}>
        {[0, 1, 2, 3].map((tile) => (
          <View key={tile} style={styles.tile} />
        ))}
      </View>
      <View style={styles.chips}>
        {[0, 1, 2, 3].map((chip) => (
          <View key={chip} style={styles.chip} />
        ))}
      </View>
      <Placeholder count={3} />
    </View>
  )
}

/**
 * As high as the least height of YardBar, scaled(58), so that little moves when the real bar takes
 * its place. The two circles stand for its buttons at the right; the automatic margin after the
 * name pushes them there.
 */
const BarPlaceholder = () => (
  <View style={styles.header}>
    <View style={styles.yardName} />
    <View style={styles.round} />
    <View style={styles.round} />
  </View>
)

/**
 * Two tiles of 49% fill 98% of a row and a third no longer fits, so the four wrap into two rows,
 * with the remaining 2% as the gap between them. The sizes of the blank shapes are fixed here and
 * have to be changed by hand when the real tiles or chips change theirs.
 */
const styles = StyleSheet.create({
  content: { flexGrow: 1 },
  middle: { flexGrow: 1, justifyContent: 'center' },
  reason: {
    alignSelf: 'stretch',
    padding: 12,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  centered: { textAlign: 'center' },

  page: { flex: 1, overflow: 'hidden', paddingHorizontal: scaled(14), backgroundColor: darkColors.ink950 },
  header: { flexDirection: 'row', alignItems: 'center', gap: scaled(14), height: scaled(58) },
  yardName: {
    width: '48%',
    height: 20,
    marginRight: 'auto',
    borderRadius: 10,
    backgroundColor: darkColors.ink760,
  },
  round: { width: 28, height: 28, borderRadius: 14, backgroundColor: darkColors.ink760 },
  tiles: {
    marginTop: scaled(42),
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    rowGap: scaled(6),
    marginBottom: scaled(24),
  },
  tile: { width: '49%', height: 96, borderRadius: radii.lg, backgroundColor: darkColors.cardPrimary },
  chips: { flexDirection: 'row', gap: 6, marginTop: scaled(42), marginBottom: 12 },
  chip: { width: 76, height: 36, borderRadius: 18, backgroundColor: darkColors.cardPrimary },
})
