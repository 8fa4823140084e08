// A garden's position and time zone on their way to a device.

import { randomUUID } from 'node:crypto'
import { parseYardLocationSync, type YardLocationSync } from '../../../src/domain'
import type { Call } from '../call'
import type { Yard } from '../world'
import { startDelivery, syncStatus } from './deliveries'
import type { BoundDevice } from './devices'

export function sendLocation(call: Call, yard: Yard, device: BoundDevice): YardLocationSync {
  // The yard's values are copied into the binding, replacing the previous delivery. `locationSync`
  // later compares this copy with the yard, so it must hold what was sent and not follow later
  // edits.
  const { longitude, latitude, timeZone } = yard
  device.binding.location = {
    ...startDelivery(call, [device]),
    operationId: randomUUID(),
    longitude,
    latitude,
    timeZone,
  }
  return locationSync(call, yard, device)
}

/** What changed in the garden since the last delivery is pending. */
export function locationSync({ now }: Call, yard: Yard, { binding }: BoundDevice): YardLocationSync {
  const sent = binding.location
  const common = { operationId: sent?.operationId ?? null, errorCode: null, retryable: true }
  // Without a delivery there is nothing to compare: no fields, and a null operation id.
  if (!sent) return parseYardLocationSync({ ...common, status: 'not_configured', fields: {} })

  const delivered = syncStatus(sent, now)
  // A field has the delivery's status only while the yard still holds the value that was sent. If
  // the time zone is edited after a finished delivery, `timeZone` turns pending while the
  // coordinates keep the delivered status.
  const field = (name: 'longitude' | 'latitude' | 'timeZone') => ({
    value: yard[name],
    status: yard[name] === sent[name] ? delivered : 'pending',
    errorCode: null,
  })
  // The overall status is that of the delivery alone, so it can differ from the status of an
  // edited field.
  return parseYardLocationSync({
    ...common,
    status: delivered,
    fields: {
      countryCode: { value: 'CN', status: delivered, errorCode: null },
      longitude: field('longitude'),
      latitude: field('latitude'),
      timeZone: field('timeZone'),
    },
  })
}
