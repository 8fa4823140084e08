// One sentence for every light strip that doesn't answer, on whichever screen it was pressed. It names the strip: somebody may
// have pressed several in a row.

import { userErrorCode } from '../cloud'
import { failureText } from '../device-control'
import { tx } from '../i18n'
import type { ErrorFeedbackOptions } from './error-feedback'

/** Null for a failure of another kind. */
export const silentStrip = (error: unknown, name: string): ErrorFeedbackOptions | null =>
  isSilence(error)
    ? { message: tx(isUnheard(error) ? 'light.notFoundNearby' : 'controllerCloud.noResponse', { name }) }
    : null

/** The same for all strips of a group or a scene. */
export const silentStrips = (error: unknown): ErrorFeedbackOptions | null =>
  isUnheard(error) ? { message: tx('light.noneFoundNearby') } : null

/** `played` is what the strip was asked to show: that may be gone, too. Several strips have no name. */
export const stripFailure = (error: unknown, name?: string, played?: string): ErrorFeedbackOptions =>
  (name !== undefined && silentStrip(error, name)) || { about: played, aboutDevice: name }

export const isSilence = (error: unknown): boolean => silences.some((part) => tells(error, part))

/** The phone has listened for it. */
const isUnheard = (error: unknown) => tells(error, 'ble_device_not_found')

const tells = (error: unknown, part: string) =>
  [userErrorCode(error), failureText(error)].some((text) => text?.includes(part))

const silences = [
  // What the cloud says once it has tried.
  'connector_',
  'timeout',
  'ble_binding_missing',
  'ble_connection_failed',
  'ble_device_not_found',
  'ble_not_connected',
]
