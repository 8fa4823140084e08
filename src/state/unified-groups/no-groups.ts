/*
 * One fixed store without groups: its reads answer empty or unknown, its refresh does nothing and
 * its writes reject with cloud_feature_unavailable.
 */
import { createStore, type StoreApi, useStore } from 'zustand'
import { GardenError } from '../../domain'
import type { UnifiedGroupsState, UnifiedGroupsValues } from './contract'

export const nothing: UnifiedGroupsValues = {
  isAvailable: false,
  groups: [],
  loading: false,
  error: null,
  errors: new Map(),
  runs: new Map(),
  pendingIds: new Set(),
  uncertainIds: new Set(),
}

/**
 * Being async, it rejects instead of throwing, so callers meet it like other failed writes.
 */
async function refuse(): Promise<never> {
  throw new GardenError('cloud_feature_unavailable')
}

const noGroups: StoreApi<UnifiedGroupsState> = createStore(() => ({
  ...nothing,
  power: () => 'unknown' as const,
  canControl: () => false,
  refresh: async () => {},
  save: refuse,
  remove: refuse,
  control: refuse,
  refreshRun: refuse,
  retryControl: refuse,
}))

export const useNoGroupsStore = () => noGroups

export const useNoGroups = <Picked>(pick: (groups: UnifiedGroupsState) => Picked): Picked =>
  useStore(noGroups, pick)
