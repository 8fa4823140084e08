/*
 * Sample schedules and a strip for tests. By default a schedule switches on daily at 20:00 and is
 * bound to the cloud at revision 1.
 */
import type { LocalDevice, ScheduleDefinition } from '../../domain'

/** Of a light strip, kept by the cloud, unless told otherwise. */
export const scheduleOf = (
  deviceId: string,
  id: string,
  change: Partial<ScheduleDefinition> = {},
): ScheduleDefinition => ({
  id,
  kind: 'fixed-time',
  name: id,
  enabled: true,
  target: { kind: 'device', id: deviceId },
  targetName: deviceId,
  targetDetail: '',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [{ id: 'a', kind: 'power-on', time: { kind: 'clock', hour: 20, minute: 0 } }],
  deliveryBinding: { route: 'cloud', scheduleId: id, revision: 1, syncStatus: 'in_sync' },
  ...change,
})

/**
 * The spread is shallow, so this binding replaces the default one whole: revision and syncStatus
 * are gone.
 */
export const scheduleOfController = (controllerId: string, id: string): ScheduleDefinition =>
  scheduleOf(controllerId, id, {
    deliveryBinding: { route: 'cloud', scheduleId: id, protocol: 'cloud-qel-controller', controllerId },
  })

/**
 * The cast covers for every other field of a device: reading one gives undefined.
 */
export const stripNamed = (id: string) => ({ id, kind: 'light-strip', displayName: id }) as LocalDevice
