// A serial number tells nothing of its device's kind, so light strips and controllers are both asked for it.

import { CorvaneError, type LightStripCandidate } from '../../../cloud'
import { CONTROLLER_PRODUCT_KEY, type ControllerSerialCandidate } from '../../../domain'

/**
 * The kind tells both sorts apart. Controllers get the fields that the sheet shows for either
 * sort, with a fixed 'unknown' connection because their lookup isn't asked for one.
 */
export type ScannedDeviceCandidate =
  | (LightStripCandidate & { kind: 'light-strip' })
  | (ControllerSerialCandidate & {
      displayName: string
      productKey: typeof CONTROLLER_PRODUCT_KEY
      connectionStatus: 'unknown'
    })

export async function lookupDeviceBySerialNumber({
  lookupLightStrip,
  lookupController,
}: {
  lookupLightStrip: () => Promise<LightStripCandidate>
  lookupController: () => Promise<ControllerSerialCandidate>
}): Promise<ScannedDeviceCandidate> {
  // Neither of these promises rejects, as failures come back as values. Both questions run side by
  // side.
  const [strip, controller] = await Promise.all([
    unlessMissing(lookupLightStrip),
    unlessMissing(lookupController),
  ])
  // A failure counts even if the other lookup found something: with one answer lacking, nobody can
  // tell whether the number is ambiguous.
  if ('failure' in strip) throw strip.failure
  if ('failure' in controller) throw controller.failure

  if (strip.found && controller.found) throw new Error('device_identity_ambiguous')
  if (strip.found) return { ...strip.found, kind: 'light-strip' }
  if (!controller.found) throw new Error('device_not_found')
  if (controller.found.kind !== 'multi-channel-controller') throw new Error('device_product_mismatch')
  return {
    ...controller.found,
    displayName: controller.found.name,
    productKey: CONTROLLER_PRODUCT_KEY,
    connectionStatus: 'unknown',
  }
}

/** Waits for either answer, so that the strip's failure wins over the controller's however late it comes. */
async function unlessMissing<Found>(
  lookUp: () => Promise<Found>,
): Promise<{ found: Found | null } | { failure: unknown }> {
  try {
    return { found: await lookUp() }
  } catch (failure) {
    return isMissingDevice(failure) ? { found: null } : { failure }
  }
}

/**
 * Goes by the server's code and not by the error's own. A CorvaneError without a serverCode is
 * therefore a failure, not an empty answer.
 */
const isMissingDevice = (failure: unknown) =>
  failure instanceof CorvaneError &&
  (failure.serverCode === 'device_not_found' || failure.serverCode === 'not_found')
