// The lamp groups of one controller, and how far their configuration has reached the lamps.

import {
  asCount,
  asDistinctIds,
  asHash,
  asRevision,
  asString,
  asUuid,
  checked,
  demandDistinct,
  distinctListOf,
  ifPresent,
  listOf,
  oneOf,
  orNull,
  recordOf,
} from './fields'
import { lampGroup } from './group-request'

const asConfiguration = recordOf({
  /** "retiring": the group is being taken down, and its lamps still learn of it. */
  status: oneOf('pending', 'ready', 'failed', 'retiring'),
  desiredRevision: asCount,
  appliedRevision: orNull(asCount),
  desiredHash: asString,
  appliedHash: orNull(asString),
  unresolvedMemberIds: asDistinctIds,
})
export type ControllerGroupConfiguration = ReturnType<typeof asConfiguration>

const asConfigurationSync = recordOf({
  targetHash: asHash,
  observationKey: asHash,
  devices: distinctListOf(
    recordOf({
      deviceId: asUuid,
      status: oneOf('in_sync', 'pending', 'blocked'),
      errorCode: orNull(asString),
    }),
    ({ deviceId }) => deviceId,
  ),
})
/** The progress of pushing a group's configuration to its devices. */
export type ControllerConfigurationSync = ReturnType<typeof asConfigurationSync>

const asSnapshotGroup = checked(
  recordOf({
    ...lampGroup,
    configurationSync: ifPresent(asConfigurationSync),
    revision: asRevision,
    blockedReason: orNull(
      oneOf(
        'membership_ownership_required',
        'membership_binding_changed',
        'membership_pending',
        'membership_failed',
      ),
    ),
    configuration: asConfiguration,
  }),
  ({ revision, blockedReason, configuration }) =>
    // The lamps of a group that is being taken down let go one after another, so any of them may still run
    // the last configuration.
    configuration.status === 'retiring' ||
    (isConsistent(configuration, revision) &&
      (configuration.status === 'ready') === (blockedReason === null)),
)
export type ControllerSnapshotGroup = ReturnType<typeof asSnapshotGroup>

const asRetirement = recordOf({
  id: asUuid,
  name: asString,
  unresolvedMemberIds: listOf(asUuid),
})
/** A group that is being taken down. */
export type ControllerGroupRetirement = ReturnType<typeof asRetirement>

const asGroupSnapshot = recordOf({
  yardId: asUuid,
  controllerId: asUuid,
  /** Counts changes of the whole set; every group has one of its own as well. */
  revision: asCount,
  groups: listOf(asSnapshotGroup),
  retirements: ifPresent(listOf(asRetirement)),
})
export type ControllerGroupSnapshot = ReturnType<typeof asGroupSnapshot>

export function parseControllerGroupSnapshot(value: unknown): ControllerGroupSnapshot {
  const snapshot = asGroupSnapshot(value)
  const { groups, retirements = [] } = snapshot
  demandDistinct([...groups, ...retirements].map(({ id }) => id))
  // The lamps of a group that is being taken down may already be in the next one.
  const lasting = groups.filter(({ configuration }) => configuration.status !== 'retiring')
  demandDistinct(lasting.flatMap(({ memberIds }) => memberIds))
  return snapshot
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

/** What the lamps run is told only once all of them run what is wanted. */
function isConsistent(configuration: ControllerGroupConfiguration, revision: number): boolean {
  const { status, desiredRevision, appliedRevision, desiredHash, appliedHash, unresolvedMemberIds } =
    configuration
  const isReady = status === 'ready'
  return (
    desiredRevision === revision &&
    appliedRevision === (isReady ? revision : null) &&
    desiredHash !== '' &&
    appliedHash === (isReady ? desiredHash : null) &&
    isReady === (unresolvedMemberIds.length === 0)
  )
}
