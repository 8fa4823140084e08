// One device of the home tab. It reads what it shows by itself, so that news of one device redraws one card.

import type { MultiChannelController } from '../../../cloud-control'
import { useTx } from '../../../i18n'
import { SHOW_DEMO_GARDENS } from '../../../platform/build-flags'
import { useCorvane } from '../../../state/account'
import { useConnectionNow, useControllers, useOldOutputsAt } from '../../../state/controllers'
import {
  isOnlineInCloud,
  useAreStripsSwitching,
  useDeviceSessionSnapshot,
  useDevices,
  useOldStripPowerAt,
  useStripConnection,
  useStripPower,
} from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { useAppNavigation } from '../../navigation'
import type { HomeSwitches } from '../use-home-switches'
import { DemoChannelCard } from './demo-channel-card'
import { ControllerHomeCard, LocalDeviceCard } from './device-cards'
import { DraftChannelCard } from './draft-channel-card'
import type { HomeCardEntry } from './home-cards'

/**
 * The order is left out: the list has used it for sorting, and a card has no need of it.
 */
export type HomeCardProps = Pick<HomeCardEntry, 'type' | 'id'> & {
  switches: HomeSwitches
}

/**
 * The entry's id is text for all types. A channel's number was turned into text by
 * homeCardEntries, and Number turns it back, "5" into 5.
 */
export function HomeCard({ type, id, switches }: HomeCardProps) {
  switch (type) {
    case 'real-light-strip':
      return <StripCard id={id} switches={switches} />
    case 'real-irrigation':
      return <IrrigationCard id={id} />
    case 'real-controller':
      return <ControllerCard id={id} switches={switches} />
    case 'mock-channel':
      return <AnyChannelCard channelId={Number(id)} />
  }
}

/**
 * Chosen once, when the module loads. Choosing inside HomeCard by something that changes would
 * make React unmount one card and mount the other.
 */
const AnyChannelCard = SHOW_DEMO_GARDENS ? DemoChannelCard : DraftChannelCard

type CardProps = { id: string; switches: HomeSwitches }

function StripCard({ id, switches }: CardProps) {
  const navigation = useAppNavigation()
  // The selector returns the stored object itself, so a change to another device doesn't redraw
  // this card as long as this object stays the same.
  const device = useDevices(({ devices }) => devices.find((one) => one.id === id))
  // Reduced to a boolean, so news in the store redraws the card only when the answer flips.
  const isOnline = useDevices((hub) => device !== undefined && isOnlineInCloud(hub, device))
  const sessionState = useStripConnection(id)
  // An unknown power is drawn as off. A press then asks for on, since LocalDeviceCard passes on
  // the opposite of isOn.
  const isOn = useStripPower(id) ?? false
  const oldAt = useOldStripPowerAt(id)
  const mayControl = useMayControl()
  const isSwitching = useAreStripsSwitching([id])
  const area = useAreaName(device)
  // The device can leave the list while its card is still mounted. The hooks above therefore have
  // to cope with undefined, and this return has to come after them.
  if (!device) return null

  return (
    <LocalDeviceCard
      device={device}
      isOn={isOn}
      sessionState={sessionState}
      isOnlineInCloud={isOnline}
      oldAt={oldAt}
      area={area}
      canControl={mayControl}
      pending={isSwitching}
      onOpen={() => navigation.navigate('LightDevice', { lightId: id })}
      onToggle={(on) => switches.lights.strip(device, on)}
    />
  )
}

function IrrigationCard({ id }: Pick<CardProps, 'id'>) {
  const navigation = useAppNavigation()
  const device = useDevices(({ devices }) => devices.find((one) => one.id === id))
  // Undefined without a Bluetooth binding. The session is looked up by this locator, not by the
  // device's id.
  const locator = useDevices(({ bleBindings }) => bleBindings[id]?.peripheralLocator)
  const session = useDeviceSessionSnapshot(locator)
  const area = useAreaName(device)
  if (!device) return null

  // The fixed values stand for what this card doesn't follow. The empty onToggle isn't called,
  // because LocalDeviceCard draws a button that opens the device for this kind.
  return (
    <LocalDeviceCard
      device={device}
      isOn={false}
      sessionState={session?.state ?? null}
      isOnlineInCloud={false}
      area={area}
      pending={false}
      onOpen={() => navigation.navigate('IrrigationDevice', { deviceId: id })}
      onToggle={() => {}}
    />
  )
}

function ControllerCard({ id, switches }: CardProps) {
  const navigation = useAppNavigation()
  const controller = useControllers(({ devices }) => devices.find((one) => one.id === id))
  // Power, pending and the right to control are worked out inside the selectors, so the card is
  // redrawn when a result changes and not with each change of the store.
  const power = useControllers((controllers) => controllers.power(id))
  const isPending = useControllers((controllers) => controllers.isMutating(id))
  // Asked of this one controller, while strips and channels go by useMayControl for the garden.
  const canControl = useControllers((controllers) => controllers.canSetMaster(id))
  const online = useConnectionNow(controller?.online)
  const oldAt = useOldOutputsAt(id)
  const area = useAreaName(controller)
  if (!controller) return null

  // The copy replaces the stored online with the value that useConnectionNow gave, so the badge
  // shows the latter.
  return (
    <ControllerHomeCard
      controller={{ ...controller, online }}
      oldAt={oldAt}
      power={power}
      pending={isPending}
      canControl={canControl}
      area={area}
      onOpen={() => navigation.navigate('MultiChannelLightDevice', { deviceId: id })}
      onToggle={(on) => switches.toggleController(id, on)}
    />
  )
}

/**
 * A missing device, no area and an area that is no longer listed all end in 'areas.unassigned'.
 * homeCardEntries falls back to the same text, so a card's area line agrees with the filter under
 * which it is found.
 */
function useAreaName(device: Pick<MultiChannelController, 'areaId'> | undefined): string {
  const t = useTx()
  const name = useCorvane(({ areas }) => areas.find(({ id }) => id === device?.areaId)?.name)
  return name ?? t('areas.unassigned')
}
