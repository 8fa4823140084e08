// The app's side of one connection with one light strip; a new connection gets a new one. What each operation does
// stands in the file of its subject.

import type { BleSessionTransport } from '../../../ble'
import type {
  BuiltInRecipe,
  MusicFeatureFrame,
  OrvoBleFrame,
  QelSchedule,
  WifiNetworkCredentials,
} from '../../../light-protocol'
import type { ChannelColor8 } from '../color-conversions'
import type { BeforeWrite } from '../command-queue'
import type { SegmentAssignment } from '../segment-painting'
import { handleEvent, readBasicState, readObservation } from './basic-state'
import { supportsDeviceSchedules } from './capability-guards'
import * as schedules from './device-schedules'
import { ensureProfileLoaded } from './hardware-profile'
import { initialize } from './initialization'
import * as light from './light-commands'
import {
  LightStripSession,
  type LightStripSessionOptions,
  type ObservationListener,
} from './light-strip-session'
import { close, negotiate } from './negotiation'
import { subscribe } from './observations'
import * as scenes from './recipe-scenes'
import * as shows from './shows'
import type { LightMusicConfig, LightStripSessionSnapshot } from './snapshot'
import * as topology from './topology'
import { enterBleOta } from './updater-entry'
import * as wifi from './wifi-provisioning'

export type { SceneApplyRequest, SceneParameters } from './shows'
export type { BeforeWrite, SegmentAssignment }

export class LightStripSessionController {
  readonly #session: LightStripSession

