// The lamp groups of one controller, and how far their configuration has reached the lamps.

import {
  controllerBusinessId,
  demand,
  demandDistinct,
  readCount,
  readDistinctIds,
  readHash,
  readList,
  readNullable,
  readOneOf,
  readRecord,
  readRevision,
  readText,
} from './fields'
import { type ControllerLampGroup, readLampGroup } from './group-request'

const blockedReasons = [
  'membership_ownership_required',
  'membership_binding_changed',
  'membership_pending',
  'membership_failed',
] as const

type ControllerGroupBlockedReason = (typeof blockedReasons)[number]

const configurationStatuses = ['pending', 'ready', 'failed', 'retiring'] as const

export type ControllerGroupConfiguration = {
  /** "retiring": the group is being taken down, and its lamps still learn of it. */
  status: (typeof configurationStatuses)[number]
  desiredRevision: number
  appliedRevision: number | null
  desiredHash: string
  appliedHash: string | null
  unresolvedMemberIds: string[]
}

/** The progress of pushing a group's configuration to its devices. */
export type ControllerConfigurationSync = {
  targetHash: string
  observationKey: string
  devices: { deviceId: string; status: 'in_sync' | 'pending' | 'blocked'; errorCode: string | null }[]
}

export type ControllerSnapshotGroup = ControllerLampGroup & {
  configurationSync?: ControllerConfigurationSync
  revision: number
  blockedReason: ControllerGroupBlockedReason | null
  configuration: ControllerGroupConfiguration
}

/** A group that is being taken down. */
export type ControllerGroupRetirement = { id: string; name: string; unresolvedMemberIds: string[] }

/** `revision` counts changes of the whole set; every group has one of its own as well. */
export type ControllerGroupSnapshot = {
  yardId: string
  controllerId: string
  revision: number
  groups: ControllerSnapshotGroup[]
  retirements?: ControllerGroupRetirement[]
}

export function parseControllerGroupSnapshot(value: unknown): ControllerGroupSnapshot {
  const snapshot = readRecord(value)
  const groups = readList(snapshot.groups, readGroup)
  const retirements = snapshot.retirements === undefined ? null : readRetirements(snapshot.retirements)

  demandDistinct([...groups, ...(retirements ?? [])].map(({ id }) => id))
  // The lamps of a group that is being taken down may already be in the next one.
  const lasting = groups.filter(({ configuration }) => configuration.status !== 'retiring')
  demandDistinct(lasting.flatMap(({ memberIds }) => memberIds))

  return {
    yardId: controllerBusinessId(snapshot.yardId),
    controllerId: controllerBusinessId(snapshot.controllerId),
    revision: readCount(snapshot.revision),
    groups,
    ...(retirements && { retirements }),
  }
}

/** Whether every lamp of the group runs the configuration that is wanted now. */
export function controllerGroupReady(configuration: ControllerGroupConfiguration): boolean {
  const { status, desiredRevision, appliedRevision, desiredHash, appliedHash, unresolvedMemberIds } =
    configuration
  return (
    status === 'ready' &&
    Number.isSafeInteger(desiredRevision) &&
    desiredRevision > 0 &&
    appliedRevision === desiredRevision &&
    desiredHash !== '' &&
    appliedHash === desiredHash &&
    unresolvedMemberIds.length === 0
  )
}

function readGroup(value: unknown): ControllerSnapshotGroup {
  const group = readRecord(value)
  const revision = readRevision(group.revision)
  const blockedReason = readNullable(group.blockedReason, (reason) => readOneOf(reason, blockedReasons))
  const configuration = readConfiguration(group.configuration, revision)
  demand(
    configuration.status === 'retiring' || (configuration.status === 'ready') === (blockedReason === null),
  )

  return {
    ...readLampGroup(group),
    ...(group.configurationSync !== undefined && {
      configurationSync: readConfigurationSync(group.configurationSync),
    }),
    revision,
    blockedReason,
    configuration,
  }
}

function readConfiguration(value: unknown, revision: number): ControllerGroupConfiguration {
  const configuration = readRecord(value)
  const status = readOneOf(configuration.status, configurationStatuses)
  const desiredHash = readText(configuration.desiredHash)
  const unresolvedMemberIds = readDistinctIds(configuration.unresolvedMemberIds)
  if (status === 'retiring') {
    // Its lamps let go one after another, so any of them may still run the last configuration.
    return {
      status,
      desiredRevision: readCount(configuration.desiredRevision),
      appliedRevision: readNullable(configuration.appliedRevision, readCount),
      desiredHash,
      appliedHash: readNullable(configuration.appliedHash, readText),
      unresolvedMemberIds,
    }
  }

  const isReady = status === 'ready'
  const appliedRevision = isReady ? revision : null
  const appliedHash = isReady ? desiredHash : null
  demand(configuration.desiredRevision === revision && configuration.appliedRevision === appliedRevision)
  demand(desiredHash !== '' && configuration.appliedHash === appliedHash)
  demand(isReady === (unresolvedMemberIds.length === 0))

  return { status, desiredRevision: revision, appliedRevision, desiredHash, appliedHash, unresolvedMemberIds }
}

function readConfigurationSync(value: unknown): ControllerConfigurationSync {
  const sync = readRecord(value)
  const devices = readList(sync.devices, (device) => {
    const { deviceId, status, errorCode } = readRecord(device)
    return {
      deviceId: controllerBusinessId(deviceId),
      status: readOneOf(status, ['in_sync', 'pending', 'blocked']),
      errorCode: readNullable(errorCode, readText),
    }
  })
  demandDistinct(devices.map(({ deviceId }) => deviceId))
  return { targetHash: readHash(sync.targetHash), observationKey: readHash(sync.observationKey), devices }
}

function readRetirements(value: unknown): ControllerGroupRetirement[] {
  return readList(value, (retirement) => {
    const { id, name, unresolvedMemberIds } = readRecord(retirement)
    return {
      id: controllerBusinessId(id),
      name: readText(name),
      unresolvedMemberIds: readList(unresolvedMemberIds, controllerBusinessId),
    }
  })
}
