import type { DecodedFrame } from './frame'
import { KLV, readField } from './klv'

/** Four decimal digits. */
export const isTidroPin = (pin: unknown): pin is string => typeof pin === 'string' && /^[0-9]{4}$/.test(pin)

/** Null when the controller has no PIN. */
export function parseDevicePassword(answer: Pick<DecodedFrame, 'fields'>): string | null {
  const pin = readField(answer, KLV.password)
  if (pin === '') return null
  if (!isTidroPin(pin)) throw new Error('device_password_read_failed')
  return pin
}
