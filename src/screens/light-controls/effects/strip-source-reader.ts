// Reads what a strip keeps itself, one thing at a time.

import { createStore } from 'zustand/vanilla'
import type { StripSceneRef } from '../../../cloud'
import type { MobileStripCloud } from '../../../cloud-control'
import { type ScheduledLightEffect, type StripEffectRecord, stripCloudEffectIssue } from '../../../domain'
import { playsMusic } from './effect-texts'

export type StripSourceSelection = Extract<ScheduledLightEffect, { kind: 'library-effect' | 'device-scene' }>

export type StripSources = {
  /**
   * Only those that pass isSchedulable.
   */
  effects: readonly StripEffectRecord[]
  /** As far as the strip was asked for them. */
  scenes: readonly StripSceneRef[]
  /**
   * Set by the scene reads alone. Reading the library doesn't touch it, so the two can run side by
   * side.
   */
  isReading: boolean
  hasFailed: boolean
  /**
   * Kept apart from hasFailed, so that a library that can't be read doesn't count as a failure of
   * the strip's scenes.
   */
  isLibraryUnread: boolean
}

/** What a strip shows when it is switched on and nobody has chosen anything. */
export const defaultStripScene: StripSceneRef = { groupId: 0, sceneId: 254 }

const nothing: StripSources = {
  effects: [],
  scenes: [],
  isReading: false,
  hasFailed: false,
  isLibraryUnread: false,
}

type Library = Pick<MobileStripCloud, 'listEffects' | 'sceneMembers' | 'sceneSource'>

export function createStripSourceReader(library: () => Library) {
  const store = createStore<StripSources>()(() => nothing)
  // Stands for the current opening. An answer counts only if the signal it was asked under is
  // still this one.
  let signal: AbortSignal | null = null

  /** Starts over. After the signal has fired nothing changes any more. */
  async function open(newSignal: AbortSignal, includeLibrary: boolean) {
    // Replaced before the state is reset: answers still on their way then fail the comparison in
    // keep. The reset also clears isReading, so an unfinished read of the last opening doesn't
    // block the next.
    signal = newSignal
    store.setState(nothing)
    if (includeLibrary && !newSignal.aborted) await readLibrary()
  }

  async function readLibrary() {
    const readSignal = signal
    if (!readSignal || readSignal.aborted) return
    await library()
      .listEffects(readSignal)
      .then(
        (effects) => keep(readSignal, { effects: effects.filter(isSchedulable), isLibraryUnread: false }),
        () => keep(readSignal, { isLibraryUnread: true }),
      )
  }

  function keep(readSignal: AbortSignal, changes: Partial<StripSources>) {
    if (readSignal === signal && !readSignal.aborted) store.setState(changes)
  }

  async function read(ask: (signal: AbortSignal) => Promise<Partial<StripSources> | undefined>) {
    const readSignal = signal
    // A second read while one runs is dropped, not queued.
    if (!readSignal || readSignal.aborted || store.getState().isReading) return
    store.setState({ isReading: true, hasFailed: false })
    // A failure sets only the flags, so scenes found earlier stay in the list.
    await ask(readSignal).then(
      (found) => keep(readSignal, { ...found, isReading: false }),
      () => keep(readSignal, { hasFailed: true, isReading: false }),
    )
  }

  return {
    store,
    open,
    readLibrary,

    readScenes: (lightId: string) =>
      read(async (readSignal) => ({ scenes: await library().sceneMembers(lightId, readSignal) })),

    readScene: (lightId: string, scene: StripSceneRef, onSelect: (selection: StripSourceSelection) => void) =>
      read(async (readSignal) => {
        const { source } = await library().sceneSource(lightId, scene, readSignal)
        // Keep guards only the store, so the callback needs the same check. Otherwise a scene
        // could be selected after the reader was opened anew.
        if (readSignal === signal && !readSignal.aborted) onSelect({ kind: 'device-scene', source })
        return undefined
      }),
  }
}

const isSchedulable = (effect: StripEffectRecord) => !stripCloudEffectIssue(effect) && !playsMusic(effect)
