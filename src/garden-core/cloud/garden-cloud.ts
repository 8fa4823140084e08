import type { CloudTransport, LightCloudApi } from '../../cloud'
import { throwIfAborted } from '../../device-control'
import { GardenError } from '../../domain'

/** The cloud client. It may lack whole families, and parts of those for devices and lights. */
export type GardenCloud = Omit<CloudTransport, 'devices' | 'light'> & {
  devices: Pick<CloudTransport['devices'], 'listByYard'> &
    Partial<Pick<CloudTransport['devices'], 'settings' | 'removal' | 'lightStripOnboarding'>>
  light: StripCloud
}

export type StripCloud = Pick<
  LightCloudApi,
  'getControlState' | 'getCommandStatus' | 'setPower' | 'paintSegments'
> &
  Partial<LightCloudApi>

/** What the cloud's own word for a cancelled command must not be taken for. */
export const demandWanted = (signal: AbortSignal) => throwIfAborted(signal, 'operation_cancelled')

/** Once the signal is aborted, neither the outcome of the work nor its failure counts. */
export async function whileWanted<Result>(signal: AbortSignal, work: Promise<Result>): Promise<Result> {
  try {
    return await work
  } finally {
    demandWanted(signal)
  }
}

export function offered<Family>(family: Family | undefined): Family {
  demand(family, 'cloud_feature_unavailable')
  return family
}

export function demand(claim: unknown, code: string): asserts claim {
  if (!claim) throw new GardenError(code)
}

/** With a light contract, the client's calendar schedules take the place of the older weekly ones. */
export const calendarSchedulesOf = ({ calendarSchedules }: StripCloud, lightContractRevision?: string) =>
  lightContractRevision === undefined ? undefined : calendarSchedules
