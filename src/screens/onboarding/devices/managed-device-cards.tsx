/*
 * Draws the cards of the device management list, for local devices, for controllers and for a
 * draft that isn't bound to one. Each card gathers its own name, area and connection from the
 * stores or its props and passes them to `ManagedCard`, which adds the caret to a `DeviceLine`.
 * Since the cards subscribe for themselves, a change of connection reaches a card although `memo`
 * holds back redraws from the list.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { HardDrivesIcon } from 'phosphor-react-native/src/icons/HardDrives'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { SlidersHorizontalIcon } from 'phosphor-react-native/src/icons/SlidersHorizontal'
import { type ComponentProps, memo } from 'react'
import type { MultiChannelController } from '../../../cloud-control'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useConnectionNow } from '../../../state/controllers'
import { isOnlineInCloud, useDeviceSessionSnapshot, useDevices } from '../../../state/devices'
import { DeviceConnectionBadge, darkColors } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { DeviceLine } from '../device-line'

/** The list asks for all its cards again with every few that come into view. */
export const LocalDeviceCard = memo(({ device }: { device: LocalDevice }) => {
  const t = useTx()
  const navigation = useAppNavigation()
  const area = useAreaName(device.areaId)
  // The session is found through the Bluetooth binding, not through the device's id. Without a
  // binding the locator is undefined, and a missing snapshot reads as `null`.
  const locator = useDevices(({ bleBindings }) => bleBindings[device.id]?.peripheralLocator)
  const connection = useDeviceSessionSnapshot(locator)?.state ?? null
  const isOnline = useDevices((hub) => isOnlineInCloud(hub, device))
  // Decides both the icon and the screen that a press opens.
  const isIrrigation = device.kind === 'irrigation-controller'
  const identity = device.identityQuality === 'stable' ? 'management.identity' : 'management.tempIdentity'
  // The badge gets the routes that work right now: `ble` and `wifi` with a ready session and the
  // cloud, `wifi` alone without the session, and an empty list with neither.
  return (
    <ManagedCard
      icon={isIrrigation ? PlantIcon : LightbulbIcon}
      name={device.displayName}
      details={[
        t('management.localBleMeta', { model: device.model, area }),
        // On small phones the last words go to a line of their own together.
        `${t(identity)} · ${t(homeWord(device.homeVisible)).replaceAll(' ', '\u00a0')}`,
      ]}
      status={
        <DeviceConnectionBadge
          borderless
          state={connection}
          connectedRoutes={[
            ...(connection === 'ready' ? (['ble'] as const) : []),
            ...(isOnline ? (['wifi'] as const) : []),
          ]}
        />
      }
      onPress={() =>
        isIrrigation
          ? navigation.navigate('IrrigationDevice', { deviceId: device.id })
          : navigation.navigate('LightDevice', { lightId: device.id })
      }
    />
  )
})

/**
 * A controller has no Bluetooth session here, so its connection is told in the second line instead
 * of a badge.
 */
export const ControllerCard = memo(({ controller }: { controller: MultiChannelController }) => {
  const t = useTx()
  const navigation = useAppNavigation()
  const { id, name, model, areaId, homeVisible } = controller
  // The result is a key of `connectionWords`, so a further state would need words there.
  const online = useConnectionNow(controller.online)
  const area = useAreaName(areaId)
  return (
    <ManagedCard
      icon={HardDrivesIcon}
      name={name}
      details={[`${model} · ${area}`, `${t(connectionWords[online])} · ${t(homeWord(homeVisible))}`]}
      onPress={() => navigation.navigate('MultiChannelLightDevice', { deviceId: id })}
    />
  )
})

/**
 * The count comes from the list, which shows this card for counts above 0.
 */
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

/**
 * An area that no longer exists reads like none at all: the device may still carry the id of one
 * that was removed.
 */
function useAreaName(areaId: string | null): string {
  const t = useTx()
  const name = useCorvane(({ areas }) => areas.find(({ id }) => id === areaId)?.name)
  return name ?? t('areas.unassigned')
}

const connectionWords = {
  online: 'controllerCloud.online.online',
  offline: 'controllerCloud.online.offline',
  unknown: 'management.notConnected',
} as const

/**
 * Gives a text key, which the cards still have to translate.
 */
const homeWord = (isVisible: boolean) => (isVisible ? 'management.onHome' : 'management.notOnHome')

/**
 * `onPress` is optional in `DeviceLine` but required here, because the caret promises that the
 * card leads somewhere. The lines in `details` must differ within a card, as `DeviceLine` uses
 * their text as React keys.
 */
type ManagedCardProps = Pick<ComponentProps<typeof DeviceLine>, 'icon' | 'name' | 'details' | 'status'> & {
  onPress: () => void
}

const ManagedCard = (props: ManagedCardProps) => (
  <DeviceLine {...props}>
    <CaretRightIcon size={18} color={darkColors.muted} />
  </DeviceLine>
)
