// The answer to a binding may get lost. Whoever then binds the same device with another name finds it taken: by this very
// yard.

import type { CorvaneClient } from '../client'
import { CorvaneError } from '../errors/errors'
import type { LightStripBindRequest, LightStripCloudBinding } from '../light/light-strip-onboarding'
import { createRequestId } from '../requests/request-id'
import { sendWithArea } from './lost-area'

type Devices = Pick<CorvaneClient['devices'], 'getByThingId' | 'lightStripOnboarding' | 'settings'>
type Wanted = { yardId: string; thingId: string; name: string; areaId: string | null }

export const bindLightStrip = (
  devices: Devices,
  request: LightStripBindRequest,
): Promise<LightStripCloudBinding> =>
  sendWithArea(request, devices.lightStripOnboarding.bind).catch(async (failure) => ({
    ...(await findOwnBinding(devices, request, failure)),
    cloudBound: true,
    installationSync: undefined,
  }))

/** Gives the binding, which by now has the wanted name and area. Throws the failure where the yard has no such device. */
export async function findOwnBinding(
  { getByThingId, settings }: Devices,
  { yardId, thingId, name, areaId }: Wanted,
  failure: unknown,
) {
  const isTaken = failure instanceof CorvaneError && failure.serverCode === 'device_already_bound'
  const device = isTaken && (await getByThingId({ thingId, requestId: createRequestId() }).catch(() => null))
  if (!device || device.yardId !== yardId) throw failure
  const { deviceId, bindingId } = device
  const taken = await settings
    .update({ yardId, deviceId, name, areaId, visible: true, requestId: createRequestId() })
    // It is in the yard all the same.
    .catch(() => device)
  return { deviceId, bindingId, yardId, thingId, name: taken.name, areaId: taken.areaId }
}
