import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useCorvaneStore } from '../account'
import { useControllersStore } from '../controllers'
import { useDevicesStore } from '../devices'
import { useUnifiedGroupsStore } from '../unified-groups'
import type { GroupExecutionsState, SceneExecutionsState } from './contract'
import { createGroupExecutionsStore, type GroupExecutionsStore } from './group-executions-store'
import { createSceneExecutionsStore, type SceneExecutionsStore } from './scene-executions-store'

const SceneExecutionsContext = createContext<SceneExecutionsStore | null>(null)
const GroupExecutionsContext = createContext<GroupExecutionsStore | null>(null)

export function SceneExecutionProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const devices = useDevicesStore()
  const [store] = useState(() => createSceneExecutionsStore({ account, devices }))
  useEffect(() => store.start(), [store])
  return createElement(SceneExecutionsContext, { value: store }, children)
}

export function GroupExecutionProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const devices = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const controllers = useControllersStore()
  const [store] = useState(() => createGroupExecutionsStore({ account, devices, unifiedGroups, controllers }))
  useEffect(() => store.start(), [store])
  return createElement(GroupExecutionsContext, { value: store }, children)
}

export function useSceneExecutionsStore(): SceneExecutionsStore {
  const store = useContext(SceneExecutionsContext)
  if (!store) throw new Error('useSceneExecutions 必须在 SceneExecutionProvider 中使用')
  return store
}

/** Redraws with every change; with `pick` only when the picked value changes. */
export function useSceneExecutions(): SceneExecutionsState
export function useSceneExecutions<Picked>(pick: (executions: SceneExecutionsState) => Picked): Picked
export function useSceneExecutions(
  pick: (executions: SceneExecutionsState) => unknown = (executions) => executions,
) {
  return useStore(useSceneExecutionsStore(), pick)
}

export function useGroupExecutionsStore(): GroupExecutionsStore {
  const store = useContext(GroupExecutionsContext)
  if (!store) throw new Error('useGroupExecutions 必须在 GroupExecutionProvider 中使用')
  return store
}

/** Redraws with every change; with `pick` only when the picked value changes. */
export function useGroupExecutions(): GroupExecutionsState
export function useGroupExecutions<Picked>(pick: (executions: GroupExecutionsState) => Picked): Picked
export function useGroupExecutions(
  pick: (executions: GroupExecutionsState) => unknown = (executions) => executions,
) {
  return useStore(useGroupExecutionsStore(), pick)
}
