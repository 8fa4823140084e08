import { useCorvane } from '../../../state/account'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { noArea, useGarden, useGardenStore, useMaySetUp } from '../../../state/garden'
import type { RootStackParamList } from '../../navigation'

/** Null stands for no area. */
type AreaOption = { id: string | null; name: string | null }

/** Devices on this phone know areas by their ids, the workspace's lights and channels by their names. */
export function useDeviceArea({ kind, id }: RootStackParamList['DeviceArea']) {
  const hub = useDevicesStore()
  const garden = useGardenStore()
  const cloudAreas = useCorvane((account) => account.areas)
  const refreshAreas = useCorvane((account) => account.refresh)
  const device = useDevices((hub) => kind === 'local' && hub.devices.find((one) => one.id === id))
  // Controllers that this phone has no copy of are known from the cloud.
  const canEdit = useMaySetUp(kind === 'local' && (!device || device.cloudBindingStatus === 'bound'))
  const workspaceAreas = useGarden(({ activeYard }) => activeYard.areas)
  const none: AreaOption = { id: null, name: null }

  if (kind === 'local') {
    return {
      areas: [none, ...cloudAreas],
      current: device ? device.areaId : null,
      canEdit,
      deviceName: device ? device.displayName : undefined,
      /** Gives whether the device is there: somebody else may have deleted the area since. */
      async save(areaId: string | null) {
        await hub.getState().updateDevice(id, { areaId })
        const moved = hub.getState().devices.find((one) => one.id === id)
        const isThere = !moved || moved.areaId === areaId
        if (!isThere) void refreshAreas()
        return isThere
      },
    }
  }

  const { lights, channels } = garden.getState().activeYard
  const thing =
    kind === 'light'
      ? lights.find((light) => light.id === id)
      : channels.find((channel) => channel.id === Number(id))
  const current = thing && thing.area !== noArea ? thing.area : null
  return {
    areas: [...workspaceAreas.map((name): AreaOption => ({ id: name, name })), none],
    current,
    canEdit,
    async save(areaName: string | null) {
      const area = areaName ?? noArea
      const { activeYard, updateLight, updateChannel } = garden.getState()
      if (kind === 'light') {
        if (!activeYard.lights.some((light) => light.id === id)) throw new Error('local_device_not_found')
        updateLight(id, { area })
        return true
      }
      const channel = activeYard.channels.find((each) => each.id === Number(id))
      if (!channel) throw new Error('local_device_not_found')
      updateChannel({ ...channel, area })
      return true
    },
  }
}
