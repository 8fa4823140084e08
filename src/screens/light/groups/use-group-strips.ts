import type { YardLightGroup } from '../../../device-hub'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useAreStripsConnected, useDevices, useStripPowers } from '../../../state/devices'

export type StripOfGroup = {
  strip: LocalDevice
  areaName: string
  /** Null while it isn't known. */
  on: boolean | null
  isConnected: boolean
}

/** The group's strips that this phone knows, in its own order: the device list begins with those that were used last. */
export function useGroupStrips(group: Pick<YardLightGroup, 'memberIds'>): StripOfGroup[] {
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  const devices = useDevices((hub) => hub.devices)
  const strips = group.memberIds.flatMap((memberId) => devices.find(({ id }) => id === memberId) ?? [])
  const stripIds = strips.map(({ id }) => id)
  const powers = useStripPowers(stripIds)
  const connected = useAreStripsConnected(stripIds)
  return strips.map((strip, index) => ({
    strip,
    areaName: areas.find(({ id }) => id === strip.areaId)?.name ?? t('areas.unassigned'),
    on: powers[index] ?? null,
    isConnected: connected[index] ?? false,
  }))
}

export const powerKey = (on: boolean | null) =>
  on === null ? 'power.unknown' : on ? 'power.on' : 'power.off'
