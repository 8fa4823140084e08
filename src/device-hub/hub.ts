// What screens and the stores above see of the garden's devices: the hub's values, which are replaced and never
// changed in place, and its operations. Everything belongs to the account, yard and role that are active; with any
// change of the three the values start empty again, and operations under way fail with "workspace_scope_changed".

import type { BleScanState, LinkImportance, ScannedPeripheral } from '../ble'
import type {
  CloudDeviceDetail,
  CloudDeviceListItem,
  CloudDeviceWarning,
  CloudLightGroupRunItem,
  CloudScene,
  CloudSceneRun,
  DeviceRemovalRequest,
  DeviceRemovalResult,
  LightCalendarScheduleList,
  LightControlState,
  LightScheduleDeliveryStatus,
  LightStripBindRequest,
  LightStripCloudBinding,
} from '../cloud'
import type { MobileStripCloud, PendingStripCommandStatus } from '../cloud-control'
import type {
  CommandAction,
  CommandParameters,
  CommandReceipt,
  CommandTarget,
  LightStripSessionController,
  RoutePreference,
  StripAction,
} from '../device-control'
import type { BleBinding, DeviceStateSnapshot, LocalDevice, ScheduleDefinition } from '../domain'
import type { TidroSessionController } from '../irrigation'
import type { DeviceMetadataPatch } from '../storage/local-device-repository'
import type { LocalLightGroup } from '../storage/local-garden-repository'
import type { OpenWishes, Wish, Wishes } from './wishes'

export type DeviceHub = DeviceHubValues & DeviceHubOperations

/** Maps are keyed by local device id. */
export type DeviceHubValues = {
  /** The one changed last comes first. */
  devices: readonly LocalDevice[]
  /** Those that are bound to the yard. */
  cloudDevices: readonly CloudDeviceListItem[]
  /** Filled by `refreshCloudDeviceDetail`. */
  cloudDeviceDetails: ByDevice<CloudDeviceDetail>
  cloudDeviceDetailLoading: ByDevice<boolean>
  /** Of the last look at the yard's devices in the cloud. */
  cloudDeviceWarnings: readonly CloudDeviceWarning[]
  cloudDevicesHasMore: boolean
  loadingMoreCloudDevices: boolean
  bleBindings: ByDevice<BleBinding>
  cloudPresence: ByDevice<CloudPresence>
  /** What the cloud says of a light strip's power; null when it says nothing. */
  cloudPower: ByDevice<boolean | null>
  /** Epoch milliseconds. */
  cloudPowerObservedAt: ByDevice<number | null>
  /** What somebody has pressed and nobody knows the outcome of yet, by device or "<device>:<part>". */
  openWishes: OpenWishes
  /** Of every device that this account has on the phone, in whichever yard, or in the cloud in this one. */
  accountHardwareIds: readonly string[]
  /** Which yard has a device of this account on the phone, by its hardware id. */
  yardIdsByHardwareId: Readonly<Record<string, string>>
  deviceStateSnapshots: ByDevice<DeviceStateSnapshot>
  lightGroups: readonly YardLightGroup[]
  lightGroupMode: 'cloud'
  cloudScenes: readonly CloudScene[]
  /** By the current scan, in the order of their first report. */
  discovered: readonly ScannedPeripheral[]
  scanState: BleScanState
  /** The devices of this scope are being read. */
  loading: boolean
  /** Why a list is missing, until that list was read itself. */
  error: string | null
  /** Why the last scan failed. */
  scanError: string | null
  /**
   * No list at all could be reached: there may be no network, or the session is over. A single service that fails doesn't
   * make the cloud silent.
   */
  isCloudSilent: boolean
  /** The phone's own: nothing is reached over it until the user switches it on. */
  isBluetoothOff: boolean
}

export type ByDevice<Value> = Readonly<Record<string, Value>>

export type CloudPresence = 'online' | 'offline' | 'unknown'

/** Members that this phone knows go by their local device ids, others by their cloud ids. The times are 0. */
export type YardLightGroup = LocalLightGroup & { revision: number }

/**
 * All fail with "active_workspace_required" without an open yard. What changes anything is refused to guests, with
 * "guest_read_only". The refreshes never fail: they leave a message in `error`.
 */
