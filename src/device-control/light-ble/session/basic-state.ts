// Power, brightness and colour, read from the strip or told by it of its own accord.

import { type DeviceObservation, lightLevelToPercent } from '../../../domain'
import {
  decodeQelBody,
  decodeQelReport,
  type OrvoBleFrame,
  Qel,
  type QelReportEntry,
  type QelValue,
  qelReadRequest,
  uint,
} from '../../../light-protocol'
import { LIGHT_CCT_MAX_MIREDS, LIGHT_CCT_MIN_MIREDS } from '../color-temperature'
import { requireDeviceId } from './capability-guards'
import type { LightStripSession } from './light-strip-session'
import { emit, observation } from './observations'
import { allocateQelMessageId } from './qel-requests'
import { clearRecipe } from './show-state'
import type { LightBasicState } from './snapshot'

/** What one report says; null for what it leaves out. */
type ReportedLight = {
  /**
   * Null means not told, which differs from false. stateFromQel relies on this to tell a light
   * that is off from one whose power is unknown.
   */
  power: boolean | null
  /** 0 to 254, as are hue and saturation. */
  level: number | null
  isShowRunning: boolean | null
  colorMode: 'rgb' | 'cw' | null
  hue: number | null
  saturation: number | null
  mireds: number | null
}

const highestLevel = 254

/** Tells the listeners too. */
export async function readBasicState(
  session: LightStripSession,
  deviceId: string = requireDeviceId(session),
): Promise<LightBasicState> {
  // If the strip fails to answer, the error leaves here and neither the snapshot nor the listeners
  // change. The snapshot is updated before the listeners are told, so one that looks at the
  // session finds the new state.
  const basicState = await fetchBasicState(session)
  session.update({ basicState })
  emit(session, deviceId, basicState, 'reported')
  return basicState
}

/**
 * The listeners get their observation through readBasicState; the caller gets one built from the
 * same state.
 */
export async function readObservation(
  session: LightStripSession,
  deviceId: string,
): Promise<DeviceObservation> {
  const basicState = await readBasicState(session, deviceId)
  return observation(session, deviceId, basicState, 'reported')
}

/**
 * Only asks: the session's snapshot and the listeners are left to the caller.
 */
export async function fetchBasicState(session: LightStripSession): Promise<LightBasicState> {
  // Besides the running show, these are the colour mode, hue, saturation and white, under the same
  // numbers by which reportedLight looks them up. An item added in one place is needed in the
  // other too.
  const color = [Qel.active, 8, 0, 1, 7].map((item) => ({ cluster: Qel.color, item }))
  const paths = [{ cluster: Qel.onOff, item: 0 }, { cluster: Qel.level, item: 0 }, ...color].map((path) => ({
    endpoint: Qel.endpoint,
    ...path,
  }))
  const body = await session.queue.executeQel(qelReadRequest(allocateQelMessageId(session), paths))
  const light = reportedLight(decodeQelReport(body))
  // A reading has to bring power and level. Colour may be missing, as the earlier values then
  // stay.
  if (light.power === null || light.level === null) throw new Error('qel_basic_state_incomplete')
  return stateFromQel(light, session.snapshot?.basicState ?? null)
}

/** The strip was changed by somebody else, or by one of our commands. */
export function handleEvent(session: LightStripSession, { payload }: OrvoBleFrame): void {
  // Without a snapshot there is no earlier state that a partial report could complete.
  if (!session.snapshot) return
  const light = reportedLight(decodeQelReport(decodeQelBody(payload)))
  // The report is about something else. Going on would tell the listeners of a change that didn't
  // happen.
  if (Object.values(light).every((value) => value === null)) return

  const basicState = stateFromQel(light, session.snapshot.basicState)
  // Once the light is off or still, the recipe kept in the session no longer describes what it
  // shows.
  if (basicState.mode !== 'recipe') clearRecipe(session)
  session.update({ basicState })
  if (session.deviceId !== null) emit(session, session.deviceId, basicState, 'reported')
}

/** What the report leaves out stays as it was. */
export function stateFromQel(light: ReportedLight, previous: LightBasicState | null): LightBasicState {
  const power = light.power ?? previous?.power ?? false
  // The comparison binds tighter than ??, so an untold show counts as running if the previous mode
  // was 'recipe'. After 'off' that is forgotten: power alone then gives 'static'.
  const isShowRunning = light.isShowRunning ?? previous?.mode === 'recipe'
  return {
    power,
    brightness:
      light.level === null ? (previous?.brightness ?? 0) : Math.round(lightLevelToPercent(light.level)),
    mode: power ? (isShowRunning ? 'recipe' : 'static') : 'off',
    sourceSceneId: null,
    effectId: null,
    variant: null,
    stateRevision: 0,
    colorMode: light.colorMode ?? previous?.colorMode ?? null,
    currentHue: light.hue ?? previous?.currentHue ?? null,
    currentSaturation: light.saturation ?? previous?.currentSaturation ?? null,
    colorTemperatureMireds: light.mireds ?? previous?.colorTemperatureMireds ?? null,
  }
}

/**
 * Sorts the entries by cluster and item, so their order in the report doesn't matter. Two values
 * for one item are refused, since neither can be preferred.
 */
export function reportedLight(report: readonly QelReportEntry[]): ReportedLight {
  const values = new Map<string, QelValue>()
  for (const { path, value } of report) {
    if (path.endpoint !== Qel.endpoint) continue
    const key = `${path.cluster}:${path.item}`
    if (values.has(key)) throw new Error('qel_state_duplicate')
    values.set(key, value)
  }
  // A strip of whites may refuse to tell a hue, and a busy one anything.
  const reported = (cluster: number, item: number) => {
    const value = values.get(`${cluster}:${item}`)
    // A status stands in the place of a value that was refused. It becomes null, like an item that
    // wasn't sent.
    return value && value.kind !== 'status' ? value : null
  }

  return {
    power: flag(reported(Qel.onOff, 0)),
    level: numberWithin(reported(Qel.level, 0), 0, highestLevel),
    isShowRunning: flag(reported(Qel.color, Qel.active)),
    colorMode: colorMode(reported(Qel.color, 8)),
    hue: numberWithin(reported(Qel.color, 0), 0, highestLevel),
    saturation: numberWithin(reported(Qel.color, 1), 0, highestLevel),
    mireds: numberWithin(reported(Qel.color, 7), LIGHT_CCT_MIN_MIREDS, LIGHT_CCT_MAX_MIREDS),
  }
}

/**
 * Anything but a bool counts as not told.
 */
const flag = (value: QelValue | null) => (value?.kind === 'bool' ? value.value : null)

/** Brought to the nearest limit. */
const numberWithin = (value: QelValue | null, minimum: number, maximum: number) =>
  value && Math.min(maximum, Math.max(minimum, uint(value)))

/**
 * A missing mode is fine and leaves the earlier one. An unknown code fails the whole report, so
 * none of its other values are used either.
 */
function colorMode(value: QelValue | null): 'rgb' | 'cw' | null {
  if (!value) return null
  const code = uint(value)
  if (code === 0) return 'rgb'
  if (code === 2) return 'cw'
  throw new Error('qel_color_mode_invalid')
}
