// What is known of one lamp's or group's lighting while somebody edits it: what the cloud has saved, what last played,
// and whether the draft differs from both. A save that the lamps haven't confirmed is asked about for a while.

import { createStore, type StoreApi } from 'zustand'
import type { ControllerLightingPreviewAcceptance, ControllerSavedLighting } from '../../../cloud'
import { type ControllerLightingMemory, createControllerLightingSession } from '../../../cloud-control'
import type {
  ControllerLightingTarget,
  ControllerOperation,
  ControllerPreviewSettings,
} from '../../../domain'
import { startLimit } from '../../../platform/wait'
import type { MultiChannelLamp, MultiChannelLightRouteSource } from '../../../state/lamps'
import type { BothChanged } from '../../both-changed-sheet'
import { createJointSave } from '../../joint-save'
import { type Choice, isSame } from '../../merge-edits'
import { describeLightingDispute, type LightingForm, lightingFormOf, settingsOfForm } from './lighting-form'

/** Whichever of them the controller offers. */
export type LightingCalls = Pick<
  MultiChannelLightRouteSource,
  'readLastLighting' | 'readSavedLighting' | 'previewLighting' | 'saveLighting'
>

export type LightingMemoryState = {
  status: 'loading' | 'ready' | 'error'
  memory: ControllerLightingMemory
  saved: ControllerSavedLighting | null
  /** The draft differs from what was saved or played. */
  dirty: boolean
  /** Rises when what is shown was replaced by what the cloud has: a draft made before then is out of date. */
  takeovers: number
  syncTimedOut: boolean
  syncReadFailed: boolean
}

export type LightingMemoryStore = StoreApi<LightingMemoryState> & {
  load(): Promise<void>
  refreshSaved(): Promise<ControllerSavedLighting>
  preview(settings: ControllerPreviewSettings): Promise<ControllerLightingPreviewAcceptance>
  /** Null when the user would rather not save. */
  save(settings: ControllerPreviewSettings): Promise<ControllerSavedLighting | null>
  /** Leaving now would lose these settings: they were neither saved nor played. */
  isUnsaved(settings: ControllerPreviewSettings): boolean
  edit(): void
  /** Which state of the draft a command is sent from. */
  submitVersion(): number
  track(operation: ControllerOperation | null, version: number): void
  observe(operations: readonly ControllerOperation[]): void
  /** Whether somebody looks: only then the cloud is asked how far the lamps are. */
  watch(isWatched: boolean): void
}

type Subject = {
  controllerId: string
  target: ControllerLightingTarget
  defaults: ControllerPreviewSettings
  /** The newest ones. */
  calls: () => LightingCalls
  /** Settings as the controls give them back untouched. */
  asControlled?: (settings: ControllerPreviewSettings) => ControllerPreviewSettings
  /** Which change stays, where somebody else has changed the same. */
  askAboutBoth: (matters: BothChanged[]) => Promise<Choice[] | null>
}

type Stored = Pick<ControllerSavedLighting, 'revision' | 'settings'>

const pollMs = 5_000
const pollWindowMs = 60_000