export type DeviceHubOperations = {
  /** Devices only, and certain to see what was changed before the call. */
  refreshHomeDeviceList(): Promise<void>
  /** Devices, light groups and scenes. */
  refreshHomeDevices(): Promise<void>
  /** The same, and certain to see what was changed before the call. */
  refreshDevices(): Promise<void>
  loadMoreCloudDevices(): Promise<void>
  /** Null for a device that the cloud doesn't know. */
  refreshCloudDeviceDetail(localDeviceId: string): Promise<CloudDeviceDetail | null>
  /** Asks every connected light strip for its state. */
  refreshConnectedLightStates(): Promise<void>

  /** For 12 seconds. */
  startScan(): Promise<void>
  stopScan(): Promise<void>

  addDevice(request: AddDeviceRequest): Promise<LocalDevice>
  /** The binding stands also when this phone couldn't store the strip; then there is no local id. */
  bindCloudLightStrip(
    request: LightStripBindRequest,
    productName?: string,
  ): Promise<{ binding: LightStripCloudBinding; localDeviceId: string | null }>

  /** The PIN is one that the user has just typed, for an irrigation controller. */
  connectDevice(deviceId: string, pin?: string): Promise<void>
  disconnectDevice(deviceId: string): Promise<void>
  /**
   * Says that somebody needs the device's link: an open page, or, with "press", work that the user has begun and that goes on
   * in a hidden app, too. Gives the function that says when it's over.
   */
  needLink(deviceId: string, importance?: LinkImportance): () => void
  /** Leaves the strip waiting for its updater, and gives the peripheral id under which it does. */
  prepareLightOta(deviceId: string): Promise<string>
  reconnectLightAfterOta(deviceId: string): Promise<void>

  updateDevice(deviceId: string, patch: DeviceMetadataPatch): Promise<void>
  /** As they are now, whoever has changed them. */
  readDeviceSettings(deviceId: string): Promise<Required<DeviceMetadataPatch>>
  removeDevice(deviceId: string, options?: RemoveDeviceOptions): Promise<void>
  /** `onRemoved` runs once the device is gone from the cloud and from this phone. */
  removeCloudDevice(
    request: DeviceRemovalRequest,
    onRemoved?: () => Promise<void>,
  ): Promise<DeviceRemovalResult>
  /** For an account that was deleted, once it's signed out: its records, PINs and photos leave this phone. */
  forgetAccount(accountId: string): Promise<void>
  /** For a device that was bound to the yard anew without the hub: one removed before would stay hidden. */
  forgetRemoval(cloudDeviceId: string): void
  updateTidroPin(deviceId: string, pin: string): Promise<CommandReceipt>

  /**
   * Gives the receipt also of a command that failed. Without a wish, what a light is to show counts from now on as asked for;
   * the same with groups and scenes.
   */
  execute<Action extends CommandAction>(
    target: CommandTarget,
    action: Action,
    parameters: CommandParameters[Action],
    routePreference?: RoutePreference,
    operationId?: string,
    wish?: Wish,
    throughCloud?: ThroughCloud,
  ): Promise<CommandReceipt>
  /** Notes what somebody has just pressed, and does the work when it's these devices' turn: see `wishes.ts`. */
  ask: Wishes['ask']
  queryPendingStripCommand(deviceId: string): Promise<PendingStripCommandStatus>
  getLightCloudControlState(deviceId: string): Promise<LightControlState | null>
  /** Null until the controller has been connected. */
  getTidroSession(deviceId: string): TidroSessionController | null
  getLightSession(deviceId: string): LightStripSessionController | null
  /** The yard's saved effects, and what a strip itself holds. */
  stripCloud: MobileStripCloud

  /** Gives the group's id. */
  saveLightGroup(input: LightGroupSaveInput): Promise<string>
  removeLightGroup(groupId: string): Promise<void>
  /** Where it runs in the cloud, `runRequestId` finds the run again, also when its answer gets lost. So with scenes. */
  executeLightGroupPower(
    groupId: string,
    on: boolean,
    runRequestId?: string,
  ): Promise<LightGroupMemberResult[]>
  executeLightGroupAction<Action extends StripAction>(
    groupId: string,
    action: Action,
    parameters: CommandParameters[Action],
  ): Promise<LightGroupMemberResult[]>
  /** Each strip does one after the other. A press on a power button meanwhile overtakes what is left of them. */
  executeLightGroupOrders(groupId: string, orders: readonly StripOrder[]): Promise<LightGroupMemberResult[]>
  executeBluetoothLightGroupEffect(
    groupId: string,
    groupRevision: number,
    effectId: string,
    effectRevision: number,
    signal: AbortSignal,
  ): Promise<LightGroupMemberResult[]>
  /** Of the latest run when no request id is given; null when there was none. */
  getLightGroupStatus(groupId: string, runRequestId?: string | null): Promise<LightGroupMemberResult[] | null>

  /** Gives the scene's id. */
  saveCloudScene(input: CloudSceneSaveInput): Promise<string>
  removeCloudScene(sceneId: string): Promise<void>
  executeCloudScene(sceneId: string, runRequestId?: string): Promise<CloudSceneRun>
  getCloudSceneStatus(sceneId?: string | null, runRequestId?: string | null): Promise<CloudSceneRun | null>

  getLightCalendarCapabilities(deviceId: string): Promise<LightCalendarCapabilities>
  listCloudLightSchedules(
    localDeviceId: string,
    options?: { synchronize?: boolean },
  ): Promise<ScheduleDefinition[]>
  readLightCalendar(deviceId: string, options?: { synchronize?: boolean }): Promise<LightCalendar>
  /** Gives the schedule as the strip's calendar holds it. */
  saveLightSchedule(
    definition: ScheduleDefinition,
    options?: { attempt?: ScheduleAttempt },
  ): Promise<ScheduleDefinition>
  setLightScheduleEnabled(definition: ScheduleDefinition, enabled: boolean): Promise<ScheduleDefinition>
  removeLightSchedule(definition: ScheduleDefinition): Promise<void>
}

