// Brings controllers and their lamps into the yard, and changes how they're named and shown. Only its owner may.

import { type ControllerImportResult, findOwnBinding, sendWithArea } from '../../../cloud'
import type { MultiChannelController } from '../../../cloud-control'
import { failureText } from '../../../device-control'
import type { ControllersContext } from '../context'
import type { ControllerOnboarding } from '../contract'
import { noteLoss } from '../reads'

/**
 * Runs the owner's requests about controllers, each of which starts in `openYard`, so nothing is
 * sent without an account, an open yard and the owner's role. Binding and importing fall back on
 * `findBound` when sending fails, since the yard may hold the device already. Settings go through
 * `show` into the open session, and changed ones also into this phone's store.
 */
export function createControllerOnboarding(context: ControllersContext): ControllerOnboarding {
  const { account, hub, cloud, localDevices } = context

  /** Answers count only in the yard that was open when they were asked for. */
  function openYard() {
    const { accountId, activeYard } = account.getState()
    if (!accountId || !activeYard) throw new Error('active_workspace_required')
    if (activeYard.role !== 'owner') throw new Error('controller_owner_required')
    // Remembered before the request goes out, so that `answer` can tell whether the yard was left
    // meanwhile, even if the same one is open again.
    const visit = context.visit()
    return {
      accountId,
      yardId: activeYard.id,
      async answer<Answer>(question: Promise<Answer>): Promise<Answer> {
        // A failed question is thrown as it is; the visit is compared only after success.
        const answer = await question
        if (context.visit() !== visit) throw new Error('active_workspace_changed')
        return answer
      },
    }
  }

  type Shown = Pick<MultiChannelController, 'name' | 'areaId'> & { homeVisible?: boolean }
  // Fields left out of `shown` keep their value in the controller, while one given as undefined
  // would overwrite it. Without a session nothing happens.
  const show = (deviceId: string, shown: Shown) =>
    context.session()?.replace(deviceId, (controller) => ({ ...controller, ...shown }))

  function onboarding() {
    const { controllerOnboarding } = cloud.client()
    if (!controllerOnboarding) throw new Error('controller_onboarding_unavailable')
    return controllerOnboarding
  }

  type Wanted = Omit<ControllerImportResult, 'deviceId' | 'bindingId' | 'installationSync'>
  /** What the yard has already, perhaps by an attempt that got no answer. */
  async function findBound(wanted: Wanted, failure: unknown): Promise<ControllerImportResult> {
    const { kind, parentDeviceId } = wanted
    // The failure goes along, for the case that no such binding is found.
    const binding = await findOwnBinding(cloud.client().devices, wanted, failure)
    // An existing binding tells nothing about the installation sync, so that stays undefined.
    return { ...binding, kind, parentDeviceId, installationSync: undefined }
  }

  return {
    async lookupBySerialNumber(serialNumber, requestId) {
      const { yardId, answer } = openYard()
      const { controllers } = cloud.client()
      if (!controllers) throw new Error('controller_query_unavailable')
      return answer(controllers.lookupBySerialNumber({ yardId, serialNumber, requestId }))
    },

    async bind({ thingId, name, areaId, requestId }) {
      const { yardId, answer } = openYard()
      const wanted = { yardId, thingId, name, areaId }
      // The search for an existing binding is inside `answer` too, so its result is dropped as
      // well if the yard has changed. A missing `onboarding()` throws before the `catch` is
      // attached and starts no search.
      const bound = await answer(
        sendWithArea({ ...wanted, requestId }, onboarding().bind).catch((failure) =>
          findBound({ ...wanted, kind: 'multi-channel-controller', parentDeviceId: null }, failure),
        ),
      )
      // Also reached when the device was found as already bound, not just after a new binding.
      hub.getState().forgetRemoval(bound.deviceId)
      return bound
    },

    async updateSettings({ deviceId, name, visible, requestId, ...chosen }) {
      const { accountId, yardId } = openYard()
      const { settings } = cloud.client().devices
      if (!settings) throw new Error('device_settings_unavailable')
      const wanted = { deviceId, yardId, name, areaId: chosen.areaId, visible, requestId }
      const update = sendWithArea(wanted, settings.update)
      // The area comes from the cloud's answer and not from `chosen`, so the session and the
      // phone's store get the one that was really saved.
      const { areaId } = await update.catch(noteLoss(context, deviceId))
      // Shown at once, and stored with everything else that is about to be stored of the controller.
      show(deviceId, { name, areaId, homeVisible: visible })
      const metadata = { displayName: name, areaId, homeVisible: visible }
      await localDevices.updateMetadata(accountId, yardId, deviceId, metadata).catch((failure) => {
        // The settings are saved; a device that this phone doesn't know yet comes with the refresh.
        if (failureText(failure) !== 'local_device_not_found') throw failure
      })
      // Comes after the metadata is stored, so that the refreshed list can build on it.
      await hub.getState().refreshHomeDeviceList()
    },

    async readSettings(deviceId) {
      const { yardId, answer } = openYard()
      const request = { yardId, deviceId, requestId: context.createRequestId() }
      // `show` writes to whichever session is open at that moment, so a late answer has to be
      // stopped here before it reaches another yard.
      const { name, areaId } = await answer(
        cloud.client().devices.settings.get(request).catch(noteLoss(context, deviceId)),
      )
      // Each phone chooses for itself what its home shows.
      show(deviceId, { name, areaId })
    },

    async discoverAttached(controllerId) {
      // Called for its owner check as much as for the yard's id.
      const { yardId } = openYard()
      const session = context.session()
      if (!session) throw new Error('controller_query_unavailable')
      return session.port.discover(yardId, controllerId)
    },

    async importAttached({ controllerId, candidate, name, areaId, requestId }) {
      const { yardId } = openYard()
      const { thingId, kind } = candidate
      const child = { yardId, controllerId, thingId, name, areaId, requestId }
      // The parent is part of what is searched for after a failure: an attached device belongs to
      // its controller, where `bind` looks for one with no parent.
      return sendWithArea(child, onboarding().importChild).catch((failure) =>
        findBound({ ...child, kind, parentDeviceId: controllerId }, failure),
      )
    },
  }
}
