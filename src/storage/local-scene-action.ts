// The app doesn't use this yet.

import { isOneOf, isPlainRecord, isWholeNumber, isWholeNumberWithin, type PlainRecord } from '../domain'

/**
 * One list serves both the type of an action and the check at run time, so a new entry extends
 * both.
 */
const sceneActions = [
  'light.power.set',
  'light.brightness.set',
  'light.color.setGlobal',
  'light.scene.apply',
  'light.effect.stop',
  'irrigation.zone.open',
  'irrigation.zone.close',
] as const

/** One device command of a scene. */
export type LocalSceneAction = {
  /** A valve is addressed as endpoint "zone:<number>". */
  target: { deviceId: string; endpointId?: string }
  action: (typeof sceneActions)[number]
  parameters: PlainRecord
}

export function assertLocalSceneAction(value: {
  target?: unknown
  action?: unknown
  parameters?: unknown
}): asserts value is LocalSceneAction {
  const { target, action, parameters } = value
  if (!isPlainRecord(target) || typeof target.deviceId !== 'string') throw new Error('scene_target_invalid')
  if (!isOneOf(action, sceneActions)) throw new Error('scene_action_invalid')
  if (!isPlainRecord(parameters)) throw new Error('scene_parameters_invalid')

  // For lights the parameters need only be a record; what they contain isn't checked here.
  if (action !== 'irrigation.zone.open' && action !== 'irrigation.zone.close') return
  const { zone, durationSeconds } = parameters
  // The zone stands in two places that must agree: zone 3 needs the endpoint "zone:3". Opening
  // also needs a duration, so 600 passes and 4 fails, while closing passes without one.
  const isZoneValid = isWholeNumber(zone) && zone >= 1 && target.endpointId === `zone:${zone}`
  const isDurationValid =
    action === 'irrigation.zone.close' || isWholeNumberWithin(durationSeconds, 5, 35_999)
  if (!isZoneValid || !isDurationValid) throw new Error('scene_irrigation_parameters_invalid')
}