/** How a schedule is sent. Without an answer a new one is sent again by the same attempt, and so is there once. */
export type ScheduleAttempt = {
  requestId: string
  /** Noted by whoever sends it. */
  mayHaveArrived: boolean
}

/** Sends a command with others, in place of a request of its own. Gives null where that isn't possible any more. */
export type ThroughCloud = (onAccepted: () => void) => Promise<CommandReceipt | null>

export type StripOrder = {
  [Action in StripAction]: readonly [action: Action, parameters: CommandParameters[Action]]
}[StripAction]

export type AddDeviceRequest = {
  peripheral: ScannedPeripheral
  /** As typed; empty for the device's own. */
  name: string
  areaId: string | null
  homeVisible: boolean
  /** Four digits, for irrigation controllers. */
  legacyPin?: string
  /** Light strips are bound to the yard in the cloud first. */
  cloudBinding?: LightStripCloudBinding | null
}

/** Asked of the owner, for a device that the cloud knows. */
export type RemoveDeviceOptions = Partial<
  Pick<DeviceRemovalRequest, 'confirmation' | 'physicalRemovalConfirmed' | 'requestId'>
>

export type LightGroupSaveInput = {
  /** Left out for a new group. */
  id?: string
  name: string
  areaId: string | null
  homeVisible: boolean
  /** Local device ids. */
  memberIds: readonly string[]
  requestId?: string
  /** Refused: a group can't store any. */
  lightingDefaults?: unknown
}

type CloudSceneSaveInput = Pick<CloudScene, 'name' | 'icon'> & {
  /** Left out for a new scene. */
  id?: string
  revision?: number
  actions: readonly CloudScene['actions'][number][]
}

/** What became of one strip of a group. */
export type LightGroupMemberResult = Pick<
  CloudLightGroupRunItem,
  'deviceId' | 'name' | 'status' | 'errorCode'
> &
  Partial<Pick<CloudLightGroupRunItem, 'requestId' | 'commandExecutionId'>> & {
    route: 'ble' | 'cloud'
    /** The cloud's run that it belongs to; where the phone switched the strips itself there is none. */
    runRequestId?: string
    /** The cloud has given up on the run. */
    isExpired?: true
  }

export type LightCalendar = {
  schedules: ScheduleDefinition[]
  /** Whether the strip has taken them over. Until then it runs those that it had before, also deleted ones. */
  syncStatus: LightScheduleDeliveryStatus
}

export type LightCalendarCapabilities = LightCalendarScheduleList['capabilities']
