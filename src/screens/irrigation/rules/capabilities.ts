import type { LocalDevice } from '../../../domain'
import {
  DEVICE_CAPABILITIES,
  isTidroModel,
  type TidroModelCapabilities,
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

/** Some models don't tell the program that they run, and some firmware refuses to. */
export const tellsProgram = (
  { supportsProgramReadback }: Pick<TidroModelCapabilities, 'supportsProgramReadback'>,
  snapshot: Pick<TidroSessionSnapshot, 'protocolCapabilities'> | null,
): boolean => supportsProgramReadback && snapshot?.protocolCapabilities?.programReadback !== false