export function createLightingMemory(subject: Subject): LightingMemoryStore {
  const { controllerId, target, calls, askAboutBoth, asControlled = (settings) => settings } = subject
  const session = createControllerLightingSession(target, subject.defaults)
  /** The draft and somebody else's lighting in one, until the session learns something new. */
  let joined: { replaced: ControllerLightingMemory; settings: ControllerPreviewSettings } | null = null
  const memory = () =>
    joined?.replaced === session.memory ? { ...session.memory, settings: joined.settings } : session.memory
  const known = () => ({ memory: memory(), saved: session.saved, dirty: session.dirty })
  const store = createStore<LightingMemoryState>()(() => ({
    status: 'loading',
    takeovers: 0,
    syncTimedOut: false,
    syncReadFailed: false,
    ...known(),
  }))
  session.subscribe(() => {
    store.setState(known())
    followSync()
  })

  let loads = 0
  let isWatched = false
  /** Of saved lighting. While one is under way, nobody asks in between. */
  let openRequests = 0
  /** Counts saves and refreshes: each is followed by a new time to wait. */
  let round = 0
  let poll: { key: string; stop: () => void } | null = null
  /** What the controls began with, as it was saved then. */
  let base: Stored = { revision: 0, settings: null }
  let played: ControllerPreviewSettings | null = null

  const storedNow = (): Stored => {
    const { revision = 0, settings = null } = session.saved ?? {}
    return { revision, settings }
  }
  const formOf = (settings: ControllerPreviewSettings) => lightingFormOf(asControlled(settings))
  const takeOver = () => store.setState(({ takeovers }) => ({ ...known(), takeovers: takeovers + 1 }))

  const saveJointly = createJointSave<Stored, LightingForm>({
    formOf: ({ settings }) => formOf(settings ?? session.memory.settings),
    keyOf: () => '',
    findStored: storedNow,
    async readNewest() {
      const { readSavedLighting } = calls()
      if (!readSavedLighting) return
      const request = session.beginSavedRequest()
      session.acceptSaved(await ask(() => readSavedLighting(controllerId, target)), notSubmitted, request)
    },
    choose: (disputes) => askAboutBoth(disputes.map(describeLightingDispute)),
    adopt(form, stored) {
      base = stored ?? base
      joined = { replaced: session.memory, settings: settingsOfForm(form) }
      takeOver()
    },
    canSave: () => true,
  })

  async function ask<Answer>(request: () => Promise<Answer>): Promise<Answer> {
    openRequests++
    try {
      return await request()
    } finally {
      openRequests--
    }
  }

  async function load() {
    const turn = ++loads
    const isCurrent = () => turn === loads
    const { readSavedLighting, readLastLighting } = calls()
    store.setState({ status: 'loading' })
    try {
      if (readSavedLighting) {
        const request = session.beginSavedRequest()
        const saved = await ask(() => readSavedLighting(controllerId, target))
        if (!isCurrent()) return
        session.loadSaved(saved, request)
        base = storedNow()
      }
      if (readLastLighting && !session.saved?.settings) {
        await session.load(async () => (await readLastLighting(controllerId, target)).records)
      }
      if (isCurrent()) store.setState({ status: 'ready', ...known() })
    } catch {
      if (isCurrent()) store.setState({ status: 'error' })
    }
    followSync()
  }

  async function refreshSaved() {
    const { readSavedLighting } = calls()
    if (!readSavedLighting) throw new Error('controller_lighting_read_unavailable')
    const request = session.beginSavedRequest()
    round++
    followSync()
    const saved = await ask(() => readSavedLighting(controllerId, target))
    follow(saved, request)
    return saved
  }

  /** What the cloud has is shown, unless a draft would be lost. */
  function follow(saved: ControllerSavedLighting, request: number) {
    if (session.dirty) return session.acceptSaved(saved, notSubmitted, request)
    // After a save the memory is still the one from before it.
    const shown = JSON.stringify(session.saved?.settings ?? session.memory.settings)
    session.loadSaved(saved, request)
    base = storedNow()
    const isReplaced = session.saved === saved && JSON.stringify(session.memory.settings) !== shown
    if (isReplaced) takeOver()
  }

  async function save(settings: ControllerPreviewSettings) {
    const { saveLighting } = calls()
    if (!saveLighting) throw new Error('controller_lighting_save_unavailable')
    const version = session.submitVersion()
    const saved = await saveJointly(base, formOf(settings), async (form, stored) => {
      const request = session.beginSavedRequest()
      round++
      followSync()
      const sent = settingsOfForm(form)
      const answer = await ask(() => saveLighting(controllerId, target, sent, stored?.revision ?? 0))
      session.acceptSaved(answer, version, request)
      return answer
    }).catch((failure) => {
      // It may have been saved all the same: the next attempt begins from there.
      refreshSaved().catch(() => {})
      throw failure
    })
    if (saved) base = { revision: saved.revision, settings: saved.settings }
    return saved
  }

  /** Begins anew whenever what is waited for has changed. */
  function followSync() {
    const { status, saved } = store.getState()
    const isWaiting = isWatched && status === 'ready' && saved?.syncStatus === 'pending'
    const key = isWaiting ? `${saved.revision}:${round}` : null
    if (key === (poll?.key ?? null)) return
    poll?.stop()
    poll = key === null ? null : { key, stop: startPolling() }
    const { syncTimedOut, syncReadFailed } = store.getState()
    if (syncTimedOut || syncReadFailed) store.setState({ syncTimedOut: false, syncReadFailed: false })
  }

  function startPolling() {
    let isOver = false
    let nextTurn = setTimeout(takeTurn, pollMs)
    const stopLimit = startLimit(pollWindowMs, () => {
      stop()
      store.setState({ syncTimedOut: true })
    })
    function stop() {
      isOver = true
      clearTimeout(nextTurn)
      stopLimit()
    }

    async function takeTurn() {
      if (openRequests === 0) await readSync(() => !isOver)
      if (!isOver) nextTurn = setTimeout(takeTurn, pollMs)
    }
    return stop
  }

  async function readSync(isWanted: () => boolean) {
    const { readSavedLighting } = calls()
    if (!readSavedLighting) return
    const request = session.beginSavedRequest()
    try {
      const saved = await ask(() => readSavedLighting(controllerId, target))
      if (!isWanted()) return
      store.setState({ syncReadFailed: false })
      // Somebody else may have saved meanwhile.
      if (saved.revision === session.saved?.revision) session.acceptSaved(saved, notSubmitted, request)
      else follow(saved, request)
    } catch {
      if (isWanted()) store.setState({ syncReadFailed: true })
    }
  }

  return Object.assign(store, {
    load,
    refreshSaved,
    save,
    async preview(settings: ControllerPreviewSettings) {
      const { previewLighting } = calls()
      if (!previewLighting) throw new Error('controller_lighting_preview_unavailable')
      const accepted = await previewLighting(controllerId, target, settings)
      played = settings
      return accepted
    },
    isUnsaved: (settings: ControllerPreviewSettings) =>
      session.dirty &&
      ![base.settings ?? session.memory.settings, played].some(
        (safe) => safe && isSame(formOf(safe), formOf(settings)),
      ),
    edit: () => session.edit(),
    submitVersion: () => session.submitVersion(),
    track(operation: ControllerOperation | null, version: number) {
      if (!operation || operation.action.kind === 'power') return
      session.track(operation, version)
      session.observe([operation])
    },
    observe: (operations: readonly ControllerOperation[]) => void session.observe(operations),
    watch(isNowWatched: boolean) {
      const isBack = isNowWatched && !isWatched
      isWatched = isNowWatched
      followSync()
      // Another phone may have saved meanwhile. What the lamps haven't confirmed is asked about anyway.
      const isIdle = store.getState().status === 'ready' && openRequests === 0 && poll === null
      if (isBack && isIdle) refreshSaved().catch(() => {})
    },
  })
}

/** For an answer that says nothing about the draft. */
const notSubmitted = -1

/** The lighting that is assumed before anything is known. */
export const controllerLightingDefaults = ({
  type,
  temperatureRange,
}: Pick<MultiChannelLamp, 'type' | 'temperatureRange'>): ControllerPreviewSettings =>
  type === 'tw'
    ? { mode: 'cct', kelvin: temperatureRange?.minimum ?? 2700, brightness: 50, speed: 60 }
    : { mode: 'single', colors: [{ hue: 0, saturation: 100 }], brightness: 50, speed: 60 }
