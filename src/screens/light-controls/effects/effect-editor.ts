// One effect while it is made or changed. It is saved in the yard's library, and played as it stands.

import { createStore } from 'zustand/vanilla'
import {
  CorvaneError,
  isAnsweredWithRefusal,
  isRevisionConflict,
  type StripEffectSaveRequest,
} from '../../../cloud'
import type { PendingStripCommandStatus } from '../../../cloud-control'
import {
  cloneStrip,
  type StripEffectDesign,
  type StripEffectRecord,
  stripCloudEffectIssue,
  validateStripEffectDesign,
} from '../../../domain'
import type { StripEffectApplication, StripEffectContext, StripEffectKind } from './contract'
import { createDesign } from './new-design'

export type EffectEditorState = {
  /** As it was read, or saved last. */
  record: StripEffectRecord | null
  /** None for an effect that this app can't edit. */
  content: StripEffectDesign | null
  /** The design that a new effect began with. */
  begunWith: StripEffectDesign | null
  name: string
  isReading: boolean
  hasFailed: boolean
  running: 'save' | 'apply' | null
  /** Nobody knows whether the last save arrived: until it is sent again, unchanged, nothing can be edited. */
  mustRetry: boolean
}

/** The newest of what the editor works with. */
export type EffectEditorHost = {
  cloud: Pick<StripEffectContext, 'devices' | 'signal' | 'canEdit' | 'queryCommand'>
  application: Pick<
    StripEffectApplication,
    'local' | 'canApply' | 'apply' | 'requireSaved' | 'handlesFeedback'
  >
  deviceTools: boolean
  onSaved: () => void
  onApplied: () => void
  /** What became of the light's last command. */
  onQueried: (status: PendingStripCommandStatus) => void
  onFailure: (error: unknown) => void
}

export type EffectEditor = ReturnType<typeof createEffectEditor>

type EffectEditorOptions = {
  /** Left out for a new effect. */
  effectId?: string
  name: string
  createId: () => string
  host: () => EffectEditorHost
}

