// Firmware that tells the controller's own address would make it recognisable for certain. None does so yet.

import type { DecodedFrame } from '../protocol'

export type TidroHardwareIdentity = {
  /** In upper case. */
  hardwareId: string | null
  quality: 'authoritative' | 'provisional'
  capability: 'device-identity-v1' | 'firmware-identity-unavailable'
}

export type TidroIdentityReader = {
  capability: TidroHardwareIdentity['capability']
  /** May run frames on the session's queue. */
  readHardwareId(run: (frame: Uint8Array) => Promise<DecodedFrame>): Promise<string | null>
}

export const unavailableTidroIdentityReader: TidroIdentityReader = {
  capability: 'firmware-identity-unavailable',
  readHardwareId: async () => null,
}

export const unavailableIdentity: TidroHardwareIdentity = {
  hardwareId: null,
  quality: 'provisional',
  capability: 'firmware-identity-unavailable',
}

/** Only another controller than the expected one is a failure; any other trouble goes to `onError`. */
export async function readHardwareIdentity(
  reader: TidroIdentityReader,
  run: (frame: Uint8Array) => Promise<DecodedFrame>,
  { expectedId, onError }: { expectedId: string | null; onError: (failure: unknown) => void },
): Promise<TidroHardwareIdentity> {
  const { capability } = reader
  if (capability !== 'device-identity-v1') return unavailableIdentity

  let hardwareId: string | null = null
  try {
    hardwareId = hardwareIdOrNull(await reader.readHardwareId(run))
  } catch (failure) {
    onError(failure)
  }
  if (hardwareId && expectedId && hardwareId !== expectedId)
    throw new Error('tidro_hardware_identity_mismatch')
  return { hardwareId, quality: hardwareId ? 'authoritative' : 'provisional', capability }
}

export const hardwareIdOrNull = (hardwareId: string | null) => hardwareId?.trim().toUpperCase() || null
