/*
 * Puts one store for runs of scenes and one for runs of groups into React contexts. Both providers
 * gather the stores they depend on through hooks, build their own within `useStarted`, and hand it
 * down to the children. The hooks at the end come in pairs: one gives the store itself, the other
 * the values read from it.
 */
import type { ReactNode } from 'react'
import { useCorvaneStore } from '../account'
import { useControllersStore } from '../controllers'
import { useDevicesStore } from '../devices'
import { createStoreContext, useStarted } from '../store-context'
import { useUnifiedGroupsStore } from '../unified-groups'
import type { GroupExecutionsState, SceneExecutionsState } from './contract'
import { createGroupExecutionsStore, type GroupExecutionsStore } from './group-executions-store'
import { createSceneExecutionsStore, type SceneExecutionsStore } from './scene-executions-store'

const scenes = createStoreContext<SceneExecutionsState, SceneExecutionsStore>(
  'useSceneExecutions',
  'SceneExecutionProvider',
)
const groups = createStoreContext<GroupExecutionsState, GroupExecutionsStore>(
  'useGroupExecutions',
  'GroupExecutionProvider',
)

export function SceneExecutionProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const devices = useDevicesStore()
  const store = useStarted(() => createSceneExecutionsStore({ account, devices }))
  return scenes.provide(store, children)
}

export function GroupExecutionProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const devices = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const controllers = useControllersStore()
  // The factory takes the neighbours as stores and not as values, since a run reads their
  // `getState()` anew at each step, long after this render.
  const store = useStarted(() => createGroupExecutionsStore({ account, devices, unifiedGroups, controllers }))
  return groups.provide(store, children)
}

export const useSceneExecutionsStore = scenes.useStore
export const useSceneExecutions = scenes.useValues

export const useGroupExecutionsStore = groups.useStore
export const useGroupExecutions = groups.useValues
