/*
 * Builds the full picture of one garden by asking the cloud for its parts in turn and filling a
 * single yard object. That object starts out empty, with feature states that tell which services
 * the client offers. Settings are fetched before the lights they are merged into, and reading the
 * lights leaves behind the list of bound ones whose schedules are asked for next. Controllers come
 * last and add to the same list of schedules. Failures in areas or device pages end the reading,
 * while an optional part that fails is marked and keeps its fallback.
 */
import type {
  CloudDeviceListItem,
  CloudDeviceSettings,
  LightCalendarScheduleSnapshot,
  LightWeeklySchedule,
  OwnershipHandover,
  YardMember,
} from '../../cloud'
import { type CloudMultiChannelPort, fromControllerCloudSchedule } from '../../cloud-control'
import { type CloudYard, isPlainRecord } from '../../domain'
import { trueNow } from '../../platform/clock'
import type { WorkspaceLight, WorkspaceYard, YardFeature, YardFeatureState } from '../workspace'
import { calendarSchedulesOf, demand, demandWanted, type GardenCloud, whileWanted } from './garden-cloud'
import { mapCloudLight, withControlState, withSettings } from './light-view'
import { fromCloudCalendar, fromCloudSchedule } from './schedule-mapping'

export type GardenReader = {
  client: GardenCloud
  createRequestId: () => string
  multiChannel?: CloudMultiChannelPort
  lightContractRevision?: string
}

/** Reads one garden with everything in it, one question after the other. What a garden can do without may fail. */
export class YardReading {
  readonly #reader: GardenReader
  readonly #signal: AbortSignal
  /**
   * Filled step by step and then returned itself, not as a copy. An instance is good for one read:
   * a second one would add every light again.
   */
  readonly #yard: WorkspaceYard
  /**
   * Filled by #readLights and used by #readLightSchedules, which has to run after it.
   */
  readonly #boundLights: WorkspaceLight[] = []

  constructor(reader: GardenReader, yard: CloudYard, signal: AbortSignal) {
    this.#reader = reader
    this.#signal = signal
    this.#yard = unreadYard(yard, featuresOf(reader))
  }

  async read(): Promise<WorkspaceYard> {
    const { client } = this.#reader
    const { appScenes, lightGroups } = client
    const yard = this.#yard

    // Not wrapped in #optional, so a failure here ends the whole reading.
    const areas = await whileWanted(this.#signal, client.areas.list(yard.id))
    yard.areas = areas.map(({ id, name }) => ({ id, name }))
    const settings = await this.#readSettings()
    yard.members = await this.#optional(
      'members',
      async () => (await client.members.list(yard.id)).map(memberOf),
      [],
    )
    const handover = await this.#optional(
      'ownership',
      async () => activeProtection(await client.ownership.getProtectionState(yard.id), yard.id),
      null,
    )
    yard.protectionUntil = handover?.protectedUntil ?? null
    yard.handover = handover && handoverOf(handover)
    // Without the service the list stays empty, and the feature already counts as 'unavailable'.
    if (appScenes) yard.scenes = await this.#optional('scenes', () => appScenes.list(this.#ask({})), [])
    if (lightGroups) yard.groups = await this.#optional('groups', () => lightGroups.list(this.#ask({})), [])

