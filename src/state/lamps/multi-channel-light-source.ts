// The one shape in which the controllers' screens get a controller, the one to try as well as real ones.

import type { ControllerActionKind, ControllerConnection } from '../../cloud-control'
import type { ControllerOperation, MultiChannelSelectionRef, ScheduleAction } from '../../domain'
import type { ControllersState } from '../controllers'
import type { LampColor, LampPatch, MultiChannelLamp } from './lamp'
import type {
  ChannelLook,
  ChannelSchedule,
  DeviceMetaPatch,
  LampGroup,
  MultiChannelPreviewDevice,
} from './multi-channel-device'

export type MultiChannelLightRouteSource = {
  mode: 'cloud' | 'mock'
  capabilities: MultiChannelLightCapabilities
  online: ControllerConnection
  operations: readonly ControllerOperation[]
  timedOutOperationIds: ReadonlySet<string>
  device: MultiChannelPreviewDevice
  /** Until they are, nobody can say that a lamp is in none. */
  areGroupsKnown: boolean
  refreshDetail(): Promise<void>

  /** Whether a press on an output is on its way, or nobody knows yet what became of it. */
  isSwitching(channelId: number): boolean
  canControlChannel(channelId: number): boolean
  canControlLamp(lampId: string, action: ControllerActionKind): boolean
  canSaveLampLighting(lampId: string): boolean
  canSaveGroupLighting(groupId: string): boolean
  canControlGroup(groupId: string, action: ControllerActionKind): boolean
} & MultiChannelLightCommands &
  Partial<CloudLightSource>

/** Which sections and controls the screens offer. */
type MultiChannelLightCapabilities = Record<
  | 'master'
  | 'outputs'
  | 'childPower'
  | 'childAppearance'
  | 'groupCreation'
  | 'groups'
  | 'schedules'
  | 'settings'
  | 'discoverAttached',
  boolean
>

/** Nothing to wait for when the change is made at once. */
type Pending<Result> = Promise<Result> | undefined

/** The operation that a command started, where there is one. */
type PendingOperation = Pending<ControllerOperation | null>

type MultiChannelLightCommands = {
  toggleDevicePower(): Pending<unknown>
  setChannelPower(channelId: number, on: boolean): Pending<unknown>
  toggleChannelPower(channelId: number): Pending<unknown>
  patchDeviceLamp(lampId: string, patch: LampPatch): PendingOperation
  patchDeviceGroup(groupId: string, patch: LampPatch): PendingOperation
  upsertDeviceGroup(group: LampGroup): Pending<void>
  deleteDeviceGroup(groupId: string): Pending<void>
  applyChannelAppearance(channelId: number, look: ChannelLook): Pending<unknown>
  patchLamp(channelId: number, lampId: string, patch: LampPatch): PendingOperation
  patchGroup(channelId: number, groupId: string, patch: LampPatch): PendingOperation
  upsertGroup(channelId: number, group: LampGroup): Pending<void>
  deleteGroup(channelId: number, groupId: string): Pending<void>
  addLampColor(channelId: number, lampId: string, color: LampColor): Pending<unknown>
  removeLampColor(channelId: number, lampId: string, index: number): Pending<unknown>
  replaceLampColor(channelId: number, lampId: string, index: number, color: LampColor): Pending<unknown>
  setLampEffect(channelId: number, lampId: string, effect: MultiChannelLamp['effect']): Pending<unknown>
  upsertSchedule(channelId: number, schedule: ChannelSchedule): Pending<unknown>
  deleteSchedule(channelId: number, scheduleId: string): Pending<unknown>
  previewScheduleAction(target: MultiChannelSelectionRef, action: ScheduleAction): Pending<unknown>
  patchDeviceMeta(patch: DeviceMetaPatch): Pending<void>
}

/** What only a real controller offers. */
type CloudLightSource = Pick<
  ControllersState,
  'readLastLighting' | 'readSavedLighting' | 'previewLighting' | 'saveLighting'
> & {
  /** Names the account, the yard, the role and the controller: what screens remember of another goes. */
  observationScopeKey: string
  /** As they are now, whoever has changed them. */
  readDeviceMeta(): Promise<Required<DeviceMetaPatch>>
  /** How the group as a whole looks; null without members. */
  groupAppearanceSource(groupId: string): MultiChannelLamp | null
  canCloseObservation(operationId: string): boolean
  closeObservation(operationId: string): Promise<void>
}
