/*
 * Gives the ways in which a schedule operation can fail their own error classes, so that callers
 * can tell them apart by class or name instead of text. Three take their message from the shared
 * status texts, and the revision error also carries a number.
 */
import { OrvoBleStatus } from '../constants'
import { orvoBleStatusMessage } from '../messages/protocol-errors'

export class ScheduleRevisionMismatchError extends Error {
  /**
   * Without this the inherited name would be plain `Error`.
   */
  override name = 'ScheduleRevisionMismatchError'
  /**
   * Kept as a number so that a caller needn't parse it out of the message.
   */
  readonly currentRevision: number

  constructor(currentRevision: number) {
    super(`Device schedule revision changed to ${currentRevision}`)
    this.currentRevision = currentRevision
  }
}

export class ScheduleNotFoundError extends Error {
  override name = 'ScheduleNotFoundError'

  constructor() {
    super(orvoBleStatusMessage(OrvoBleStatus.scheduleNotFound))
  }
}

export class ScheduleTableFullError extends Error {
  override name = 'ScheduleTableFullError'

  constructor() {
    super(orvoBleStatusMessage(OrvoBleStatus.scheduleTableFull))
  }
}

export class ScheduleClockUnavailableError extends Error {
  override name = 'ScheduleClockUnavailableError'

  constructor() {
    super(orvoBleStatusMessage(OrvoBleStatus.clockUnavailable))
  }
}

export class SchedulePersistenceError extends Error {
  override name = 'SchedulePersistenceError'

  constructor() {
    super('Device could not persist the schedule change')
  }
}