    await this.#readLights(settings)
    await this.#readLightSchedules()
    await this.#readControllers()
    return yard
  }

  /**
   * Each call makes a new request id, so build one request per question and don't reuse it.
   */
  #ask<Fields extends object>(fields: Fields) {
    return { yardId: this.#yard.id, requestId: this.#reader.createRequestId(), ...fields }
  }

  /** Only a lost session or an aborted signal ends the whole reading. */
  async #optional<Result>(
    feature: YardFeature | null,
    work: () => Promise<Result>,
    otherwise: Result,
  ): Promise<Result> {
    try {
      // The await matters: if the promise were returned as it is, its failure would pass by the
      // catch below.
      return await whileWanted(this.#signal, work())
    } catch (error) {
      // Looked at first, so that an aborted reading isn't recorded as a broken feature.
      demandWanted(this.#signal)
      if (isPlainRecord(error) && error.code === 'unauthenticated') throw error
      // With null for the feature nothing is marked, and the caller has to show the failure
      // itself, as #readLight does.
      if (feature) this.#yard.featureState[feature] = 'error'
      return otherwise
    }
  }

  /** By the device's id; null where there are none to be had. */
  async #readSettings(): Promise<Map<string, CloudDeviceSettings> | null> {
    const { settings } = this.#reader.client.devices
    if (!settings) return null
    const read = async () => {
      const records = await settings.list(this.#ask({}))
      // The map keeps one record per device, so its size gives duplicates away: three records for
      // two devices leave a size of 2, and the answer is refused. As this runs inside #optional,
      // the garden then goes on without settings.
      const byDevice = new Map(records.map((record) => [record.deviceId, record]))
      const areOfYard = records.every(({ yardId }) => yardId === this.#yard.id)
      demandAnswer(areOfYard && byDevice.size === records.length)
      return byDevice
    }
    return this.#optional('deviceSettings', read, null)
  }

  async #readLights(settings: Map<string, CloudDeviceSettings> | null) {
    // Remembers the cursors already followed. Pages that lead to A, then B, then A again fail at
    // the second A; otherwise the loop would never end.
    const cursors = new Set<string>()
    for (let cursor: string | undefined; ; ) {
      const request = this.#ask(cursor === undefined ? {} : { cursor })
      const page = await whileWanted(this.#signal, this.#reader.client.devices.listByYard(request))
      for (const item of page.items) {
        // Checked for every kind of device, before other kinds are skipped. A device of another
        // yard ends the whole reading.
        demandAnswer(item.yardId === this.#yard.id)
        if (item.kind !== 'light-strip') continue
        const light = await this.#readLight(item, settings)
        this.#yard.devices.push(light)
        // Only bound lights are asked for schedules later.
        if (item.cloudBound) this.#boundLights.push(light)
      }
      if (page.nextCursor === null) return
      cursor = page.nextCursor
      demandAnswer(!cursors.has(cursor))
      cursors.add(cursor)
    }
  }

  async #readLight(item: CloudDeviceListItem, settings: Map<string, CloudDeviceSettings> | null) {
    const { client, lightContractRevision: contractRevision } = this.#reader
    const { deviceId } = item
    const own = settings?.get(deviceId)
    // Settings were read but lack this device. The feature is marked, and the light is still
    // listed, just without them.
    if (settings && !own) this.#yard.featureState.deviceSettings = 'error'
    const light = own ? withSettings(mapCloudLight(item), own) : mapCloudLight(item)

    // An unbound light is never asked for its state, and a guest asks only when a contract
    // revision is known.
    const isReadable = item.cloudBound && (this.#yard.role !== 'guest' || contractRevision !== undefined)
    if (!isReadable) return light
    const request = this.#ask({ deviceId, ...(contractRevision !== undefined && { contractRevision }) })
    const state = await this.#optional(null, () => client.light.getControlState(request), null)
    // The light stays in the garden and carries the failure itself.
    if (!state) return { ...light, controlError: 'cloud_control_unavailable' as const }
    return withControlState(light, item, state, client.light)
  }

  async #readLightSchedules() {
    const { client, lightContractRevision } = this.#reader
    const family = calendarSchedulesOf(client.light, lightContractRevision) ?? client.light.schedules
    if (!family) return
    const { schedules, scheduleSync, stripScheduleCapabilities } = this.#yard
    for (const light of this.#boundLights) {
      const read = async () => {
        const list = await family.list(this.#ask({ deviceId: light.id }))
        const added = list.schedules.map((snapshot) => definitionOf(snapshot, light))
        // Ids must be unique across all lights read so far, not just within this one. The check
        // comes before the push, so a refused list adds nothing.
        const ids = [...schedules, ...added].map(({ id }) => id)
        demandAnswer(new Set(ids).size === ids.length)
        schedules.push(...added)
        scheduleSync[light.id] = list.sync
        if ('capabilities' in list) stripScheduleCapabilities[light.id] = list.capabilities
      }
      // Each light has its own attempt, so one that fails doesn't cost the others their schedules.
      await this.#optional('schedules', read, undefined)
    }
  }

  async #readControllers() {
    const { client, multiChannel } = this.#reader
    const { controllerSchedules: family } = client
    const { id, schedules, controllerSchedules } = this.#yard
    if (!multiChannel) return
    const controllers = await this.#optional('controllerSchedules', () => multiChannel.read(id), [])
    this.#yard.controllers = controllers
    // Without the schedule service the controllers are still listed, but none is asked for
    // schedules.
    for (const controller of family ? controllers : []) {
      const read = async () => {
        const snapshot = await family?.list(this.#ask({ controllerId: controller.id }))
        if (!snapshot) return
        controllerSchedules[controller.id] = snapshot
        const { status } = snapshot.sync
        // These join the lights' schedules in one list, and each gets the sync status of its
        // controller's whole list.
        schedules.push(
          ...snapshot.schedules.map((each) => fromControllerCloudSchedule(each, controller, status)),
        )
      }
      await this.#optional('controllerSchedules', read, undefined)
    }
  }
}

/** The handover that can still be taken back. */
export function activeProtection(
  state: OwnershipHandover | null,
  yardId: string,
  now = trueNow(),
): OwnershipHandover | null {
  if (!state) return null
  const protectedUntil = Date.parse(state.protectedUntil)
  // An unreadable date parses to NaN and is refused; otherwise the comparison below would quietly
  // treat the protection as over.
  demandAnswer(state.yardId === yardId && Number.isFinite(protectedUntil))
  // Protection that ends at exactly this moment is over.
  return state.status === 'applied' && protectedUntil > now ? state : null
}

/**
 * The states before anything is asked. #optional later turns a state to 'error' when its question
 * fails.
 */
function featuresOf({ client, lightContractRevision }: GardenReader): YardFeatureState {
  const { devices, appScenes, lightGroups, light, controllerSchedules } = client
  const stateOf = (family: unknown) => (family ? 'ready' : 'unavailable')
  return {
    members: 'ready',
    ownership: 'ready',
    deviceSettings: stateOf(devices.settings),
    deviceDeletion: stateOf(devices.removal),
    scenes: stateOf(appScenes),
    groups: stateOf(lightGroups),
    schedules: stateOf(calendarSchedulesOf(light, lightContractRevision) ?? light.schedules),
    controllerSchedules: stateOf(controllerSchedules),
    diy: 'unavailable',
    linkages: 'unavailable',
  }
}

const unreadYard = (yard: CloudYard, featureState: YardFeatureState): WorkspaceYard => ({
  id: yard.id,
  name: yard.name,
  timezone: yard.timeZone,
  countryCode: yard.countryCode,
  longitude: yard.longitude,
  latitude: yard.latitude,
  controllers: [],
  controllerSchedules: {},
  location: yard.address ?? '',
  role: yard.role,
  areas: [],
  devices: [],
  featureState,
  members: [],
  scenes: [],
  groups: [],
  schedules: [],
  scheduleSync: {},
  stripScheduleCapabilities: {},
  diy: [],
  linkages: [],
  protectionUntil: null,
  handover: null,
})

/**
 * The email falls back to the display name and then to the user id, so it need not be an address.
 */
const memberOf = ({ userId, maskedEmail, displayName, role }: YardMember) => ({
  id: userId,
  email: maskedEmail ?? displayName ?? userId,
  role,
})

/**
 * The former owner's id serves as both the account and the member.
 */
const handoverOf = ({ id, fromOwnerId, toOwnerId, yardNameSnapshot, protectedUntil }: OwnershipHandover) => ({
  id,
  fromAccountId: fromOwnerId,
  fromMemberId: fromOwnerId,
  toMemberId: toOwnerId,
  yardNameSnapshot,
  protectedUntil,
})

function definitionOf(snapshot: LightWeeklySchedule | LightCalendarScheduleSnapshot, light: WorkspaceLight) {
  return isCalendar(snapshot) ? fromCloudCalendar(snapshot, light) : fromCloudSchedule(snapshot, light)
}

/**
 * The schema version is what tells the forms apart; toCloudCalendar writes it and toCloudSchedule
 * doesn't.
 */
const isCalendar = (
  snapshot: LightWeeklySchedule | LightCalendarScheduleSnapshot,
): snapshot is LightCalendarScheduleSnapshot => 'schemaVersion' in snapshot.schedule

/**
 * Inside #optional a refused answer costs one feature, elsewhere the whole reading.
 */
const demandAnswer = (claim: boolean) => demand(claim, 'cloud_invalid_response')
