// Changes to the lamp groups of one controller.

import type { Fields } from '../readers'
import {
  asBoolean,
  asCount,
  asDistinctIds,
  asHash,
  asName,
  asUuid,
  checked,
  exactRecordOf,
  oneOf,
  requestIdentity,
  variantOf,
} from './fields'
import { controllerLampKinds } from './products'

/**
 * Repeated ids are refused before sorting. The fixed order makes two lists of the same lamps
 * equal, however the sender arranged them.
 */
const asSortedIds = (value: unknown) => asDistinctIds(value).sort()

/**
 * Also spread into the groups of a snapshot, so a change here alters both what may be saved and
 * which answers are accepted. A group of one lamp is refused.
 */
export const lampGroup = {
  id: asUuid,
  name: asName,
  kind: oneOf(...controllerLampKinds),
  memberIds: checked(asSortedIds, (ids) => ids.length >= 2),
}

export type ControllerLampGroup = Fields<typeof lampGroup>

const change = {
  ...requestIdentity,
  /** That of the controller's whole set of groups. */
  expectedRevision: asCount,
}

/**
 * Unlike the members of a saved group, the ids given to 'sync' have no minimum number, so an empty
 * list passes.
 */
export const parseControllerGroupRequest = variantOf('operation', {
  list: requestIdentity,
  resync: { ...change, groupId: asUuid, expectedTargetHash: asHash },
  sync: { ...change, replaceExistingMemberships: asBoolean, membershipDeviceIds: asSortedIds },
  remove: { ...change, groupId: asUuid },
  save: { ...change, group: exactRecordOf(lampGroup) },
})
export type ControllerGroupRequest = ReturnType<typeof parseControllerGroupRequest>
