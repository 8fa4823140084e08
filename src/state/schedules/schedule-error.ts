import { CorvaneError, cloudFailureMessage, failureMessage, userErrorCode } from '../../cloud'
import {
  CloudScheduleBlackError,
  CloudScheduleDeliveryError,
  CloudScheduleUnsupportedError,
} from '../../cloud-control'
import { tx } from '../../i18n'
import { ScheduleTableFullError } from '../../light-protocol'

/**
 * What the user is told when a schedule could not be read, saved, switched or removed. The first rule that fits counts.
 * Whoever only reads says what to tell of a failure without words of its own: it isn't that something couldn't be sent.
 */
export function deviceScheduleSaveError(error: unknown, readFailure?: string): string {
  const message = error instanceof Error ? error.message : ''
  const cloudFailure = readFailure ?? tx('schedule.cloudSaveFailed')
  const deviceFailure = readFailure ?? tx('schedule.deviceSaveFailed')

  if (message === 'light_cloud_calendar_unavailable') return tx('schedule.calendarUnavailable')
  if (ownWords.includes(message) || userErrorCode(error) === 'phone_storage_full')
    return failureMessage(error)
  if (error instanceof CorvaneError) return cloudFailureMessage(error, cloudFailure)
  if (controllerWords.some((word) => message.includes(word))) return failureMessage(error, deviceFailure)
  if (error instanceof ScheduleTableFullError) return tx('schedule.deviceScheduleLimitReached')
  if (error instanceof CloudScheduleBlackError) return tx('schedule.blackColor')
  // Their codes contain "cloud" too.
  if (error instanceof CloudScheduleUnsupportedError) {
    const lacksLook = error.code === 'cloud-schedule-advanced-state-unsupported'
    return tx(lacksLook ? 'schedule.explicitRequired' : 'schedule.cloudSubsetUnsupported')
  }
  if (error instanceof CloudScheduleDeliveryError) return cloudFailureMessage(error.cause, cloudFailure)
  if (message.includes('cloud') || message.includes('runtime_unavailable')) return cloudFailure
  if (message === 'light_schedule_unsupported') return tx('schedule.deviceFirmwareUnsupported')
  if (message === 'schedule_local_save_failed') return tx('schedule.localSaveFailed')
  return deviceFailure
}

const ownWords = ['changed_meanwhile', 'deleted_meanwhile', 'guest_read_only', 'workspace_scope_changed']

/** The failures that the app itself words for the user: of controllers, their revisions, their outputs, and guests. */
const controllerWords = ['控制器', '定时版本', '支路', '访客']
