// Groups of lamps on several controllers. Nothing keeps them yet, so there are none.

import { SHOW_UNIFIED_GROUPS } from '../../platform/build-flags'
import { useNoGroups, useNoGroupsStore } from './no-groups'
import * as kept from './unified-groups-provider'

export * from './app-light-group'
export type * from './contract'
export * from './device-options'
export { UnifiedGroupsProvider } from './unified-groups-provider'

/** The store itself, for what is built on it. */
export const useUnifiedGroupsStore = SHOW_UNIFIED_GROUPS ? kept.useUnifiedGroupsStore : useNoGroupsStore

export const useUnifiedGroups = SHOW_UNIFIED_GROUPS ? kept.useUnifiedGroups : useNoGroups
