// What the app offers about the multi-channel controllers of the active yard.

import type {
  ControllerImportResult,
  ControllerLastLighting,
  ControllerLightingPreviewAcceptance,
  ControllerSavedLighting,
} from '../../cloud'
import type { AggregatePower, MultiChannelController } from '../../cloud-control'
import type { CommandReceipt } from '../../device-control'
import type {
  ControllerCandidate,
  ControllerEffectRecipe,
  ControllerLightingTarget,
  ControllerOutputId,
  ControllerPreviewSettings,
  ControllerSerialCandidate,
} from '../../domain'
import type { CommandedPart } from './controller-parts'
import type { ControllerPart } from './unread-parts'

export type ControllerGroupInput = {
  id: string
  /** "tw" or "rgbtw"; anything else is refused. */
  type: string
  name: string
  memberIds: string[]
}

/** Pushes the memberships of all lamps to them anew. */
type ControllerGroupSyncInput = {
  requestId: string
  expectedRevision: number
  /** Only the owner may take lamps out of groups that another app made. */
  replaceExistingMemberships: boolean
  membershipDeviceIds: string[]
}

type ControllerBindInput = { thingId: string; name: string; areaId: string | null; requestId: string }

type ControllerSettingsInput = {
  deviceId: string
  name: string
  areaId: string | null
  /** Whether the home tab shows it. */
  visible: boolean
  requestId: string
}

type ControllerImportInput = {
  controllerId: string
  candidate: ControllerCandidate
  name: string
  areaId: string | null
  requestId: string
}

export type ControllersValues = {
  /** As they are, or as somebody has just asked them to be. */
  devices: readonly MultiChannelController[]
  /** A controller's details are being read. */
  loading: boolean
  /** Why something is missing, or couldn't be kept on this phone; it's tried again until it succeeds. */
  error: string | null
  /** Commands that are no longer waited for, although their outcome is open. */
  timedOutOperationIds: ReadonlySet<string>
  /** Controllers with a group that is no longer waited for. */
  timedOutGroupControllerIds: ReadonlySet<string>
  /** Controllers with a change of their groups that may or may not have been carried out. */
  pendingGroupMutationIds: ReadonlySet<string>
}

/**
 * They are new functions whenever an answer may have changed, so that what was drawn with them is drawn anew. The
 * old ones tell what is so now, too: whoever saves may have waited since.
 */
export type ControllerViews = {
  find(controllerId: string): MultiChannelController | null
  power(controllerId: string): AggregatePower
  /** It couldn't be read the last time. */
  isUnread(controllerId: string, part: ControllerPart): boolean
  canSetMaster(controllerId: string): boolean
  /** Whether something was asked of it and nobody knows yet what became of that: of all outputs, unless told otherwise. */
  isMutating(controllerId: string, target?: CommandedPart | 'groups'): boolean
}

export type ControllerReads = {
  /** Certain to see what was changed before the call. */
  refresh(): Promise<void>
  refreshHome(): Promise<void>
  /** Groups that were read a moment ago needn't be asked for again. */
  refreshDetail(controllerId: string, options?: { withGroups?: boolean }): Promise<void>
  /** Tries once more what `error` tells of, without showing it as `loading`. */
  readMissingDetails(): Promise<void>
  refreshGroups(controllerId: string): Promise<void>
  readLastLighting(controllerId: string, target: ControllerLightingTarget): Promise<ControllerLastLighting>
  readSavedLighting(controllerId: string, target: ControllerLightingTarget): Promise<ControllerSavedLighting>
}

/**
 * They wait for their turn, and end once it's known what came of them. A receipt's `result` has the cloud's records of the
 * command under `operations`.
 */
export type ControllerCommands = {
  setMaster(controllerId: string, on: boolean): Promise<CommandReceipt>
  setOutput(controllerId: string, outputId: ControllerOutputId, on: boolean): Promise<CommandReceipt>
  setChild(controllerId: string, childDeviceId: string, on: boolean): Promise<CommandReceipt>
  setChildPreview(
    controllerId: string,
    childDeviceId: string,
    settings: ControllerPreviewSettings,
  ): Promise<CommandReceipt>
  setGroup(controllerId: string, groupId: string, on: boolean): Promise<CommandReceipt>
  setGroupBrightness(controllerId: string, groupId: string, percent: number): Promise<CommandReceipt>
  setGroupPreview(
    controllerId: string,
    groupId: string,
    settings: ControllerPreviewSettings,
  ): Promise<CommandReceipt>
  setGroupEffect(
    controllerId: string,
    groupId: string,
    recipe: ControllerEffectRecipe,
  ): Promise<CommandReceipt>
  /** Ends the wait for a command to a lamp or a group whose outcome stays unknown. */
  closeObservation(controllerId: string, operationId: string): Promise<void>
}

export type ControllerLightingWrites = {
  previewLighting(
    controllerId: string,
    target: ControllerLightingTarget,
    settings: ControllerPreviewSettings,
  ): Promise<ControllerLightingPreviewAcceptance>
  saveLighting(
    controllerId: string,
    target: ControllerLightingTarget,
    settings: ControllerPreviewSettings,
    expectedRevision: number,
  ): Promise<ControllerSavedLighting>
}

export type ControllerGroupChanges = {
  saveGroup(controllerId: string, group: ControllerGroupInput, requestId: string): Promise<void>
  deleteGroup(controllerId: string, groupId: string, requestId: string): Promise<void>
  syncGroups(controllerId: string, input: ControllerGroupSyncInput): Promise<void>
  resyncGroup(controllerId: string, groupId: string): Promise<void>
  /** Sends the change that is pending once more; does nothing when there is none. */
  retryGroupMutation(controllerId: string): Promise<void>
  /** Nobody wants the pending change any more: it isn't sent again, and is forgotten once the groups are read. */
  discardGroupMutation(controllerId: string): Promise<void>
}

/** For the yard's owner. Who calls keeps the request id for another attempt. */
export type ControllerOnboarding = {
  lookupBySerialNumber(serialNumber: string, requestId: string): Promise<ControllerSerialCandidate>
  bind(input: ControllerBindInput): Promise<ControllerImportResult>
  updateSettings(input: ControllerSettingsInput): Promise<void>
  /** Shows how somebody else may have named and placed the controller since. */
  readSettings(deviceId: string): Promise<void>
  /** The lamps that are wired to the controller and not in the yard yet. */
  discoverAttached(controllerId: string): Promise<ControllerCandidate[]>
  importAttached(input: ControllerImportInput): Promise<ControllerImportResult>
}

export type ControllersState = ControllersValues &
  ControllerViews &
  ControllerReads &
  ControllerCommands &
  ControllerLightingWrites &
  ControllerGroupChanges &
  ControllerOnboarding
