// The app's side of one connection with one light strip, as everybody gets it; a new connection gets a new one. Each
// operation stands in the file of its subject, as a function of the session.

import type { BleSessionTransport } from '../../../ble'
import type { QelSchedule } from '../../../light-protocol'
import type { BeforeWrite } from '../command-queue'
import { handleEvent, readBasicState, readObservation } from './basic-state'
import { supportsDeviceSchedules } from './capability-guards'
import * as schedules from './device-schedules'
import { ensureProfileLoaded } from './hardware-profile'
import { initialize } from './initialization'
import * as light from './light-commands'
import { LightStripSession, type LightStripSessionOptions } from './light-strip-session'
import { close, negotiate } from './negotiation'
import { bindDeviceId, subscribe } from './observations'
import * as scenes from './recipe-scenes'
import * as shows from './shows'
import * as topology from './topology'
import { enterBleOta } from './updater-entry'
import * as wifi from './wifi-provisioning'

export type { SceneApplyRequest } from './shows'
export type { BeforeWrite }

/**
 * The keys become the method names of the finished controller, both in its type and at run time,
 * so an operation added here needs no other wiring. Each function must take the session first. A
 * key must not match a member of the session: a field such as `queue` would be overwritten, and a
 * getter without a setter such as `scheduleReadVersion` would make `Object.assign` throw.
 */
const operations = {
  negotiate,
  initialize,
  close,
  bindDeviceId,
  subscribe,
  readBasicState,
  readObservation,
  setPower: light.setPower,
  setBrightness: light.setBrightness,
  setGlobalColor: light.setGlobalColor,
  setWholeColorTemperature: light.setWholeColorTemperature,
  paintSegments: light.paintSegments,
  applyRecipe: shows.applyRecipe,
  applyScene: shows.applyScene,
  setSceneParameters: shows.setSceneParameters,
  stopEffect: shows.stopEffect,
  readRecipeState: shows.readRecipeState,
  configureMusic: shows.configureMusic,
  readMusicState: shows.readMusicState,
  pushMusicFeatures: shows.pushMusicFeatures,
  readRecipeSceneSummary: scenes.readRecipeSceneSummary,
  viewRecipeScene: scenes.viewRecipeScene,
  upsertRecipeScene: scenes.upsertRecipeScene,
  recallRecipeScene: scenes.recallRecipeScene,
  deleteRecipeScene: scenes.deleteRecipeScene,
  ensureProfileLoaded,
  readTopology: topology.readTopology,
  previewTopology: topology.previewTopology,
  commitTopology: topology.commitTopology,
  cancelTopology: topology.cancelTopology,
  readWifiProvisioningState: wifi.readWifiProvisioningState,
  setWifiCredentials: wifi.setWifiCredentials,
  cancelWifiProvisioning: wifi.cancelWifiProvisioning,
  enterBleOta,
  readScheduleState: schedules.readScheduleState,
  allocateScheduleId: schedules.allocateScheduleId,
  addQelSchedule: schedules.addQelSchedule,
  updateQelSchedule: schedules.updateQelSchedule,
  removeQelSchedule: schedules.removeQelSchedule,
  toggleQelSchedule: schedules.toggleQelSchedule,
  removeAllQelSchedules: schedules.removeAllQelSchedules,
}

/**
 * `never[]` lets operations with quite different parameters fit this one type, since a parameter
 * of any type accepts `never`.
 */
type AnyOperation = (session: LightStripSession, ...rest: never[]) => unknown

/**
 * Drops the leading session parameter and keeps the rest with the result: `(session, groupId?:
 * number) => Promise<RecipeSceneSummary>` becomes `(groupId?: number) =>
 * Promise<RecipeSceneSummary>`.
 */
type OfOneSession<Operation> = Operation extends (
  session: LightStripSession,
  ...rest: infer Rest
) => infer Result
  ? (...rest: Rest) => Result
  : never

type Operations = { readonly [Name in keyof typeof operations]: OfOneSession<(typeof operations)[Name]> }

/**
 * Getters are worked out at each access, so callers see the present state of the session and not
 * that of its creation. They live on the prototype, which is why the operations are assigned onto
 * the instance: spreading the instance into a new object would lose them.
 */
class StripSession extends LightStripSession {
  get supportsDeviceSchedules(): boolean {
    return supportsDeviceSchedules(this)
  }

  get sessionSchedules(): QelSchedule[] {
    return schedules.sessionSchedules(this)
  }

  /** Rises whenever `sessionSchedules` may have changed. */
  get scheduleReadVersion(): number {
    return this.scheduleCacheVersion
  }
}

/** The snapshot is null until the session is initialised, and after its end. */
export type LightStripSessionController = Operations &
  Readonly<
    Pick<
      StripSession,
      'transport' | 'snapshot' | 'supportsDeviceSchedules' | 'sessionSchedules' | 'scheduleReadVersion'
    >
  >

/** The resolver names the yard's IANA time zone, and throws once the user has gone to another yard. */
export function createLightStripSession(
  transport: BleSessionTransport,
  yardTimeZone: () => string,
  options?: LightStripSessionOptions,
): LightStripSessionController {
  // The callback names `session` before the constant has its value. That works because it is
  // looked up when a frame arrives; a frame delivered while the constructor still runs would throw
  // a ReferenceError.
  const session: StripSession = new StripSession(
    transport,
    yardTimeZone,
    (frame) => handleEvent(session, frame),
    options,
  )
  // Each wrapper holds the session in its closure and doesn't use `this`, so a method may be
  // passed around on its own. Omitted arguments stay omitted, and the defaults of the operation
  // apply.
  const ofThisSession = Object.entries<AnyOperation>(operations).map(([name, operation]) => [
    name,
    (...rest: never[]) => operation(session, ...rest),
  ])
  // The controller and the session are the same object, so a snapshot written by an operation is
  // at once visible to the caller. The cast restores the method names, which `Object.fromEntries`
  // loses, and the return type hides inner fields such as `queue` and `epoch`.
  return Object.assign(session, Object.fromEntries(ofThisSession) as Operations)
}
