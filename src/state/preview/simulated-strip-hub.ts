// The app doesn't use this yet.

// Whatever is asked of the simulated strip is answered here and stays on this phone. All other devices are the hub's.

import type { StoreApi } from 'zustand'
import { createRequestId } from '../../cloud'
import { cloudLocalScheduleId, scheduleDefinitionToCloud } from '../../cloud-control'
import { can } from '../../device-control'
import type { DeviceHub } from '../../device-hub'
import type { ScheduleDefinition } from '../../domain'
import type { LocalScheduleRepository } from '../../storage/local-schedule-repository'
import type { Readable, WorkspaceAccount } from '../active-workspace'
import { isMockLightStripDevice } from './mock-light-strip'
import type { MockLightStripStore } from './mock-light-strip-provider'

/**
 * Where the answers come from: the strip's own store, the account for role and garden, and the
 * stored schedules, which are only listed here.
 */
type Surroundings = {
  strip: MockLightStripStore
  account: Readable<WorkspaceAccount>
  schedules: Pick<LocalScheduleRepository, 'list'>
}

/**
 * Replaces some of the hub's methods in its store. Each new one looks at the device id or the
 * schedule's target first, and passes on whatever isn't for the simulated strip.
 */
export function addSimulatedStrip(
  hub: Pick<StoreApi<DeviceHub>, 'getState' | 'setState'>,
  { strip, account, schedules }: Surroundings,
): void {
  // Taken before `setState`, so it still holds the hub's own methods. Reading them from the hub
  // later would find the replacements, which would then call themselves without end.
  const real = hub.getState()

  function demandMayChange() {
    // Without an open yard the role counts as guest.
    if (!can(account.getState().activeYard?.role ?? 'guest', 'device.control')) {
      throw new Error('guest_read_only')
    }
  }

  async function listStored() {
    const { accountId, activeYard } = account.getState()
    // Without an account or an open yard the list is empty and the repository isn't asked.
    const stored = accountId && activeYard ? await schedules.list(accountId, activeYard.id) : []
    return stored.filter((schedule) => isForIt(schedule) && schedule.deliveryBinding?.route === 'cloud')
  }

  // zustand merges this object into the state, so members of the hub that aren't named here stay
  // as they are.
  hub.setState({
    async execute(target, action, parameters, ...route) {
      if (!isMockLightStripDevice(target.deviceId)) return real.execute(target, action, parameters, ...route)
      // Checked before the strip is touched, so a refused command changes nothing.
      demandMayChange()
      return strip.getState().execute(action, parameters)
    },
    async readDeviceSettings(deviceId) {
      if (!isMockLightStripDevice(deviceId)) return real.readDeviceSettings(deviceId)
      demandMayChange()
      return strip.getState().metadata
    },
    async updateDevice(deviceId, patch) {
      if (!isMockLightStripDevice(deviceId)) return real.updateDevice(deviceId, patch)
      demandMayChange()
      strip.getState().updateMetadata(patch)
    },
    async removeDevice(deviceId, options) {
      // The simulated strip can't go away; it is put back to its initial state instead.
      if (isMockLightStripDevice(deviceId)) strip.getState().reset()
      else await real.removeDevice(deviceId, options)
    },

    async saveLightSchedule(definition, options) {
      if (!isForIt(definition)) return real.saveLightSchedule(definition, options)
      // A schedule that already has a cloud id keeps it, and a new one gets a fresh id. Nothing is
      // stored here: the caller gets the finished definition, marked as in sync at once because
      // there is no device to wait for.
      const scheduleId = scheduleDefinitionToCloud(definition).id ?? createRequestId()
      const deliveryBinding = { route: 'cloud', scheduleId, syncStatus: 'in_sync' } as const
      return { ...definition, id: cloudLocalScheduleId(scheduleId), deliveryBinding }
    },
    // Only the returned definition carries the change. The one passed in stays as it was.
    setLightScheduleEnabled: async (definition, enabled) =>
      isForIt(definition) ? { ...definition, enabled } : real.setLightScheduleEnabled(definition, enabled),
    async removeLightSchedule(definition) {
      // For the simulated strip there is nothing to delete, so the call simply succeeds.
      if (!isForIt(definition)) await real.removeLightSchedule(definition)
    },
    listCloudLightSchedules: async (deviceId, options) =>
      isMockLightStripDevice(deviceId) ? listStored() : real.listCloudLightSchedules(deviceId, options),
    // The same stored schedules as in the listing above, reported as in sync.
    readLightCalendar: async (deviceId, options) =>
      isMockLightStripDevice(deviceId)
        ? { schedules: await listStored(), syncStatus: 'in_sync' }
        : real.readLightCalendar(deviceId, options),
    getLightCalendarCapabilities: async (deviceId) =>
      isMockLightStripDevice(deviceId)
        ? { canEdit: true, canUseSolar: true, blockingReason: null }
        : real.getLightCalendarCapabilities(deviceId),
  })
}

/**
 * The kind is checked first: a schedule whose target isn't a device goes to the hub.
 */
const isForIt = ({ target }: ScheduleDefinition) =>
  target.kind === 'device' && isMockLightStripDevice(target.id)
