// How an update is told in numbers and words.

import { hasText, type MessageKey } from '../../../i18n'
import type { LightOtaPhase, LightOtaState } from './light-ota-service'

/** From 0 to 1. Before the transfer begins, the numbers are still those of the last attempt. */
export const sentShare = ({
  phase,
  bytesSent,
  totalBytes,
}: Pick<LightOtaState, 'phase' | 'bytesSent' | 'totalBytes'>) =>
  totalBytes > 0 && !phasesBefore.has(phase) ? Math.min(1, Math.max(0, bytesSent / totalBytes)) : 0

const phasesBefore = new Set<LightOtaPhase>(['preparing', 'connecting', 'discovering', 'starting'])

/** Counted from 1; null when nobody knows the sectors. */
export const currentSector = ({
  sectorIndex,
  sectorCount,
}: Pick<LightOtaState, 'sectorIndex' | 'sectorCount'>) =>
  sectorCount > 0 ? Math.min(sectorIndex + 1, sectorCount) : null

export function firmwareErrorText(code: string | null): MessageKey {
  const key = `light.ota.error.${code}`
  return hasText(key) ? key : 'light.ota.error.ota_internal_error'
}
