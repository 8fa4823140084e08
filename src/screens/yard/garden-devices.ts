// Everything that stands in the open garden, wherever it is known from.

import type { MultiChannelController } from '../../cloud-control'
import type { CloudArea, LocalDevice } from '../../domain'
import type { YardWorkspace } from '../../state/garden'
import type { RootStackParamList } from '../navigation'

export type GardenDevice = {
  /** What opens the screen that chooses its area. */
  place: RootStackParamList['DeviceArea']
  type: 'light' | 'irrigation' | 'controller' | 'channel'
  name: string
  /** Of a channel, how its contact works. */
  model: string
  /** An area's name; null while it stands in none. */
  area: string | null
  /** Null for a channel: it has no connection of its own. */
  isConnected: boolean | null
  /** The cloud keeps its name and area. */
  isBound: boolean
}

type Sources = {
  yard: Pick<YardWorkspace, 'areas' | 'lights' | 'channels'>
  /** The open garden's, to find their names by id. */
  areas: readonly CloudArea[]
  devices: readonly LocalDevice[]
  isConnected: (device: LocalDevice) => boolean
  controllers: readonly MultiChannelController[]
}

export function gardenDevices({ yard, areas, devices, isConnected, controllers }: Sources): GardenDevice[] {
  const areaNamed = (name: string) => (yard.areas.includes(name) ? name : null)
  const areaWithId = (areaId: string | null) => areas.find(({ id }) => id === areaId)?.name ?? null

  const lights = yard.lights.map(
    ({ id, name, model, area, online }): GardenDevice => ({
      place: { kind: 'light', id },
      type: 'light',
      name,
      model,
      area: areaNamed(area),
      isConnected: online === true,
      isBound: false,
    }),
  )
  const onPhone = devices
    .filter(({ kind }) => kind !== 'multi-channel-controller')
    .map(
      (device): GardenDevice => ({
        place: { kind: 'local', id: device.id },
        type: device.kind === 'light-strip' ? 'light' : 'irrigation',
        name: device.displayName,
        model: device.model,
        area: areaWithId(device.areaId),
        isConnected: isConnected(device),
        isBound: device.cloudBindingStatus === 'bound',
      }),
    )
  const inCloud = controllers.map(({ id, name, model, areaId, online }): GardenDevice => {
    const copy = devices.find(({ cloudDeviceId }) => cloudDeviceId === id)
    return {
      place: { kind: 'local', id: copy?.id ?? id },
      type: 'controller',
      name,
      model,
      area: areaWithId(areaId),
      isConnected: online === 'online',
      isBound: true,
    }
  })
  const channels = yard.channels
    .filter(({ configured }) => configured)
    .map(
      ({ id, name, mode, area }): GardenDevice => ({
        place: { kind: 'channel', id: String(id) },
        type: 'channel',
        name,
        model: mode,
        area: areaNamed(area),
        isConnected: null,
        isBound: false,
      }),
    )
  return [...lights, ...onPhone, ...inCloud, ...channels]
}

/** All channels belong to one controller. */
export function countBoxes(devices: readonly GardenDevice[]): number {
  const channels = devices.filter(({ type }) => type === 'channel').length
  return devices.length - channels + Math.min(channels, 1)
}
