import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { HardDrivesIcon } from 'phosphor-react-native/src/icons/HardDrives'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { SlidersHorizontalIcon } from 'phosphor-react-native/src/icons/SlidersHorizontal'
import type { ComponentProps } from 'react'
import type { BleSessionState } from '../../../ble'
import type { MultiChannelController } from '../../../cloud-control'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { isOnlineInCloud, useDevices } from '../../../state/devices'
import { DeviceConnectionBadge, darkColors } from '../../../ui'
import { DeviceLine } from '../device-line'

type LocalDeviceCardProps = {
  device: LocalDevice
  /** Of its Bluetooth session; null without one. */
  connection: BleSessionState | null
  onPress: () => void
}

export function LocalDeviceCard({ device, connection, onPress }: LocalDeviceCardProps) {
  const t = useTx()
  const area = useAreaName(device.areaId)
  const isOnline = useDevices((hub) => isOnlineInCloud(hub, device))
  const identity = device.identityQuality === 'stable' ? 'management.identity' : 'management.tempIdentity'
  return (
    <ManagedCard
      icon={device.kind === 'irrigation-controller' ? PlantIcon : LightbulbIcon}
      name={device.displayName}
      details={[
        t('management.localBleMeta', { model: device.model, area }),
        `${t(identity)} · ${t(homeWord(device.homeVisible))}`,
      ]}
      status={
        <DeviceConnectionBadge
          state={connection}
          connectedRoutes={[
            ...(connection === 'ready' ? (['ble'] as const) : []),
            ...(isOnline ? (['wifi'] as const) : []),
          ]}
        />
      }
      onPress={onPress}
    />
  )
}

type ControllerCardProps = { controller: MultiChannelController; onPress: () => void }

export function ControllerCard({ controller, onPress }: ControllerCardProps) {
  const t = useTx()
  const area = useAreaName(controller.areaId)
  const { name, model, online, homeVisible } = controller
  return (
    <ManagedCard
      icon={HardDrivesIcon}
      name={name}
      details={[
        `${model} · ${area}`,
        `${t(`controllerCloud.online.${online}`)} · ${t(homeWord(homeVisible))}`,
      ]}
      onPress={onPress}
    />
  )
}

export function DraftCard({ configured, onPress }: { configured: number; onPress: () => void }) {
  const t = useTx()
  return (
    <ManagedCard
      icon={SlidersHorizontalIcon}
      name={t('management.vq12Draft')}
      details={[
        t('management.unboundController'),
        t('management.configuredNotRunnable', { count: configured }),
      ]}
      onPress={onPress}
    />
  )
}

function useAreaName(areaId: string | null): string {
  const t = useTx()
  const name = useCorvane(({ areas }) => areas.find(({ id }) => id === areaId)?.name)
  return name ?? t('areas.unassigned')
}

const homeWord = (isVisible: boolean) => (isVisible ? 'management.onHome' : 'management.notOnHome')

type ManagedCardProps = Pick<ComponentProps<typeof DeviceLine>, 'icon' | 'name' | 'details' | 'status'> & {
  onPress: () => void
}

const ManagedCard = (props: ManagedCardProps) => (
  <DeviceLine {...props}>
    <CaretRightIcon size={18} color={darkColors.muted} />
  </DeviceLine>
)
