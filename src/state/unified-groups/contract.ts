// What the app offers about the groups of controller lamps in the active yard.

import type { AggregatePower } from '../../cloud-control'
import type { AppLightGroup, AppLightGroupRun, AppLightGroupSaveInput } from './app-light-group'

export type UnifiedGroupsValues = {
  /** False where nothing keeps such groups: then none can be saved either. */
  isAvailable: boolean
  groups: readonly AppLightGroup[]
  loading: boolean
  /** The failure of the last list call. */
  error: string | null
  /** By group, the failure of the last write. */
  errors: ReadonlyMap<string, string>
  /** By group, the newest run seen. */
  runs: ReadonlyMap<string, AppLightGroupRun>
  /** Groups with a write or a run that isn't settled. */
  pendingIds: ReadonlySet<string>
  /** Groups that may or may not have been switched. */
  uncertainIds: ReadonlySet<string>
}

/** They are new functions whenever an answer may have changed, so that what was drawn with them is drawn anew. */
export type UnifiedGroupsViews = {
  power(groupId: string): AggregatePower
  /** Whether the group may be switched on now, or off with `on` false. */
  canControl(groupId: string, on?: boolean): boolean
}

type UnifiedGroupsOperations = {
  refresh(): Promise<void>
  save(input: AppLightGroupSaveInput): Promise<AppLightGroup>
  remove(groupId: string): Promise<void>
  control(groupId: string, on: boolean): Promise<AppLightGroupRun>
  /** Null when there is no run to read. */
  refreshRun(groupId: string): Promise<AppLightGroupRun | null>
  /** Sends a switch whose outcome is open once more, or reads how far the last run has got. */
  retryControl(groupId: string): Promise<AppLightGroupRun | null>
}

export type UnifiedGroupsState = UnifiedGroupsValues & UnifiedGroupsViews & UnifiedGroupsOperations
