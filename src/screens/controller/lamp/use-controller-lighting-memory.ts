/*
 * Keeps the lighting settings of one lamp or group in a memory store while a screen edits them,
 * and returns its state, the source with those settings applied, and the commands. A key of scope,
 * controller and target decides which memory is in use; a new key opens a new one during
 * rendering, and effects then load it, pass it the operations and tell it when to watch. Its later
 * calls read the newest api and source from a holder that is refreshed after each commit. When no
 * memory can be had, the status is 'idle' and previews and saves are rejected.
 */
import { useEffect, useLayoutEffect, useState } from 'react'
import { createStore, useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { controllerTargetKey } from '../../../cloud-control'
import type { ControllerLightingTarget, ControllerPreviewSettings } from '../../../domain'
import { appState } from '../../../platform/app-state'
import type { MultiChannelLamp, MultiChannelLightRouteSource } from '../../../state/lamps'
import { useAskAgain } from '../../ask-again'
import { useBothChanged } from '../../both-changed-sheet'
import { applyControllerPreviewSelection } from '../source'
import { asControlled } from './lighting-form'
import { controllerLightingDefaults, createLightingMemory, type LightingMemoryStore } from './lighting-memory'

type LightingMemoryInput = {
  api: MultiChannelLightRouteSource
  controllerId: string
  target: ControllerLightingTarget | null
  /** The target as it is known without its memory. */
  source: MultiChannelLamp | null
  /** Whether the screen is in front. */
  active?: boolean
}

/** The lighting of one lamp or group while it is edited. Another target, account or garden begins afresh. */
export function useControllerLightingMemory(input: LightingMemoryInput) {
  const { api, controllerId, target, source, active = true } = input
  // One of the two read calls is enough.
  const isEnabled =
    api.mode === 'cloud' &&
    (api.readSavedLighting !== undefined || api.readLastLighting !== undefined) &&
    target !== null &&
    source !== null
  // Null also when the target or source goes missing, which drops the memory along with what it
  // held.
  const key = isEnabled
    ? `${api.observationScopeKey ?? ''}:${controllerId}:${controllerTargetKey(target)}`
    : null

  const bothChanged = useBothChanged()
  // One holder for the life of the hook, so a memory opened in an early render still reaches
  // today's values.
  const [newest] = useState(() => createNewest({ api, source }))
  // Has no dependency list on purpose: it runs after each commit, and before the passive effects
  // below, so `load` already finds the current api.
  useLayoutEffect(() => newest.set({ api, source }))
  // `controllerId` and `target` may be captured directly because they are part of the key.
  // `defaults` come from the source as it is at opening and don't follow it later.
  const open = () =>
    isEnabled
      ? createLightingMemory({
          controllerId,
          target,
          defaults: controllerLightingDefaults(source),
          calls: () => newest.get().api,
          asControlled(settings) {
            const lamp = newest.get().source
            return lamp ? asControlled(lamp, settings) : settings
          },
          askAboutBoth: bothChanged.ask,
        })
      : null
  // Key and memory change together, so a memory is never paired with the key of another target.
  const [slot, setSlot] = useState(() => ({ key, memory: open() }))
  // React drops this render's output and renders again before any effect runs, so the old memory
  // isn't loaded or watched for the new target.
  if (slot.key !== key) setSlot({ key, memory: open() })
  const { memory } = slot

  useEffect(() => void memory?.load(), [memory])
  useEffect(() => memory?.observe(api.operations), [memory, api.operations])
  useEffect(() => {
    if (!memory) return
    // Watches while the screen is in front and the app is active; either one ending stops it.
    const watch = () => memory.watch(active && appState.current() === 'active')
    watch()
    const unsubscribe = appState.subscribe(watch)
    return () => {
      unsubscribe()
      memory.watch(false)
    }
  }, [memory, active])

  // A finger on a slider tells the memory of every edit, which is news only once.
  const state = useStore(
    memory ?? nothingKnown,
    useShallow((known) => known),
  )
  const isAskingAgain = useAskAgain(memory !== null && state.status === 'error', async () => memory?.load())
  // A repeated attempt goes from 'error' to 'loading'; it keeps being shown as an error so that
  // the screen doesn't flicker between the two.
  const shownStatus = isAskingAgain && state.status === 'loading' ? 'error' : state.status
  const status = memory ? shownStatus : 'idle'
  // While loading or after an error the source is passed on as it came.
  const settings = status === 'ready' ? state.memory?.settings : undefined
  return {
    ...state,
    status,
    bothChanged,
    source: source && settings ? applyControllerPreviewSelection(source, settings) : source,
    canPersist: memory !== null && api.previewLighting !== undefined && api.saveLighting !== undefined,
    ...commandsOf(memory),
  }
}

/**
 * Gives the same set of commands with or without a memory. Without one, calls that must deliver
 * something reject with a code, while `retry`, `edit` and `track` do nothing.
 */
function commandsOf(memory: LightingMemoryStore | null) {
  const unavailable = (code: string) => async () => {
    throw new Error(code)
  }
  const nothing = () => {}
  return {
    retry: memory?.load ?? (async () => {}),
    refreshSaved: memory?.refreshSaved ?? unavailable('controller_lighting_read_unavailable'),
    preview: (settings: ControllerPreviewSettings) =>
      memory ? memory.preview(settings) : unavailable('controller_lighting_preview_unavailable')(),
    save: (settings: ControllerPreviewSettings) =>
      memory ? memory.save(settings) : unavailable('controller_lighting_save_unavailable')(),
    isUnsaved: memory?.isUnsaved ?? (() => false),
    edit: memory?.edit ?? nothing,
    submitVersion: memory?.submitVersion ?? (() => 0),
    track: memory?.track ?? nothing,
  }
}

/**
 * Lets `useStore` be called in every render, as hooks have to be, even when there is no memory.
 */
const nothingKnown = createStore(() => ({
  status: 'loading' as const,
  memory: null,
  saved: null,
  dirty: false,
  takeovers: 0,
  syncTimedOut: false,
  syncReadFailed: false,
}))

/** What calls made later find in place of what stood here when they were prepared. */
function createNewest<Value>(first: Value) {
  let newest = first
  return {
    get: () => newest,
    set: (value: Value) => {
      newest = value
    },
  }
}
