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
 * False for models and firmware that keep their program to themselves: this phone knows only what it wrote, and another phone
 * or a power cut may have changed that.
 */
export const tellsProgram = (
  { supportsProgramReadback }: Pick<TidroModelCapabilities, 'supportsProgramReadback'>,
  snapshot: Pick<TidroSessionSnapshot, 'protocolCapabilities'> | null,
): boolean => supportsProgramReadback && snapshot?.protocolCapabilities?.programReadback !== false

/**
 * Whether this phone knows when zones water. Where it knows of no program, one may run all the same: some models don't tell
 * theirs, and some firmware refuses to. Some also doesn't tell from which day it counts intervals.
 */
export const tellsRuns = (
  { supportsProgramReadback }: Pick<TidroModelCapabilities, 'supportsProgramReadback'>,
  snapshot: Pick<TidroSessionSnapshot, 'protocolCapabilities'> | null,
  running: TidroProgram | null,
): boolean =>
  running
    ? areRunDaysKnown(running)
    : supportsProgramReadback && snapshot?.protocolCapabilities?.programReadback === true
