// What the cloud knows of a single device.

import { askAsOneOfMany, type CloudDeviceDetail, isBackendOutOfReach } from '../../cloud'
import { lightCloudStateTracer as stateTracer } from '../../cloud-control'
import { boundCloudDeviceId, lightStripReferenceRevision } from '../../domain'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import {
  preserveNewerCloudDetailPower,
  reportedPowerFromDetail,
  reportedPowerObservedAtFromDetail,
} from '../inventory/cloud-power'
import { cloudPresenceFromDetail } from '../inventory/cloud-presence'
import { deviceCloudDetailTracer as tracer } from '../inventory/tracers'

type Operations = Pick<
  DeviceHubOperations,
  'refreshCloudDeviceDetail' | 'getLightCloudControlState' | 'queryPendingStripCommand'
>

export function createCloudQueries(hub: HubContext): Operations {
  const { runtime, cloud, inventory, createRequestId, get, set } = hub

  // Copies the marks as they are at the moment of the call, so that devices loading at the same
  // time keep theirs.
  const showLoading = (localDeviceId: string, isLoading: boolean) =>
    set({ cloudDeviceDetailLoading: { ...get().cloudDeviceDetailLoading, [localDeviceId]: isLoading } })

  /** Null when the cloud can't be asked about the device. */
  async function findListedDevice({ scope, after }: YardVisit, localDeviceId: string) {
    const device = await after(runtime.localDevices.getScoped(scope.accountId, scope.yardId, localDeviceId))
    const deviceId = boundCloudDeviceId(device)
    if (deviceId === null) {
      tracer.skip(localDeviceId, 'cloud_binding_missing')
      return null
    }
    // The detail is asked for by `thingId`, which only the cloud's list tells. A device that isn't
    // listed, or is listed with an empty one, can't be asked about.
    const item = get().cloudDevices.find((listed) => listed.deviceId === deviceId)
    if (!item?.thingId) {
      tracer.skip(localDeviceId, 'thing_id_missing', deviceId)
      return null
    }
    return { deviceId, thingId: item.thingId }
  }

  async function readDetail({ deviceId, thingId }: { deviceId: string; thingId: string }, yardId: string) {
    const request = { thingId, requestId: createRequestId() }
    const detail = await tracer.trace(request, () => cloud.client().devices.getByThingId(request))
    // The request names nothing but the thing, so the answer must prove that it's about this
    // device in this yard. Otherwise one device would show another's detail.
    const isTheSame = detail.deviceId === deviceId && detail.yardId === yardId && detail.thingId === thingId
    if (!isTheSame) throw new Error('device_detail_identity_mismatch')
    return detail
  }

  function show(localDeviceId: string, fresh: CloudDeviceDetail): CloudDeviceDetail {
    const { cloudDevices, cloudDeviceDetails, cloudPresence, cloudPower, cloudPowerObservedAt } = get()
    const item = cloudDevices.find(({ deviceId }) => deviceId === fresh.deviceId)
    // From here on everything is taken from the merged detail and not from `fresh`, so that
    // presence, power and its time agree with the detail that is shown.
    const detail = preserveNewerCloudDetailPower(cloudDeviceDetails[localDeviceId], fresh, item)
    const presence = cloudPresenceFromDetail(detail)
    const observedAt = reportedPowerObservedAtFromDetail(detail)
    // This map goes by the cloud's id of the device, the ones in the hub's state by the phone's.
    runtime.cloudPresenceByDeviceId.set(detail.deviceId, presence)
    set({
      cloudDeviceDetails: { ...cloudDeviceDetails, [localDeviceId]: detail },
      cloudPresence: { ...cloudPresence, [localDeviceId]: presence },
      cloudPower: { ...cloudPower, [localDeviceId]: reportedPowerFromDetail(detail) },
      cloudPowerObservedAt: { ...cloudPowerObservedAt, [localDeviceId]: observedAt },
    })
    return detail
  }

  const readControlState = hub.inYard(async ({ scope, after }, localDeviceId: string) => {
    const binding = await after(runtime.resolveLightCloudBinding(localDeviceId))
    // One comparison covers two cases: without a binding the left side is undefined, which no
    // yard's id equals. The reason below tells them apart.
    if (binding?.yardId !== scope.yardId) {
      stateTracer.skip(localDeviceId, binding ? 'workspace_mismatch' : 'cloud_binding_missing')
      return null
    }
    const { yardId, cloudDeviceId } = binding
    // Made once, so that the trace and the request carry the same id.
    const requestId = createRequestId()
    const request = {
      yardId,
      deviceId: cloudDeviceId,
      requestId,
      contractRevision: lightStripReferenceRevision,
    }
    const read = () => askAsOneOfMany(() => cloud.client().light.getControlState(request))
    try {
      const state = await after(stateTracer.trace({ localDeviceId, cloudDeviceId, requestId }, read))
      hub.stripCommands.areUnanswered = false
      return state
    } catch (failure) {
      // A refusal is an answer, too: only a backend out of reach sets the mark, and any other
      // failure clears it.
      hub.stripCommands.areUnanswered = isBackendOutOfReach(failure)
      // The others count as connected until somebody finds out that the network is gone.
      if (hub.stripCommands.areUnanswered && !get().isCloudSilent)
        void inventory.refresh('home', { isQuiet: true })
      // The refresh above isn't waited for, and its outcome doesn't matter here: the caller gets
      // the failure of its own question.
      throw failure
    }
  })

  return {
    async refreshCloudDeviceDetail(localDeviceId) {
      const visit = hub.visitYard()
      if (!cloud.isConfigured() || !visit) {
        // When both are lacking, the missing cloud is the reason that is told.
        tracer.skip(localDeviceId, cloud.isConfigured() ? 'workspace_mismatch' : 'cloud_unconfigured')
        return null
      }
      // The cloud's id is known only once the device is found, but `finally` asks in any case.
      // Until then nothing counts as removed.
      let isRemoved = () => false
      showLoading(localDeviceId, true)
      try {
        const listed = await findListedDevice(visit, localDeviceId)
        if (!listed) return null
        isRemoved = () => inventory.isRemoved(visit.scope, listed.deviceId)
        const detail = await visit.after(readDetail(listed, visit.scope.yardId))
        // The device may have been removed while the cloud was answering. Its late detail is
        // dropped, or `show` would bring back entries of a device that is gone.
        return isRemoved() ? null : show(localDeviceId, detail)
      } finally {
        // The removal has taken the mark away with everything else.
        if (visit.isCurrent() && !isRemoved()) showLoading(localDeviceId, false)
      }
    },

    async getLightCloudControlState(localDeviceId) {
      // Without a cloud the answer is null, before any yard or binding is looked at.
      if (cloud.isConfigured()) return readControlState(localDeviceId)
      stateTracer.skip(localDeviceId, 'cloud_unconfigured')
      return null
    },

    queryPendingStripCommand: hub.inYard(async ({ scope, after, confirm }, deviceId) => {
      // The adapter is given the device's id alone, so whether it belongs to this account and yard
      // must be settled first.
      const device = await after(runtime.localDevices.getScoped(scope.accountId, scope.yardId, deviceId))
      if (!device) throw new Error('device_not_found')
      return runtime.lightCloudAdapter.queryPending(deviceId, confirm)
    }),
  }
}
