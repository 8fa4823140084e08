/*
 * Builds the tab that switches between light groups and scenes. The section shown is kept in the
 * route's params, and it decides which list is active, what a pull refreshes and which segment is
 * marked. The plus button opens a sheet whose choice sets the section too. While the gardens are
 * unread, both lists give way to a notice.
 */
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { SquaresFourIcon } from 'phosphor-react-native/src/icons/SquaresFour'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useMayControl } from '../../state/garden'
import { IconButton, PullToRefresh, Segments, TabPage } from '../../ui'
import { GuestNotice } from '../guest-notice'
import { GardensUnread, useAreGardensUnread } from '../load-failure'
import type { TabScreenProps } from '../navigation'
import { perGarden } from '../per-garden'
import { CloudScenesHomeScreen, useScenesRefresh } from './cloud-scenes'
import { CreateSheet } from './create-sheet'
import { GroupsSection } from './groups-section'
import { useGroupsRefresh } from './use-groups-refresh'

/** The second tab: what acts together. */
export const ScenesHubScreen = perGarden(ScenesHub)

function ScenesHub({ route, navigation }: TabScreenProps<'Scenes'>) {
  const t = useTx()
  const mayControl = useMayControl()
  // Undefined while no yard is active; the subtitle then falls back to a general text.
  const yardName = useCorvane(({ activeYard }) => activeYard?.name)
  const [isCreating, setIsCreating] = useState(false)
  // Kept in the route and not in local state, so a navigation to this tab can name the section to
  // open. Without params it is the groups.
  const section = route.params?.section ?? 'groups'
  // setParams merges into the params this route already has and renders the screen again with the
  // new section.
  const show = (chosen: typeof section) => navigation.setParams({ section: chosen })
  // Both refresh hooks run on every render, since hooks can't be called conditionally. The flag
  // tells each whether its section is the one in view.
  const groups = useGroupsRefresh(section === 'groups')
  const scenes = useScenesRefresh(section === 'scenes')
  const areGardensUnread = useAreGardensUnread()
  // The page has a single pull gesture, so it takes the state and the handler of the visible
  // section.
  const { refreshing, pull } = section === 'groups' ? groups : scenes

  return (
    <>
      <TabPage
        title={t('tabs.scenes')}
        subtitle={yardName ?? t('scenes.currentYard')}
        right={
          mayControl && (
            <IconButton
              icon={PlusIcon}
              variant="plain"
              diameter={44}
              aria-label={t('sceneHub.create')}
              onPress={() => setIsCreating(true)}
            />
          )
        }
        refreshControl={<PullToRefresh refreshing={refreshing} onRefresh={pull} />}
      >
        <View style={styles.content}>
          <GuestNotice />
          <Segments
            options={[
              { value: 'groups', label: t('sceneHub.groups'), icon: SquaresFourIcon },
              { value: 'scenes', label: t('sceneHub.scenes'), icon: SparkleIcon },
            ]}
            value={section}
            onChange={show}
          />
          {/* Hidden, the scenes keep their place, but rest. */}
          <View style={(section !== 'scenes' || areGardensUnread) && styles.hidden}>
            <CloudScenesHomeScreen active={section === 'scenes'} refresh={scenes} />
          </View>
          {section === 'groups' && !areGardensUnread && (
            <GroupsSection refresh={groups} onCreate={() => navigation.navigate('UnifiedGroupEditor')} />
          )}
          {areGardensUnread && <GardensUnread />}
        </View>
      </TabPage>
      {/* Whoever comes back from the editor sees what was made. */}
      <CreateSheet isOpen={isCreating} onClose={() => setIsCreating(false)} onChoose={show} />
    </>
  )
}

/**
 * With display 'none' the scenes leave the layout but stay mounted, and so keep their state. The
 * groups section is unmounted instead when it isn't shown.
 */
const styles = StyleSheet.create({
  content: { gap: 14 },
  hidden: { display: 'none' },
})
