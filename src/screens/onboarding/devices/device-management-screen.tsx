/*
 * Lists the garden's local devices and its controllers in one `FlatList`, each card leading to the
 * device's own screen. `useListState` boils loading, failure and count down to one state, which
 * decides what stands above and below the cards. These parts sit in the list's header and footer,
 * so they are drawn even when there are no cards. The draft card and the way to groups and scenes
 * don't depend on that state.
 */
import { FolderSimpleIcon } from 'phosphor-react-native/src/icons/FolderSimple'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { FlatList, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useControllers } from '../../../state/controllers'
import { isOnlineInCloud, useDeviceSessionSnapshots, useDevices } from '../../../state/devices'
import { useGarden, useMayControl } from '../../../state/garden'
import {
  darkColors,
  GlassCard,
  Intro,
  LargeSectionHeader,
  longList,
  Message,
  Placeholder,
  PrimaryButton,
  Row,
  ScreenHeader,
} from '../../../ui'
import { configuredCount } from '../../channel-words'
import { type ScreenProps, useAppNavigation } from '../../navigation'
import { DevicesUnread } from '../../unknown-devices'
import { ControllerCard, DraftCard, LocalDeviceCard } from './managed-device-cards'

/** Everything that the garden's owner has put up, with the way to each device's own screen. */
export function DeviceManagementScreen({ navigation }: ScreenProps<'DeviceManagement'>) {
  const t = useTx()
  // The list ends at least 32 above the screen's edge: an inset of 34 gives 58, none gives 32.
  const insets = useSafeAreaInsets()
  const yardName = useCorvane(({ activeYard }) => activeYard?.name)
  const workspaceName = useGarden(({ activeYard }) => activeYard.name)
  const mayControl = useMayControl()
  // Configured channels are no device yet. They get a draft card in the footer once there is at
  // least one, and don't count towards the list's state.
  const configured = useGarden(({ activeYard }) => configuredCount(activeYard.channels))
  const allDevices = useDevices((hub) => hub.devices)
  const controllers = useControllers((all) => all.devices)
  // Controllers among the hub's devices are left out because `useControllers` supplies them;
  // taking both could list one twice, under the same key. Local devices come first. `outputs` is
  // what tells the two kinds apart when a card is drawn.
  const devices = [...allDevices.filter(({ kind }) => kind !== 'multi-channel-controller'), ...controllers]
  const state = useListState(devices.length)
  const refresh = useDevices((hub) => hub.refreshHomeDevices)
  // Undefined for those who may not control the garden, which also takes the button out of
  // `NoPhysicalDevices`.
  const addDevice = mayControl ? () => navigation.navigate('AddDevice') : undefined

  return (
    <>
      <ScreenHeader
        title={t('management.title')}
        subtitle={yardName ?? workspaceName}
        onBack={navigation.goBack}
      />
      <FlatList
        data={devices}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <View style={styles.card}>
            {'outputs' in item ? <ControllerCard controller={item} /> : <LocalDeviceCard device={item} />}
          </View>
        )}
        ListHeaderComponent={
          <View style={styles.header}>
            {state === 'content' && <Summary count={devices.length} />}
            {state === 'empty' && (
              <Intro icon={LightbulbIcon} title={t('management.noDevices')} body={t('management.addHint')} />
            )}
            <LargeSectionHeader
              label={t('management.physical')}
              action={t('management.add')}
              onAction={addDevice}
            />
          </View>
        }
        ListFooterComponent={
          <View style={styles.footer}>
            {configured > 0 && (
              <DraftCard configured={configured} onPress={() => navigation.navigate('Controller')} />
            )}
            {state === 'waiting' && <Placeholder count={3} />}
            {state === 'failed' && <DevicesUnread title={t('home.devicesFailed')} onReload={refresh} />}
            {state === 'empty' && <NoPhysicalDevices onAdd={addDevice} />}
            <GroupsAndScenes />
          </View>
        }
        {...longList}
        showsVerticalScrollIndicator={false}
        style={styles.list}
        contentContainerStyle={[styles.content, { paddingBottom: Math.max(insets.bottom + 24, 32) }]}
      />
    </>
  )
}

/**
 * The order of the checks matters. Devices that are known stay visible during a reload or after a
 * failed one: two devices and an error still give `content`. Loading goes before failure, so a new
 * attempt shows placeholders even if the old error is still set.
 */
function useListState(count: number): 'content' | 'waiting' | 'failed' | 'empty' {
  const isAccountReady = useCorvane(({ dataReady }) => dataReady)
  // An account that isn't ready counts as loading, or the garden would be called empty too early.
  // The hook has to stay left of `||`: on the right it would be skipped in some renders, which
  // React forbids.
  const isLoading = useDevices((hub) => hub.loading) || !isAccountReady
  const hasFailed = useDevices((hub) => hub.error !== null)
  if (count > 0) return 'content'
  if (isLoading) return 'waiting'
  return hasFailed ? 'failed' : 'empty'
}

function Summary({ count }: { count: number }) {
  const t = useTx()
  const sessions = useDeviceSessionSnapshots(useDevices((hub) => hub.bleBindings))
  // A device that is reachable both over Bluetooth and through the cloud counts once. The selector
  // gives a number, because a filtered array would be a new value with each change of the hub.
  const connectedDevices = useDevices(
    (hub) =>
      hub.devices.filter(
        (device) =>
          device.kind !== 'multi-channel-controller' &&
          (sessions[device.id]?.state === 'ready' || isOnlineInCloud(hub, device)),
      ).length,
  )
  const onlineControllers = useControllers(
    ({ devices }) => devices.filter(({ online }) => online === 'online').length,
  )
  const isCloudSilent = useDevices((hub) => hub.isCloudSilent)
  // While the cloud is silent, the last known state of the controllers proves nothing. Two
  // connected local devices and three online controllers make 5, or 2 during the silence.
  const connected = connectedDevices + (isCloudSilent ? 0 : onlineControllers)
  return (
    <Intro
      icon={ShieldCheckIcon}
      title={t('management.physicalCount', { count })}
      body={t('management.bleConnectedCached', { connected, count: connected })}
    />
  )
}

/**
 * Without `onAdd` the message stands alone, with no button.
 */
function NoPhysicalDevices({ onAdd }: { onAdd?: () => void }) {
  const t = useTx()
  return (
    <Message icon={LightbulbIcon} title={t('management.noPhysical')} body={t('management.addThenManage')}>
      {onAdd && <PrimaryButton icon={PlusIcon} label={t('management.add')} onPress={onAdd} />}
    </Message>
  )
}

/**
 * `popTo` returns to the tabs already beneath this screen instead of stacking a second set on top,
 * and opens the groups section of the scenes there.
 */
function GroupsAndScenes() {
  const t = useTx()
  const navigation = useAppNavigation()
  return (
    <GlassCard flat style={styles.groups}>
      <Row
        icon={FolderSimpleIcon}
        title={t('home.manageGroupsScenes')}
        subtitle={t('home.manageGroupsScenesHint')}
        onPress={() => navigation.popTo('Tabs', { screen: 'Scenes', params: { section: 'groups' } })}
      />
    </GlassCard>
  )
}

const styles = StyleSheet.create({
  list: { flex: 1, backgroundColor: darkColors.ink950 },
  content: { paddingTop: 14, paddingHorizontal: 18 },
  header: { gap: 24, marginBottom: 10 },
  card: { marginBottom: 8 },
  footer: { gap: 8 },
  groups: { marginTop: 16 },
})
