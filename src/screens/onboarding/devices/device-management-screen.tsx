import { FolderSimpleIcon } from 'phosphor-react-native/src/icons/FolderSimple'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { StyleSheet, View } from 'react-native'
import { useShallow } from 'zustand/react/shallow'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useControllers } from '../../../state/controllers'
import { isOnlineInCloud, useDeviceSessionSnapshots, useDevices } from '../../../state/devices'
import { useGarden } from '../../../state/garden'
import {
  GlassCard,
  Intro,
  LargeSectionHeader,
  Message,
  Placeholder,
  PrimaryButton,
  Row,
  Screen,
  ScreenHeader,
} from '../../../ui'
import { configuredCount } from '../../channel-words'
import type { ScreenProps } from '../../navigation'
import { ControllerCard, DraftCard, LocalDeviceCard } from './managed-device-cards'

/** Everything that the garden's owner has put up, with the way to each device's own screen. */
export function DeviceManagementScreen({ navigation }: ScreenProps<'DeviceManagement'>) {
  const t = useTx()
  const yardName = useCorvane(({ activeYard }) => activeYard?.name)
  const workspaceName = useGarden(({ activeYard }) => activeYard.name)
  const canAdd = useCorvane(({ activeYard }) => activeYard !== null && activeYard.role !== 'guest')
  const configured = useGarden(({ activeYard }) => configuredCount(activeYard.channels))
  const isAccountReady = useCorvane(({ dataReady }) => dataReady)
  const isLoading = useDevices((hub) => hub.loading) || !isAccountReady
  const { devices, onlineIds, controllers, sessions } = useManagedDevices()
  const count = devices.length + controllers.length
  const isWaiting = count === 0 && isLoading
  const connected =
    devices.filter(({ id }) => sessions[id]?.state === 'ready' || onlineIds.includes(id)).length +
    controllers.filter(({ online }) => online === 'online').length
  const addDevice = () => navigation.navigate('AddDevice')

  return (
    <>
      <ScreenHeader
        title={t('management.title')}
        subtitle={yardName ?? workspaceName}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {!isWaiting && <Summary count={count} connected={connected} />}
        <View style={styles.section}>
          <LargeSectionHeader
            label={t('management.physical')}
            action={t('management.add')}
            onAction={canAdd ? addDevice : undefined}
          />
          <View style={styles.list}>
            {devices.map((device) => (
              <LocalDeviceCard
                key={device.id}
                device={device}
                connection={sessions[device.id]?.state ?? null}
                onPress={() =>
                  device.kind === 'irrigation-controller'
                    ? navigation.navigate('IrrigationDevice', { deviceId: device.id })
                    : navigation.navigate('LightDevice', { lightId: device.id })
                }
              />
            ))}
            {controllers.map((controller) => (
              <ControllerCard
                key={controller.id}
                controller={controller}
                onPress={() => navigation.navigate('MultiChannelLightDevice', { deviceId: controller.id })}
              />
            ))}
            {configured > 0 && (
              <DraftCard configured={configured} onPress={() => navigation.navigate('Controller')} />
            )}
            {isWaiting && <Placeholder count={3} />}
            {count === 0 && !isWaiting && <NoDevices onAdd={canAdd ? addDevice : undefined} />}
          </View>
        </View>
        <GlassCard flat>
          <Row
            icon={FolderSimpleIcon}
            title={t('home.manageGroupsScenes')}
            subtitle={t('home.manageGroupsScenesHint')}
            onPress={() => navigation.popTo('Tabs', { screen: 'Scenes', params: { section: 'groups' } })}
          />
        </GlassCard>
      </Screen>
    </>
  )
}

function Summary({ count, connected }: { count: number; connected: number }) {
  const t = useTx()
  if (count === 0) {
    return <Intro icon={LightbulbIcon} title={t('management.noDevices')} body={t('management.addHint')} />
  }
  return (
    <Intro
      icon={ShieldCheckIcon}
      title={t('management.physicalCount', { count })}
      body={t('management.bleConnectedCached', { connected })}
    />
  )
}

function NoDevices({ onAdd }: { onAdd?: () => void }) {
  const t = useTx()
  return (
    <Message icon={LightbulbIcon} title={t('management.noPhysical')} body={t('management.addThenManage')}>
      {onAdd && <PrimaryButton icon={PlusIcon} label={t('management.add')} onPress={onAdd} />}
    </Message>
  )
}

function useManagedDevices() {
  const devices = useDevices(
    useShallow((hub) => hub.devices.filter(({ kind }) => kind !== 'multi-channel-controller')),
  )
  const onlineIds = useDevices(
    useShallow((hub) => hub.devices.filter((device) => isOnlineInCloud(hub, device)).map(({ id }) => id)),
  )
  const bindings = useDevices((hub) => hub.bleBindings)
  return {
    devices,
    onlineIds,
    controllers: useControllers((state) => state.devices),
    sessions: useDeviceSessionSnapshots(bindings),
  }
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 14 },
  section: { gap: 10 },
  list: { gap: 8 },
})
