// The app doesn't use this yet.

// Groups of lamps that hang on multi-channel controllers, whichever controller each of them belongs to.

import { type AggregatePower, type MultiChannelController, outputPower } from '../../cloud-control'
import { type CloudRunItemStatus, type ControllerPreviewSettings, summarizeLightGroupRun } from '../../domain'

type AppLightGroupMember = { controllerId: string; childDeviceId: string }

export type AppLightGroup = {
  id: string
  yardId: string
  revision: number
  name: string
  /** The type of every member: tunable white or colour. */
  type: 'tw' | 'rgbtw'
  /** Whether the group is a favorite until the user decides otherwise. */
  homeVisible: boolean
  members: AppLightGroupMember[]
  lighting: ControllerPreviewSettings
}

type AppLightGroupDefinition = Pick<AppLightGroup, 'name' | 'type' | 'homeVisible' | 'members' | 'lighting'>

export type AppLightGroupSaveInput = AppLightGroupDefinition & {
  /** Left out for a new group. */
  id?: string
  requestId?: string
  expectedRevision?: number
}

/** How far switching a group on or off has got, lamp by lamp. */
export type AppLightGroupRun = {
  yardId: string
  groupId: string
  /** The request that started the run. */
  requestId: string
  dispatchComplete: boolean
  items: (AppLightGroupMember & { name: string; status: CloudRunItemStatus })[]
}

/**
 * Where the groups are kept and switched. A `CorvaneError` that names a refusal ends a write; after any other
 * failure the write may have happened, and is repeated under its first request id.
 */
export type AppLightGroupDataSource = {
  list(request: { yardId: string; requestId: string }): Promise<AppLightGroup[]>
  save(request: {
    yardId: string
    requestId: string
    /** Null for a new group. */
    expectedRevision: number | null
    group: AppLightGroupDefinition & { id: string }
  }): Promise<AppLightGroup>
  remove(request: {
    yardId: string
    groupId: string
    requestId: string
    expectedRevision: number
  }): Promise<void>
  control(request: {
    yardId: string
    groupId: string
    requestId: string
    expectedRevision: number
    on: boolean
  }): Promise<AppLightGroupRun>
  /** Null when the run is unknown; without its id, the latest one is meant. */
  status(request: {
    yardId: string
    groupId: string
    requestId: string
    runRequestId: string | null
  }): Promise<AppLightGroupRun | null>
}

export const appLightGroupRunPending = (run: AppLightGroupRun): boolean =>
  !run.dispatchComplete || summarizeLightGroupRun(run) === 'pending'

/** Unknown as soon as one lamp's power is. */
export const appLightGroupPower = (
  { members }: Pick<AppLightGroup, 'members'>,
  controllers: readonly MultiChannelController[],
): AggregatePower => outputPower(members.map((member) => memberPower(member, controllers)))

function memberPower(
  { controllerId, childDeviceId }: AppLightGroupMember,
  controllers: readonly MultiChannelController[],
): boolean | null {
  const controller = controllers.find(({ id }) => id === controllerId)
  const lamp = controller?.endpoints.find(({ id }) => id === childDeviceId)?.cloud
  const isKnown =
    controller?.online === 'online' &&
    lamp?.online === 'online' &&
    lamp.topology === 'bound' &&
    lamp.parentDeviceId === controllerId
  return isKnown ? (lamp.reported?.light?.on.value ?? null) : null
}