  /** The resolver names the yard's IANA time zone, and throws once the user has gone to another yard. */
  constructor(
    transport: BleSessionTransport,
    yardTimeZone: () => string,
    options?: LightStripSessionOptions,
  ) {
    const onEvent = (frame: OrvoBleFrame) => handleEvent(this.#session, frame)
    this.#session = new LightStripSession(transport, yardTimeZone, onEvent, options)
  }

  get transport(): BleSessionTransport {
    return this.#session.transport
  }

  /** Null until the session is initialised, and after its end. */
  get snapshot(): LightStripSessionSnapshot | null {
    return this.#session.snapshot
  }

  /** Agrees on the protocol and sets the strip's clock; then comes `initialize`. */
  negotiate() {
    return negotiate(this.#session)
  }

  initialize() {
    return initialize(this.#session)
  }

  /** Requests that still wait fail with the reason, "orvoble_session_closed" when left out. */
  close(reason?: string) {
    return close(this.#session, reason)
  }

  /** Observations carry this id from now on. */
  bindDeviceId(deviceId: string): void {
    this.#session.deviceId = deviceId
  }

  subscribe(listener: ObservationListener) {
    return subscribe(this.#session, listener)
  }

  /** The id is the bound one when left out. */
  readBasicState(deviceId?: string) {
    return readBasicState(this.#session, deviceId)
  }

  readObservation(deviceId: string) {
    return readObservation(this.#session, deviceId)
  }

  setPower(deviceId: string, on: boolean, beforeWrite?: BeforeWrite) {
    return light.setPower(this.#session, deviceId, on, beforeWrite)
  }

  setBrightness(deviceId: string, percent: number, beforeWrite?: BeforeWrite) {
    return light.setBrightness(this.#session, deviceId, percent, beforeWrite)
  }

  setGlobalColor(deviceId: string, color: ChannelColor8, beforeWrite?: BeforeWrite) {
    return light.setGlobalColor(this.#session, deviceId, color, beforeWrite)
  }

  setWholeColorTemperature(deviceId: string, mireds: number, beforeWrite?: BeforeWrite) {
    return light.setWholeColorTemperature(this.#session, deviceId, mireds, beforeWrite)
  }

  paintSegments(
    deviceId: string,
    assignments: readonly SegmentAssignment[],
    expectedTopologyRevision: number,
    beforeWrite?: BeforeWrite,
  ) {
    return light.paintSegments(this.#session, deviceId, assignments, expectedTopologyRevision, beforeWrite)
  }

  applyRecipe(deviceId: string, recipe: BuiltInRecipe, beforeWrite?: BeforeWrite) {
    return shows.applyRecipe(this.#session, deviceId, recipe, beforeWrite)
  }

  applyScene(deviceId: string, scene: shows.SceneApplyRequest, beforeWrite?: BeforeWrite) {
    return shows.applyScene(this.#session, deviceId, scene, beforeWrite)
  }

  /** The mask holds `SceneParameterFlags`. */
  setSceneParameters(deviceId: string, parameters: shows.SceneParameters, mask: number, colorIndex?: number) {
    return shows.setSceneParameters(this.#session, deviceId, parameters, mask, colorIndex)
  }

  stopEffect(deviceId: string, beforeWrite?: BeforeWrite) {
    return shows.stopEffect(this.#session, deviceId, beforeWrite)
  }

  readRecipeState() {
    return shows.readRecipeState(this.#session)
  }

  configureMusic(deviceId: string, config: LightMusicConfig, beforeWrite?: BeforeWrite) {
    return shows.configureMusic(this.#session, deviceId, config, beforeWrite)
  }

  readMusicState() {
    return shows.readMusicState(this.#session)
  }

  /** Never fails: a frame that got lost is out of date. */
  pushMusicFeatures(frame: MusicFeatureFrame): Promise<void> {
    return this.#session.musicDispatcher.push(frame)
  }

  readRecipeSceneSummary(groupId = 0) {
    return scenes.readRecipeSceneSummary(this.#session, groupId)
  }

  viewRecipeScene(sceneId: number, groupId = 0) {
    return scenes.viewRecipeScene(this.#session, sceneId, groupId)
  }

  upsertRecipeScene(sceneId: number, recipe: BuiltInRecipe, groupId = 0) {
    return scenes.upsertRecipeScene(this.#session, sceneId, recipe, groupId)
  }

  recallRecipeScene(deviceId: string, sceneId: number, groupId = 0, transitionTime = 0) {
    return scenes.recallRecipeScene(this.#session, deviceId, sceneId, groupId, transitionTime)
  }

  deleteRecipeScene(sceneId: number, groupId = 0) {
    return scenes.deleteRecipeScene(this.#session, sceneId, groupId)
  }

  ensureProfileLoaded() {
    return ensureProfileLoaded(this.#session)
  }

  readTopology() {
    return topology.readTopology(this.#session)
  }

  previewTopology(request: topology.TopologyPreviewOptions, beforeWrite?: BeforeWrite) {
    return topology.previewTopology(this.#session, request, beforeWrite)
  }

  commitTopology(pendingToken: number, expectedTopologyRevision: number, beforeWrite?: BeforeWrite) {
    return topology.commitTopology(this.#session, pendingToken, expectedTopologyRevision, beforeWrite)
  }

  cancelTopology(pendingToken: number, expectedTopologyRevision: number, beforeWrite?: BeforeWrite) {
    return topology.cancelTopology(this.#session, pendingToken, expectedTopologyRevision, beforeWrite)
  }

  readWifiProvisioningState() {
    return wifi.readWifiProvisioningState(this.#session)
  }

  setWifiCredentials(credentials: WifiNetworkCredentials, beforeWrite?: BeforeWrite) {
    return wifi.setWifiCredentials(this.#session, credentials, beforeWrite)
  }

  cancelWifiProvisioning(beforeWrite?: BeforeWrite) {
    return wifi.cancelWifiProvisioning(this.#session, beforeWrite)
  }

  enterBleOta() {
    return enterBleOta(this.#session)
  }

  get supportsDeviceSchedules(): boolean {
    return supportsDeviceSchedules(this.#session)
  }

  get sessionSchedules(): QelSchedule[] {
    return schedules.sessionSchedules(this.#session)
  }

  /** Rises whenever `sessionSchedules` may have changed. */
  get scheduleReadVersion(): number {
    return this.#session.scheduleCacheVersion
  }

  readScheduleState() {
    return schedules.readScheduleState(this.#session)
  }

  allocateScheduleId() {
    return schedules.allocateScheduleId(this.#session)
  }

  addQelSchedule(schedule: QelSchedule, scheduleScenes: readonly schedules.QelScheduleScene[] = []) {
    return schedules.addQelSchedule(this.#session, schedule, scheduleScenes)
  }

  updateQelSchedule(schedule: QelSchedule, scheduleScenes: readonly schedules.QelScheduleScene[] = []) {
    return schedules.updateQelSchedule(this.#session, schedule, scheduleScenes)
  }

  removeQelSchedule(id: number) {
    return schedules.removeQelSchedule(this.#session, id)
  }

  toggleQelSchedule(id: number, enabled: boolean) {
    return schedules.toggleQelSchedule(this.#session, id, enabled)
  }

  removeAllQelSchedules() {
    return schedules.removeAllQelSchedules(this.#session)
  }
}
