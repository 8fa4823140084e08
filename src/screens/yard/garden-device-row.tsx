/*
 * Draws one garden device as a row that can be pressed, and words the line that tells its kind and
 * state. The row takes its subtitle from the caller, so what useDeviceDetails returns is shown
 * only where the caller passes it in. Both parts rely on the same GardenDevice: its place becomes
 * the parameters of the DeviceArea screen, its type picks the icon and the wording.
 */
import { LampPendantIcon } from 'phosphor-react-native/src/icons/LampPendant'
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { SlidersHorizontalIcon } from 'phosphor-react-native/src/icons/SlidersHorizontal'
import { useTx } from '../../i18n'
import { useMaySetUp } from '../../state/garden'
import { type Icon, Row, StripDeviceIcon } from '../../ui'
import { useAppNavigation } from '../navigation'
import type { GardenDevice } from './garden-devices'

const icons: Record<GardenDevice['type'], Icon> = {
  light: StripDeviceIcon,
  irrigation: PlantIcon,
  controller: LampPendantIcon,
  channel: SlidersHorizontalIcon,
}

type GardenDeviceRowProps = { device: GardenDevice; subtitle: string; isUnassigned?: boolean }

/** Leads to where the device's area is chosen. */
export function GardenDeviceRow({ device, subtitle, isUnassigned = false }: GardenDeviceRowProps) {
  const t = useTx()
  // Decides only whether the row's value invites to assign; pressing opens the screen either way.
  const mayAssign = useMaySetUp(device.isBound)
  const navigation = useAppNavigation()
  return (
    <Row
      icon={icons[device.type]}
      title={device.name}
      subtitle={subtitle}
      value={isUnassigned && mayAssign ? t('yards.goAssign') : undefined}
      onPress={() => navigation.navigate('DeviceArea', device.place)}
    />
  )
}

/** The device's kind and whether it can be reached. */
export function useDeviceDetails() {
  const t = useTx()
  return ({ place, type, model, isConnected }: GardenDevice): string => {
    // Has to come first: a channel's isConnected is null, which the choice at the end would word
    // as offline.
    if (type === 'channel') {
      // The stored word is Chinese, whatever the language.
      const mode = t(model === '保持' ? 'management.holdShort' : 'management.pulseShort')
      return `CH${place.id} · ${mode}`
    }
    return `${model} · ${t(isConnected ? 'common.online' : 'common.offline')}`
  }
}
