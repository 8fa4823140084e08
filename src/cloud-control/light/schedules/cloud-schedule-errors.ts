export type CloudScheduleUnsupportedCode =
  | 'cloud-schedule-kind-unsupported'
  | 'cloud-schedule-target-unsupported'
  | 'cloud-schedule-repeat-unsupported'
  | 'cloud-schedule-action-unsupported'
  | 'cloud-schedule-advanced-state-unsupported'

/** The app's schedule says something that the cloud's calendar can't, or the other way round. */
export class CloudScheduleUnsupportedError extends Error {
  override readonly name = 'CloudScheduleUnsupportedError'
  readonly code: CloudScheduleUnsupportedCode

  constructor(code: CloudScheduleUnsupportedCode) {
    super(code)
    this.code = code
  }
}

/** A light can be told to shine in any colour but this one. */
export class CloudScheduleBlackError extends CloudScheduleUnsupportedError {
  constructor() {
    super('cloud-schedule-advanced-state-unsupported')
  }
}

/** The cloud didn't save the schedule; the cause tells why. */
export class CloudScheduleDeliveryError extends Error {
  override readonly name = 'CloudScheduleDeliveryError'

  constructor(cause: unknown) {
    super('light_cloud_schedule_delivery_failed', { cause })
  }
}
