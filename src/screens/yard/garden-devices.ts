// Everything that stands in the open garden, wherever it is known from.

import type { MultiChannelController } from '../../cloud-control'
import type { CloudPresence } from '../../device-hub'
import type { LocalDevice } from '../../domain'
import type { CloudArea } from '../../domain/cloud-yard'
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
  online: CloudPresence
}

type Sources = {
  yard: Pick<YardWorkspace, 'areas' | 'lights' | 'channels'>
  /** The open garden's, to find their names by id. */
  areas: readonly CloudArea[]
  devices: readonly LocalDevice[]
  presence: Readonly<Record<string, CloudPresence>>
  controllers: readonly MultiChannelController[]
}

export function gardenDevices({ yard, areas, devices, presence, controllers }: Sources): GardenDevice[] {
  const areaNamed = (name: string) => (yard.areas.includes(name) ? name : null)
  const areaWithId = (areaId: string | null) => areas.find(({ id }) => id === areaId)?.name ?? null

  const lights = yard.lights.map(
    ({ id, name, model, area, online }): GardenDevice => ({
      place: { kind: 'light', id },
      type: 'light',
      name,
      model,
      area: areaNamed(area),
      online: online ? 'online' : 'offline',
    }),
  )
  const onPhone = devices
    .filter(({ kind }) => kind !== 'multi-channel-controller')
    .map(
      ({ id, kind, displayName, model, areaId }): GardenDevice => ({
        place: { kind: 'local', id },
        type: kind === 'light-strip' ? 'light' : 'irrigation',
        name: displayName,
        model,
        area: areaWithId(areaId),
        online: presence[id] ?? 'unknown',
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
      online,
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
        online: 'unknown',
      }),
    )
  return [...lights, ...onPhone, ...inCloud, ...channels]
}

/** All channels belong to one controller. */
export function countBoxes(devices: readonly GardenDevice[]): number {
  const channels = devices.filter(({ type }) => type === 'channel').length
  return devices.length - channels + Math.min(channels, 1)
}
