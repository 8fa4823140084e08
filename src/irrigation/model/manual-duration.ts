// The picker for runs by hand. The controller itself would take up to 35,999 s.

import { roundWithin } from '../../domain'

export const MANUAL_DURATION_MIN_SECONDS = 5
export const MANUAL_DURATION_MAX_SECONDS = 600
export const MANUAL_DURATION_STEP_SECONDS = 1

const rangeSeconds = MANUAL_DURATION_MAX_SECONDS - MANUAL_DURATION_MIN_SECONDS

export const clampManualDuration = (seconds: number) =>
  roundWithin(seconds, MANUAL_DURATION_MIN_SECONDS, MANUAL_DURATION_MAX_SECONDS)

/** The place on the track, from 0 to 1. */
export const manualDurationProgress = (seconds: number) =>
  (clampManualDuration(seconds) - MANUAL_DURATION_MIN_SECONDS) / rangeSeconds

export function manualDurationFromDrag(startSeconds: number, dragDistance: number, trackWidth: number) {
  if (trackWidth <= 0) return clampManualDuration(startSeconds)
  const steps = Math.round((dragDistance / trackWidth) * (rangeSeconds / MANUAL_DURATION_STEP_SECONDS))
  return clampManualDuration(startSeconds + steps * MANUAL_DURATION_STEP_SECONDS)
}
