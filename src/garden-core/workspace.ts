// Everything that an account sees of its gardens, read in one go.

import type {
  CloudLightGroup,
  CloudScene,
  LightCalendarScheduleList,
  LightScheduleSync,
  PresetReport,
  StripRecipeReadState,
} from '../cloud'
import type { MultiChannelController } from '../cloud-control'
import { can } from '../device-control'
import {
  type CloudYard,
  type ControllerScheduleSnapshot,
  type ExplicitLightState,
  GardenError,
  type LightPresetSelection,
  type LightStripColor,
  type LightStripDirection,
  type ScheduleAction,
  type ScheduleDefinition,
  type ScheduledLightEffect,
  type StripCompatibility,
  type YardRole,
} from '../domain'

export type WorkspaceSnapshot = {
  account: { id: string; email: string; name: string } | null
  yards: WorkspaceYard[]
  activeYardId: string | null
}

export const emptyWorkspace: WorkspaceSnapshot = { account: null, yards: [], activeYardId: null }

export type WorkspaceYard = Pick<CloudYard, 'id' | 'name' | 'countryCode' | 'longitude' | 'latitude'> & {
  timezone: string
  controllers: MultiChannelController[]
  /** By the controller's id. */
  controllerSchedules: Record<string, ControllerScheduleSnapshot>
  location: string
  role: YardRole
  areas: { id: string; name: string }[]
  devices: WorkspaceLight[]
  featureState: YardFeatureState
  /** `email` holds the best name that others may see. */
  members: { id: string; email: string; role: YardRole }[]
  scenes: CloudScene[]
  groups: CloudLightGroup[]
  schedules: WorkspaceSchedule[]
  /** These two by the light's id. */
  scheduleSync: Record<string, LightScheduleSync>
  stripScheduleCapabilities: Record<string, LightCalendarScheduleList['capabilities']>
  diy: never[]
  linkages: never[]
  /** Until then the previous owner can take the yard back. */
  protectionUntil: string | null
  handover: WorkspaceHandover | null
}

export type WorkspaceHandover = {
  id: string
  fromAccountId: string
  fromMemberId: string
  toMemberId: string
  yardNameSnapshot: string
  protectedUntil: string
}

/** "unavailable" where the client has no such family, "error" where it couldn't be read. */
export type YardFeatureState = Record<YardFeature, 'ready' | 'unavailable' | 'error'>

export type YardFeature =
  | 'members'
  | 'ownership'
  | 'deviceSettings'
  | 'deviceDeletion'
  | 'scenes'
  | 'groups'
  | 'schedules'
  | 'controllerSchedules'
  | 'diy'
  | 'linkages'

/** One light strip. What wasn't read is null, or missing where the cloud may leave it out. */
export type WorkspaceLight = {
  id: string
  yardId: string
  name: string
  areaId: string | null
  visible: boolean
  online: 'online' | 'offline' | 'unknown'
  on: boolean | null
  /** Of the reported state. */
  version: number | null
  capabilities: LightCapabilities | null
  /** Percent, not rounded. */
  brightness: number | null
  segmentCount: number | null
  color: LightStripColor | null
  firmware: string | null
  presetKey: null
  serial: string
  macAddress: string | null
  segmentColors: Record<number, never>
  thingId?: string | null
  debugMode?: boolean
  presetReport?: PresetReport | null
  recipeState?: StripRecipeReadState
  controlError?: 'cloud_control_unavailable'
}

/** What several lights can have in common. */
export type SharedLightCapabilities = {
  power: boolean
  brightness: boolean
  rgb: boolean
  diy: boolean
  colorTemperature: { minimumKelvin: number; maximumKelvin: number } | null
  stopColorShow?: boolean
  presetCatalogRevision?: string
  presets: LightPresetCapability[]
}

export type LightCapabilities = SharedLightCapabilities & {
  segmentRgb: boolean
  segmentCompatibility?: StripCompatibility
  recipe?: {
    canExecute: boolean
    canRead: boolean
    canDoodle: boolean
    compatibility: StripCompatibility | null
  }
  sceneSourceGroups: number[]
  musicConfiguration: boolean
}

export type LightPresetCapability = {
  key: string
  /** A sum of `presetEditable` values. */
  editable: number
  defaultDirection: LightStripDirection
  directions: readonly LightStripDirection[]
}

/** The app's own schedules fit in here. Those of this package name a preset by its key, as the cloud does. */
export type WorkspaceSchedule = Omit<ScheduleDefinition, 'actions'> & { actions: WorkspaceScheduleAction[] }

export type WorkspaceScheduleAction = Omit<ScheduleAction, 'lightState'> & {
  lightState?: WorkspaceLightState
}

export type WorkspaceLightState =
  | Extract<ExplicitLightState, { mode: 'restore' }>
  | { mode: 'explicit'; brightness?: number; effect?: WorkspaceLightEffect }

export type WorkspaceLightEffect =
  ScheduledLightEffect | { kind: 'app-preset'; key: string; selection?: LightPresetSelection }

/** Owners and users control devices; only owners change the yard itself. */
export function requirePermission({ role }: { role: YardRole }, yardUpdate = false): void {
  if (!can(role, yardUpdate ? 'yard.update' : 'device.control')) throw new GardenError('forbidden')
}
