import type { LocalDevice } from '../../../domain'
import {
  areRunDaysKnown,
  DEVICE_CAPABILITIES,
  isTidroModel,
  type TidroModelCapabilities,
  type TidroProgram,
  type TidroSessionSnapshot,
} from '../../../irrigation'

/** A model that the app doesn't know counts as the known one with as many channels, or with four. */
export function tidroCapabilities({
  model,
  capabilities,
}: Pick<LocalDevice, 'model' | 'capabilities'>): TidroModelCapabilities {
  if (isTidroModel(model)) return DEVICE_CAPABILITIES[model]
  const rows = Object.values(DEVICE_CAPABILITIES)
  const alike = rows.find(({ channelCount }) => channelCount === capabilities.channelCount)
  return alike ?? DEVICE_CAPABILITIES.RQ164TN
}

/**
 * False while a program may run that this phone doesn't know of. Some models don't tell theirs, some firmware refuses to, and
 * some doesn't tell from which day it counts intervals.
 */
export const tellsRuns = (
  { supportsProgramReadback }: Pick<TidroModelCapabilities, 'supportsProgramReadback'>,
  snapshot: Pick<TidroSessionSnapshot, 'protocolCapabilities'> | null,
  running: TidroProgram | null,
): boolean =>
  supportsProgramReadback &&
  snapshot?.protocolCapabilities?.programReadback === true &&
  (running === null || areRunDaysKnown(running))
