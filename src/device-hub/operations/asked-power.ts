// What was asked of a light's power last, on whichever screen. Several things may be on their way to a light, such as the
// steps of a preset, and a press on a power button overtakes them all.

import type { CloudSceneAction } from '../../domain'
import type { DeviceHubOperations } from '../hub'
import type { HubContext } from '../hub-context'

export const createAskedPowerOperation = ({
  get,
  set,
}: Pick<HubContext, 'get' | 'set'>): Pick<DeviceHubOperations, 'askPower'> => ({
  askPower(deviceId, on) {
    const last = () => get().askedPower[deviceId]
    const press = (last()?.press ?? 0) + 1
    const keep = (isOpen: boolean) =>
      set({ askedPower: { ...get().askedPower, [deviceId]: { on, press, isOpen } } })
    const isLast = () => last()?.press === press

    keep(true)
    return {
      isLast,
      settle() {
        if (isLast()) keep(false)
      },
    }
  },
})

/** Lights that are switched together with others go on showing what they do. */
export function overtake({ get }: Pick<HubContext, 'get'>, actions: readonly CloudSceneAction[]) {
  const { devices, lightGroups, askPower } = get()
  for (const { targetKind, deviceId, on } of actions) {
    const lightIds =
      targetKind === 'device'
        ? devices.filter(({ cloudDeviceId }) => cloudDeviceId?.trim() === deviceId).map(({ id }) => id)
        : (lightGroups.find(({ id }) => id === deviceId)?.memberIds ?? [])
    for (const lightId of lightIds) askPower(lightId, on).settle()
  }
}
