import type { LightStripSessionSnapshot } from '../device-control'
import type { HubBase, YardVisit } from './hub-context'

/** The schema of the capability records that the hub writes. */
export const capabilitySchemaVersion = 1

/** What the phone's record of a light strip keeps of its abilities, for when the strip is out of reach. */
export type LightCapabilityRecord = ReturnType<typeof lightCapabilitiesRecord>

export const lightCapabilitiesRecord = ({
  capabilities,
  firmwareVersion,
  activeLogicalSegments,
  topology,
  stripProfile,
  profileDetail,
}: LightStripSessionSnapshot) => ({
  ...capabilities,
  firmwareVersion,
  activeLogicalSegments,
  topology,
  stripProfile,
  profileDetail,
  stableHardwareIdentity: true,
  diyProgramV1: false,
})

/** Strips are listed by their last change, so one that tells the same as ever stays as it is. */
export async function saveLightCapabilities(
  { runtime: { localDevices } }: Pick<HubBase, 'runtime'>,
  { scope: { accountId, yardId } }: YardVisit,
  deviceId: string,
  snapshot: LightStripSessionSnapshot,
) {
  const told = lightCapabilitiesRecord(snapshot)
  const known = await localDevices.getScoped(accountId, yardId, deviceId)
  if (JSON.stringify(told) === JSON.stringify(known?.capabilities)) return
  await localDevices.updateCapabilities(accountId, yardId, deviceId, capabilitySchemaVersion, told)
}
