// Keeps what the hub shows of a light strip's power in step with the cloud, after a command went through it.

import { askAsOneOfMany } from '../../cloud'
import { trueNow } from '../../platform/clock'
import type { HubContext, YardVisit } from '../hub-context'
import {
  type CloudPowerReport,
  epochMs,
  projectConfirmedCloudPower,
  readCloudPowerAfterControl,
} from '../inventory/cloud-power'

export type CloudPowerSteps = ReturnType<typeof createCloudPowerSteps>

/**
 * The context comes without its `cloudPower`, so nothing in here can lean on that.
 */
export function createCloudPowerSteps(hub: Omit<HubContext, 'cloudPower'>) {
  const { get, set, cloud, inventory, stripCommands, createRequestId, wait } = hub

  // Looked up anew at each call. A missing id and a blank one both give null.
  const cloudDeviceIdOf = (localDeviceId: string) =>
    get()
      .devices.find(({ id }) => id === localDeviceId)
      ?.cloudDeviceId?.trim() || null

  /** Does nothing when something newer is known. */
  function apply(localDeviceId: string, report: CloudPowerReport) {
    // Nothing is awaited between this reading and `set`, so the copies below can't undo what
    // others have changed meanwhile.
    const { cloudDevices, cloudDeviceDetails, cloudPower, cloudPowerObservedAt } = get()
    const cloudDeviceId = cloudDeviceIdOf(localDeviceId)
    const item = cloudDevices.find(({ deviceId }) => deviceId === cloudDeviceId) ?? null
    const projection = projectConfirmedCloudPower(item, cloudDeviceDetails[localDeviceId] ?? null, report)
    if (!projection) return
    // A strip that isn't in the cloud's list has no item to carry the power, so the inventory gets
    // the report.
    if (!item && cloudDeviceId) inventory.keepPower(cloudDeviceId, report)

    // A report without a readable time counts as observed now.
    const observedAt = epochMs(report.observedAt) ?? trueNow()
    const { item: newItem, detail } = projection
    set({
      cloudPower: { ...cloudPower, [localDeviceId]: report.on },
      cloudPowerObservedAt: { ...cloudPowerObservedAt, [localDeviceId]: observedAt },
      ...(detail && { cloudDeviceDetails: { ...cloudDeviceDetails, [localDeviceId]: detail } }),
      ...(newItem && { cloudDevices: cloudDevices.map((other) => (other === item ? newItem : other)) }),
    })
  }

  // The device is settled once, so each repeated question is about the same one, under a request
  // id of its own. Null when the strip has no cloud id.
  function readerOf(visit: YardVisit, localDeviceId: string) {
    const deviceId = cloudDeviceIdOf(localDeviceId)
    if (deviceId === null) return null
    const { yardId } = visit.scope
    return async () => {
      const { light } = cloud.client()
      const state = await askAsOneOfMany(() =>
        light.getControlState({ yardId, deviceId, requestId: createRequestId() }),
      )
      // Reached only with an answer; a failed question leaves the mark as it was.
      stripCommands.areUnanswered = false
      return state.reportedPower
    }
  }

  /** Gives whatever the strip reports now. */
  async function read(visit: YardVisit, localDeviceId: string): Promise<boolean | null> {
    const report = await readerOf(visit, localDeviceId)?.()
    // Whoever has left the yard meanwhile gets an error here, before anything is written to the
    // hub's state.
    visit.confirm()
    const on = report?.on ?? null
    // Off is a report like any other and is kept. Only null, when the strip doesn't tell its
    // power, leaves the former value in place.
    if (report && on !== null) apply(localDeviceId, { ...report, on })
    return on
  }

  /** Asks the cloud until the strip reports the power that was commanded, for about five seconds. Gives what it reports then. */
  async function readBack(
    visit: YardVisit,
    localDeviceId: string,
    expectedOn: boolean,
  ): Promise<boolean | null> {
    const ask = readerOf(visit, localDeviceId)
    const report = ask && (await readCloudPowerAfterControl(ask, expectedOn, visit.confirm, wait))
    // What comes back is shown without comparing it to `expectedOn`, so a caller that must know
    // whether the command worked has to compare the result itself.
    if (report) apply(localDeviceId, report)
    return report?.on ?? null
  }

  return { apply, read, readBack }
}