export function createEffectEditor({ effectId, name: firstName, createId, host }: EffectEditorOptions) {
  const store = createStore<EffectEditorState>()(() => ({
    record: null,
    content: null,
    begunWith: null,
    name: firstName,
    isReading: effectId !== undefined,
    hasFailed: false,
    running: null,
    mustRetry: false,
  }))
  const { getState: get, setState: set } = store
  let isRead = effectId === undefined
  let unsettled: StripEffectSaveRequest | null = null

  /** With each new context. What the last one cut off doesn't keep anybody waiting. */
  async function open() {
    const { devices, signal } = host().cloud
    set({ running: null, mustRetry: unsettled !== null })
    if (isRead || effectId === undefined) return

    const keep = (changes: Partial<EffectEditorState>) => {
      if (!signal.aborted) set({ ...changes, isReading: false })
    }
    set({ isReading: true, hasFailed: false })
    await devices.stripCloud.getEffect(effectId, signal).then(
      (record) => {
        isRead ||= !signal.aborted
        keep({ record, name: record.name, content: stripCloudEffectIssue(record) ? null : record.content })
      },
      () => keep({ hasFailed: true }),
    )
  }

  /** Nothing else runs meanwhile. After the context has ended, nothing is told and nothing changes. */
  async function run(running: 'save' | 'apply', work: (isStillHere: () => boolean) => Promise<void>) {
    const { signal } = host().cloud
    const isStillHere = () => !signal.aborted
    set({ running })
    await work(isStillHere).catch((error) => {
      if (isStillHere()) host().onFailure(error)
    })
    if (isStillHere()) set({ running: null })
  }

  /** Tells what the design lacks, if anything. */
  function demandComplete(): boolean {
    const { content } = get()
    const issue = content && validateStripEffectDesign(content)
    if (issue) host().onFailure(new Error(issue))
    return !issue
  }

  async function save(name = get().name) {
    const { content, record, running } = get()
    const { cloud } = host()
    const trimmedName = name.trim()
    if (!content || !trimmedName || running || !cloud.canEdit || cloud.signal.aborted) return
    if (!demandComplete()) return

    const request = unsettled ?? cloneStrip(saveRequest(record, trimmedName, content, createId()))
    unsettled = request
    await run('save', async (isStillHere) => {
      try {
        const saved = await cloud.devices.stripCloud.saveEffect(request, cloud.signal)
        if (!isStillHere()) return
        unsettled = null
        // The cloud may write the same content in another order, by which it would seem changed.
        const savedContent = stripCloudEffectIssue(saved) ? content : saved.content
        set({ record: saved, name: saved.name, content: savedContent, mustRetry: false })
        host().onSaved()
      } catch (error) {
        if (isStillHere()) {
          if (isAnsweredWithRefusal(error)) unsettled = null
          set({ mustRetry: unsettled !== null })
        }
        if (record && isOvertaken(error)) await catchUpWith(record)
        throw error
      }
    })
  }

  /** Somebody else changed the effect or deleted it. The next save replaces theirs, or makes it anew. */
  async function catchUpWith({ id }: StripEffectRecord) {
    const { devices, signal } = host().cloud
    const newest = await devices.stripCloud
      .getEffect(id, signal)
      .catch((error) => (isGone(error) ? null : get().record))
    if (!signal.aborted) set({ record: newest })
  }

  async function apply() {
    const { content, record, running } = get()
    const { application, cloud, deviceTools } = host()
    if (!content || running || !isPlayable(get(), application)) return
    await run('apply', async (isStillHere) => {
      await application.apply(content, record, application.requireSaved)
      if (isStillHere() && !application.handlesFeedback) host().onApplied()
    })
    // Whatever went through the cloud may still be on its way.
    if (!cloud.signal.aborted && deviceTools && !application.local.ready) cloud.queryCommand().catch(() => {})
  }

  async function queryCommand() {
    const { cloud, onQueried, onFailure } = host()
    try {
      const status = await cloud.queryCommand()
      if (status && !cloud.signal.aborted) onQueried(status)
    } catch (error) {
      if (!cloud.signal.aborted) onFailure(error)
    }
  }

  const start = (content: StripEffectDesign | null) => set({ content, begunWith: content })

  return {
    store,
    open,
    demandComplete,
    save,
    apply,
    queryCommand,
    rename: (name: string) => set({ name }),
    edit: (content: StripEffectDesign) => set({ content }),

    /** Begins a new effect, as soon as its strip's length is known. */
    begin(kind: StripEffectKind, segmentCount: number | null) {
      if (effectId === undefined && !get().content) start(createDesign(kind, segmentCount))
    },
    /** Drops the design of the other kind. */
    changeKind(kind: StripEffectKind, segmentCount: number | null) {
      const content = createDesign(kind, segmentCount)
      if (content && content.kind !== get().content?.kind) start(content)
    },
  }
}

function saveRequest(
  record: StripEffectRecord | null,
  name: string,
  content: StripEffectDesign,
  requestId: string,
): StripEffectSaveRequest {
  return {
    id: record?.id ?? null,
    expectedRevision: record?.revision ?? null,
    name,
    content,
    profileRevision: record?.profileRevision ?? null,
    activeSegmentCount:
      content.kind === 'recipe' ? (record?.activeSegmentCount ?? null) : content.segmentCount,
    requestId,
  }
}

const isGone = (error: unknown) => error instanceof CorvaneError && error.code === 'not_found'

/** The effect was changed or deleted since it was read. */
export const isOvertaken = (error: unknown): boolean => isRevisionConflict(error) || isGone(error)

export const isSavedAsShown = ({ record, name, content }: EffectEditorState): boolean =>
  record !== null && record.name === name && JSON.stringify(record.content) === JSON.stringify(content)

/** Leaving now would lose something. */
export const hasUnsavedWork = (state: EffectEditorState): boolean =>
  state.record ? state.content !== null && !isSavedAsShown(state) : state.content !== state.begunWith

export const isPlayable = (
  state: EffectEditorState,
  { requireSaved, canApply }: Pick<StripEffectApplication, 'requireSaved' | 'canApply'>,
): boolean =>
  state.content !== null && (!requireSaved || isSavedAsShown(state)) && canApply(state.content, state.record)
